#include "runtime/render/light.h"

#include "runtime/core/clock.h"
#include "runtime/scene/scene_object.h"

namespace rt {

RT_DESCRIBE(rt::Light) {
  RT_EDITOR(_Color, _Intensity, _Range, _Flicker);
}

Color Light::emittedColor() const {
  double time = Clock::current().time + object().id();  // offset by the id, so that lights don't flicker in step
  auto dip = float(2 + std::sin(time * 7.3) + std::sin(time * 17.9)) / 4;
  return _Color * (_Intensity * (1 - _Flicker * dip));
}

RT_DESCRIBE_NESTED(rt::Lighting, Names) {
  type.field("slotPlaces", &Names::slotPlaces)
      .field("slotColors", &Names::slotColors)
      .field("slotCount", &Names::slotCount)
      .field("ambient", &Names::ambient)
      .field("brightest", &Names::brightest)
      .field("outline", &Names::outline)
      .field("highlight", &Names::highlight);
}

RT_DESCRIBE(rt::Lighting) {
  RT_EDITOR(names, ambient, brightest, outline, shadow, daylight, toSun);
}

const Lighting& Lighting::current() {
  static PerPeer<std::optional<Lighting>> s_lighting;
  if (!*s_lighting) {
    auto* loaded = Resources::Load<Lighting>("Shaders/lighting");
    *s_lighting = loaded ? *loaded : Lighting();
  }
  return **s_lighting;
}

}  // namespace rt
