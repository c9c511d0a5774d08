#pragma once

#include <map>

#include "data/geometry.h"
#include "kit/player.h"

namespace kit {

// By item id: what the party carries, wears and has stored, what is in its hands, and what lies on the ground.
using Goods = std::map<std::string, int, std::less<>>;
Goods GoodsOf(const std::vector<Player*>& party, bool lying = true);  // the first is the master
Goods GoodsOf(rpg::gameitem::Hero& hero);                             // what he carries, wears and has stored

// No thing is made or lost: whatever changes the goods of a party has a reason among the events of its machines.
class Books {
 public:
  // After each frame. Says what doesn't balance once it can't be on its way from one to another any more.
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

  std::string m_party;  // its place and its heroes: of others there are new books
  std::map<Machine*, std::size_t> m_read;
  std::vector<rpg::game::Position> m_spills;  // of what has been opened, dug up or beaten
  std::pair<Goods, Changes> m_lastSeen;
  Goods m_goods;                          // when they last balanced
  Changes m_expected;                     // since then
  std::string m_entries;                  // what has happened since then, a line each
  bool m_paid = false, m_earned = false;  // a price, whatever it is made of
  int m_frames = 0;
  int m_framesToSettle = 0;  // a new party, to which something may be on its way
};

}  // namespace kit
