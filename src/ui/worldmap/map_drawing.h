#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Texture;
}

// What the world map draws by itself, so that nobody has to place it.
namespace rpg {

// A row of dashes along the Spline of its object.
class MapDashes : public rt::Component {
  RT_CLASS(MapDashes, rt::Component)
 public:
  rt::Ref<rt::Texture> _Picture;
  rt::Vec2 _Size;
  float _Step = 30;

  void OnCreate() override;
};

// Trees, hills and waves: small pictures strewn over patches of the page, the same each time. They keep clear of each
// other and of all roads and markers on the page, also of those that don't show yet.
class MapDoodles : public rt::Component {
  RT_CLASS(MapDoodles, rt::Component)
 public:
  struct Patch {
    RT_STRUCT(Patch)
    std::vector<rt::Ref<rt::Texture>> pictures;
    rt::Vec2 at, radius;  // an ellipse
    float size = 64;      // of a picture, give or take a fifth
    int tries = 0;        // fewer find room
  };
  std::vector<Patch> _Patches;

  void OnCreate() override;
};

}  // namespace rpg
