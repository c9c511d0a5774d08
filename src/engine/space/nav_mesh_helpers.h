#pragma once

#include "runtime/nav/navigation.h"

namespace rpg {

// Navigation queries for creatures. Masks are those of NavMeshAreas.
class NavMeshHelpers {
 public:
  static constexpr float ENEMY_LIGHT_AREA_COST_MULTIPLIER = 1000;
  static constexpr int SEEK_TRY = 8;
  static constexpr float PICK_MASK_DISTANCE = 0.15f;  // metres

  // A ring around `seekPoint`, searched from `startSeekDir` to both sides in turns, for somebody at `fromPoint`.
  struct SeekParams {
    rt::Vec3 fromPoint, seekPoint;
    float seekRadiusMin = 0, seekRadiusMax = 0;
    rt::Vec3 startSeekDir;
    std::uint32_t mask = 0;
  };

  static void Init();                           // after NavMeshAreas::Init
  static rt::NavFilter enemyWalkQueryFilter();  // never into light
  static rt::NavFilter enemyFleeQueryFilter();  // through as little light as possible

  // Finds ground within `seekArea` of the point that lies `distance` away in `direction`. If there is none, `point` is
  // `fromPos`.
  static bool FindPoint(rt::Vec3 fromPos, float distance, rt::Vec3 direction, float seekArea, std::uint32_t mask,
                        rt::Vec3& point);
  static bool GetMaskAtPoint(rt::Vec3 pos, std::uint32_t& mask);  // false: `mask` is 0

  // Whether there is a complete path, no longer than `maxPathLength`; with 0 it may have any length.
  static bool IsPathExist(rt::Vec3 from, rt::Vec3 to, std::uint32_t mask, float maxPathLength);
  static float GetPathLength(const rt::NavPath& path);  // counts only the first 64 corners

  static bool FindReachablePoint(const SeekParams& sp, rt::Vec3& point);  // false: `point` is `sp.fromPoint`
  static bool FindPath(const SeekParams& sp, rt::NavPath& resPath);  // the path may be partial; false: there is none
};

}  // namespace rpg
