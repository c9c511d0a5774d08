#include "game/hero/promised_item.h"

#include "foundation/game_time.h"
#include "runtime/core/ordered_map.h"
#include "runtime/core/peer.h"

namespace rpg::gameitem {

using vald::GameTime;

constexpr double kLongest = 2;  // seconds: the master may also refuse, and says nothing then

struct Promises {
  rt::OrderedMap<std::string, int> offered;  // entity id -> amount
  std::string mustStay;
  double until = 0;
};
static rt::PerPeer<rt::OrderedMap<std::string, Promises>> s_promises;  // by hero

void PromisedItem::Offer(std::string_view heroID, std::string_view entityID, int amount) {
  int& offered = (*s_promises)[heroID].offered[entityID];
  offered = std::max(offered, amount);
}

bool PromisedItem::Take(std::string_view heroID, std::string_view entityID, int amount) {
  Promises& promises = (*s_promises)[heroID];
  promises.mustStay.clear();
  const int* offered = promises.offered.Get(entityID);
  if (!offered || amount < 1 || amount > *offered) return false;
  promises.offered.erase(entityID);
  return true;
}

void PromisedItem::Set(std::string_view heroID, std::string_view entityID) {
  Offer(heroID, entityID, 1);
  Promises& promises = (*s_promises)[heroID];
  promises.mustStay = entityID;
  promises.until = GameTime::gameTime() + kLongest;
}

bool PromisedItem::MustStay(std::string_view heroID, std::string_view entityID) {
  const Promises* promises = s_promises->Get(heroID);
  return promises && !entityID.empty() && promises->mustStay == entityID && GameTime::gameTime() < promises->until;
}

}  // namespace rpg::gameitem
