#include "ui/hud/tasks/task_pointer.h"

#include <algorithm>

#include "engine/showing.h"
#include "runtime/render/camera.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"

RT_DESCRIBE(rpg::ui::TaskPointerParams) {
  RT_EDITOR(_Pointer, _Image, _MaxRadius, _MinRadius, _MinDistToTarget);
}

namespace rpg::ui {

void TaskPointerParams::Place(const rt::Camera& camera, rt::Vec3 hero, rt::Vec3 target) const {
  if (!_Pointer) return;
  Show(_Pointer, true);
  rt::Rect& frame = *_Pointer->transform().parent()->Get<rt::Rect>();
  auto inFrame = [&](rt::Vec3 point) {
    rt::Vec3 pixel = camera.WorldToScreen(point + rt::kUp);
    return frame.FromScreen({pixel.x, pixel.y}).value_or(rt::Vec2());
  };
  rt::Vec2 from = inFrame(hero);
  float distance = (inFrame(target) - from).Length();

  // The angle comes from world directions, not from the two screen positions: a target behind the camera would be on
  // the wrong side.
  rt::Vec3 direction = camera.view().TransformDirection(target - hero);
  float angle = std::atan2(direction.y, direction.x);
  float radius = std::min(rt::Lerp(_MinRadius, _MaxRadius, distance / _MaxRadius), distance - _MinDistToTarget);

  _Pointer->transform().SetLocalPosition({from.x + std::cos(angle) * radius, from.y + std::sin(angle) * radius, 0});
  _Pointer->transform().SetLocalRotation(rt::Quat::Euler(0, 0, angle * rt::kToDegrees - 90));
  if (_Image) _Image->_Color.a = std::clamp((distance - _MinDistToTarget - _MinRadius) / _MaxRadius, 0.0f, 1.0f);
}

void TaskPointerParams::Hide() const {
  Show(_Pointer, false);
}

}  // namespace rpg::ui
