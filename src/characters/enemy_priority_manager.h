#pragma once

namespace rpg::gameobject {

// Which creature gives way to which. To be written: only what the scene flow calls is here.
class EnemyPriorityManager {
 public:
  static void Update() {}
  static void Clear() {}
};

}  // namespace rpg::gameobject
