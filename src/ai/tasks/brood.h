#pragma once

#include "runtime/tree/variables.h"

namespace rpg::location {
class Enemy;
}

namespace rpg::bt {

// The creatures that a summoner has brought into the location.
class Brood {
 public:
  void Begin(std::string_view summoner);  // a loid; those whom a save has kept are his, too
  int aliveCount();                       // one that has left the location without dying is gone all the same
  // So many, each at another of the points, in the order of chance. `pick` gives the item id of each, and `arrived`
  // hears where it stands. Gives how many came.
  int Summon(int count, const rt::tree::Objects& points, std::string_view groupID,
             const std::function<std::string_view()>& pick, const std::function<void(rt::Vec3)>& arrived);

 private:
  std::string m_summoner;
  std::vector<rt::Ref<location::Enemy>> m_members;
};

}  // namespace rpg::bt
