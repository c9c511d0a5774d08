#pragma once

namespace rpg::gameobject {

class CreatureHost;

// Which creature gives way to which: who attacks holds its ground, then come those who walk, and last those who stand.
// No two of the latter have the same rank. A smaller number counts for more.
class EnemyPriorityManager {
 public:
  static constexpr int PRIORITIES = 30;  // so many are ranked; any more stay at MAX_PRIORITY
  static constexpr int MIN_PRIORITY = 50, MAX_PRIORITY = MIN_PRIORITY + PRIORITIES;
  static constexpr int PATH_PRIORITY = -30;  // added while it has a way
  static constexpr int ATTACK_PRIORITY = 10;

  static void Register(CreatureHost& host);  // nothing for one without an agent, and for one that is ranked
  static void Unregister(const CreatureHost& host);
  static void Update();  // every frame
  static void Clear();
};

}  // namespace rpg::gameobject
