#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Texture;
}

// Decorations that the world map places by itself.
namespace rpg {

// Draws dashes along the Spline of its object.
class MapDashes : public rt::Component {
  RT_CLASS(MapDashes, rt::Component)
 public:
  rt::Ref<rt::Texture> _Picture;
  rt::Vec2 _Size;
  float _Step = 30;

  void OnCreate() override;
};

// Trees, hills and waves: small images scattered over patches of the page, the same each time. They don't overlap each
// other much, and keep clear of all roads and markers, also of hidden ones.
class MapDoodles : public rt::Component {
  RT_CLASS(MapDoodles, rt::Component)
 public:
  struct Patch {
    RT_STRUCT(Patch)
    std::vector<rt::Ref<rt::Texture>> pictures;
    rt::Vec2 at, radius;  // an ellipse
    float size = 64;      // an image's size, varied by up to 20 %
    int tries = 0;        // how many images are tried; some find no room
  };
  std::vector<Patch> _Patches;

  void OnCreate() override;
};

}  // namespace rpg
