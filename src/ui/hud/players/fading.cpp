#include "ui/hud/players/fading.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/group.h"
#include "runtime/ui/rect.h"

namespace rpg::ui {

void FadeOver(rt::SceneObject& panel, std::span<const rt::Vec2> pixels, float dt) {
  constexpr float kFadedAlpha = 0.3f;
  rt::Rect* rect = panel.Get<rt::Rect>();
  const rt::Area area = rect ? rect->screenArea() : rt::Area();
  const bool covers = rect && std::ranges::any_of(pixels, [&](rt::Vec2 pixel) { return area.Contains(pixel); });
  FadeTo(covers ? kFadedAlpha : 1, panel, dt);
}

void FadeTo(float alpha, rt::SceneObject& panel, float dt) {
  constexpr float kFadeSeconds = 0.15f;
  rt::Group* group = panel.Get<rt::Group>();
  if (!group) return;
  const float step = dt / kFadeSeconds;
  group->_Alpha += std::clamp(alpha - group->_Alpha, -step, step);
}

}  // namespace rpg::ui
