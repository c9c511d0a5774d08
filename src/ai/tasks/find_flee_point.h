#pragma once

#include "runtime/tree/task.h"

namespace rpg::bt::tasks {

// Where somebody who fears light can go.
class FindFleePoint : public rt::tree::Calculation {
  RT_CLASS(FindFleePoint, rt::tree::Calculation)
 public:
  static constexpr float FLEE_POINT_SEARCH_DISTANCE = 15;
  static constexpr float FLEE_POINT_FAIL_SEARCH_DISTANCE = 25;
  static constexpr int FLEE_POINT_SEEK_TRY = 8;

  rt::tree::SharedVector _DestinationPoint;

  // The nearest dark ground; if no way leads there, some on a ring around; at last any, wherever the way ends.
  static bool SeekFleePath(rt::Vec3 start, rt::Vec3& point);
  // The dark ground nearest to `pos`, if a way leads there from `pos`. `point` is also written for a partial one.
  static bool SamplePoint(rt::Vec3 pos, float searchDist, rt::Vec3& point, bool allowIncomplete);

  rt::tree::Status OnUpdate() override;
};

}  // namespace rpg::bt::tasks
