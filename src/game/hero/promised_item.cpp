#include "game/hero/promised_item.h"

#include "foundation/game_time.h"
#include "runtime/core/ordered_map.h"
#include "runtime/core/peer.h"

namespace rpg::gameitem {

using vald::GameTime;

constexpr double kLongest = 2;  // seconds: the master may also refuse, and says nothing then

struct Promise {
  std::string entityID;
  double until = 0;
};
static rt::PerPeer<rt::OrderedMap<std::string, Promise>> s_promises;  // by hero

void PromisedItem::Set(std::string_view heroID, std::string_view entityID) {
  (*s_promises)[heroID] = {std::string(entityID), GameTime::gameTime() + kLongest};
}

bool PromisedItem::MustStay(std::string_view heroID, std::string_view entityID) {
  const Promise* promise = s_promises->Get(heroID);
  return promise && promise->entityID == entityID && GameTime::gameTime() < promise->until;
}

void PromisedItem::Keep(std::string_view heroID) {
  s_promises->erase(heroID);
}

}  // namespace rpg::gameitem
