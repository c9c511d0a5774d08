#pragma once

#include "runtime/tree/variables.h"

namespace rpg::location {
class Enemy;
}

namespace rpg::bt {

// The creatures that a summoner has brought into the location.
class SummonedCreatures {
 public:
  // `summoner` is a loid. Also finds the summoner's creatures that were restored from a save.
  void Begin(std::string_view summoner);
  int aliveCount();  // creatures that have left the location don't count
  // Spawns up to `count` creatures, each at a different point, drawn at random. `pick` returns the item id of each, and
  // `arrived` is called with its position. Returns how many have spawned.
  int Summon(int count, const rt::tree::Objects& points, std::string_view groupID,
             const std::function<std::string_view()>& pick, const std::function<void(rt::Vec3)>& arrived);

 private:
  std::string m_summoner;
  std::vector<rt::Ref<location::Enemy>> m_members;
};

}  // namespace rpg::bt
