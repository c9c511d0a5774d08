#pragma once

#include <map>

#include "data/geometry.h"
#include "kit/player.h"

namespace kit {

// By item id: what the party carries, wears and has stored, what is in its hands, and what lies on the ground.
using Goods = std::map<std::string, int, std::less<>>;
Goods GoodsOf(const std::vector<Player*>& party, bool lying = true);  // the first is the master
Goods GoodsOf(rpg::gameitem::Hero& hero);                             // what this hero carries, wears and has stored

// Checks that no item is made or lost: each change in the goods of a party must have a reason among the events of its
// machines.
class Books {
 public:
  // Call it after each frame. Returns what doesn't balance once no item can be on its way from one player to another
  // any more.
  std::string Check(const std::vector<Player*>& party);

 private:
  struct Change {
    int least = 0, most = 0;
    bool operator==(const Change&) const = default;
  };
  using Changes = std::map<std::string, Change, std::less<>>;

  void Begin(const std::vector<Player*>& party);
  void Read(Machine& machine, bool master);
  void Enter(const rpg::game::IEvent& e, bool master);
  void Expect(std::string_view itemID, int least, int most);
  std::string Differences(const Goods& now) const;

  std::string m_party;  // the party's location and heroes; when these change, the books begin anew
  std::map<Machine*, std::size_t> m_read;
  std::vector<rpg::game::Position> m_spills;  // places where something was opened, dug up or beaten
  std::pair<Goods, Changes> m_lastSeen;
  Goods m_goods;                          // the goods when the books last balanced
  Changes m_expected;                     // the changes since then that the events explain
  std::string m_entries;                  // what has happened since then, a line each
  bool m_paid = false, m_earned = false;  // a price was paid; money was received
  int m_frames = 0;
  int m_framesToSettle = 0;  // frames to wait for a new party, to which something may be on its way
};

}  // namespace kit
