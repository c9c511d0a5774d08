#pragma once

#include "runtime/tree/task.h"

namespace rpg::bt::tasks {

// Finds a place where a creature that fears light can go.
class FindFleePoint : public rt::tree::Calculation {
  RT_CLASS(FindFleePoint, rt::tree::Calculation)
 public:
  static constexpr float FLEE_POINT_SEARCH_DISTANCE = 15;       // metres
  static constexpr float FLEE_POINT_FAIL_SEARCH_DISTANCE = 25;  // metres
  static constexpr int FLEE_POINT_SEEK_TRY = 8;

  rt::tree::SharedVector _DestinationPoint;

  // Takes the nearest dark ground; if no complete path leads there, dark ground near one of eight points around
  // `start`; at last any dark ground, even with only a partial path.
  static bool SeekFleePath(rt::Vec3 start, rt::Vec3& point);
  // Gives the dark ground nearest to `pos`, if a path leads there from `pos`. Also writes `point` if the path is
  // partial.
  static bool SamplePoint(rt::Vec3 pos, float searchDist, rt::Vec3& point, bool allowIncomplete);

  rt::tree::Status OnUpdate() override;
};

}  // namespace rpg::bt::tasks
