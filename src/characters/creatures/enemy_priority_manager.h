#pragma once

namespace rpg::gameobject {

class CreatureHost;

// Decides which creature gives way to which: attackers hold their ground, walking creatures come next, and standing
// ones last. Apart from attackers, no two have the same priority. A smaller number is more important.
class EnemyPriorityManager {
 public:
  static constexpr int PRIORITIES = 30;  // so many creatures get a priority of their own; any more stay at MAX_PRIORITY
  static constexpr int MIN_PRIORITY = 50, MAX_PRIORITY = MIN_PRIORITY + PRIORITIES;
  static constexpr int PATH_PRIORITY = -30;  // added while the creature has a path
  static constexpr int ATTACK_PRIORITY = 10;

  static void Register(CreatureHost& host);  // ignores a creature without an agent, and one that is registered already
  static void Unregister(const CreatureHost& host);
  static void Update();  // every frame
  static void Clear();
};

}  // namespace rpg::gameobject
