#include "ui/worldmap/map_drawing.h"

#include "runtime/render/hash_noise.h"
#include "runtime/scene/spline.h"
#include "runtime/scene/world.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "ui/worldmap/map_level.h"

RT_DESCRIBE(rpg::MapDashes) {
  RT_EDITOR(_Picture, _Size, _Step);
}

RT_DESCRIBE_NESTED(rpg::MapDoodles, Patch) {
  RT_EDITOR(pictures, at, radius, size, tries);
}

RT_DESCRIBE(rpg::MapDoodles) {
  RT_EDITOR(_Patches);
}

namespace rpg {

namespace {

using rt::Vec2;
using rt::Vec3;

struct Disc {
  Vec3 at;
  float radius;
  rt::Texture* picture = nullptr;
};

rt::Image& Draw(rt::Transform& parent, rt::Texture* picture, Vec3 at, Vec2 size) {
  rt::SceneObject& object = rt::World::current().Create("Picture", &parent);
  object.transform().SetLocalPosition(at);
  auto& image = object.Add<rt::Image>();
  image._Texture = picture;
  image._TakesPointer = false;
  image.rect().SetSize(size);
  return image;
}

// The area that roads and markers occupy, as circles in the local space of `child`.
std::vector<Disc> OccupiedAreas(rt::Transform& child) {
  constexpr float kRoadHalfWidth = 26;  // units to either side
  constexpr Disc kMarker[] = {{{0, 85, 0}, 90}, {{-75, -35, 0}, 52}, {{0, -35, 0}, 52}, {{75, -35, 0}, 52}};
  const rt::SceneObject& page = child.root().object();
  std::vector<Disc> taken;
  for (const rt::Spline* road : page.GetAllInChildren<rt::Spline>())
    for (float distance = 0, length = road->length(); distance < length; distance += kRoadHalfWidth)
      taken.push_back({child.ToLocal(road->Position(distance)), kRoadHalfWidth});
  for (const MapLevel* marker : page.GetAllInChildren<MapLevel>())
    for (const Disc& part : kMarker)
      taken.push_back({child.ToLocal(marker->transform().ToWorld(part.at)), part.radius});
  return taken;
}

}  // namespace

void MapDashes::OnCreate() {
  const rt::Spline* curve = Get<rt::Spline>();
  if (!curve || _Step < 1) return;
  for (float distance = _Step, length = curve->length(); distance < length - _Step / 2; distance += _Step) {
    const Vec3 along = transform().DirectionToLocal(curve->Tangent(distance));
    Draw(transform(), _Picture.get(), transform().ToLocal(curve->Position(distance)), _Size)
        .transform()
        .SetLocalRotation(rt::Quat::Euler({0, 0, std::atan2(along.y, along.x) / rt::kToRadians}));
  }
}

void MapDoodles::OnCreate() {
  constexpr float kSolidShare = 0.3f;  // the part of an image's size that must stay free; beyond it images may overlap
  std::vector<Disc> taken = OccupiedAreas(transform());
  for (std::uint32_t number = 0; const Patch& patch : _Patches)
    for (int i = 0; i < patch.tries && !patch.pictures.empty(); ++i, ++number) {
      const float angle = rt::HashNoise(number, 0) * 2 * rt::kPi, out = std::sqrt(rt::HashNoise(number, 1));
      const Vec3 at{patch.at.x + std::cos(angle) * out * patch.radius.x,
                    patch.at.y + std::sin(angle) * out * patch.radius.y, 0};
      const float radius = patch.size * (1 + rt::SignedHashNoise(number, 2) / 5) * kSolidShare;
      auto touches = [&](const Disc& other) {
        const float x = other.at.x - at.x, y = other.at.y - at.y, gap = other.radius + radius;
        return x * x + y * y < gap * gap;
      };
      if (std::ranges::none_of(taken, touches))
        taken.push_back({at, radius, patch.pictures[number % patch.pictures.size()].get()});
    }

  std::ranges::stable_sort(taken, std::greater(), [](const Disc& disc) { return disc.at.y - disc.radius; });
  for (const auto& [at, radius, picture] : taken)
    if (picture) Draw(transform(), picture, at, Vec2{radius, radius} * (1 / kSolidShare))._Icon = true;
}

}  // namespace rpg
