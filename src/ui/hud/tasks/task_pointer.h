#pragma once

#include "runtime/core/type.h"

namespace rt {
class Camera;
class Image;
class Rect;
}  // namespace rt

namespace rpg::ui {

// The arrow that circles the hero. It moves outward with the distance to its target, and fades as the hero comes near.
struct TaskPointerParams {
  RT_STRUCT(TaskPointerParams)

  rt::Ref<rt::Rect> _Pointer;  // drawn pointing up; a free child
  rt::Ref<rt::Image> _Image;
  float _MaxRadius = 0, _MinRadius = 0, _MinDistToTarget = 0;  // units

  void Place(const rt::Camera& camera, rt::Vec3 hero, rt::Vec3 target) const;
  void Hide() const;
};

}  // namespace rpg::ui
