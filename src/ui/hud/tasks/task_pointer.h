#pragma once

#include "runtime/core/type.h"

namespace rt {
class Camera;
class Image;
class Rect;
}  // namespace rt

namespace rpg::ui {

// The arrow that points from the hero to a target. It is further from the hero when the target is further away, and
// fades out when the hero comes near.
struct TaskPointerParams {
  RT_STRUCT(TaskPointerParams)

  rt::Ref<rt::Rect> _Pointer;  // the image points up; a child that no layout moves
  rt::Ref<rt::Image> _Image;
  float _MaxRadius = 0, _MinRadius = 0, _MinDistToTarget = 0;  // units

  void Place(const rt::Camera& camera, rt::Vec3 hero, rt::Vec3 target) const;
  void Hide() const;
};

}  // namespace rpg::ui
