#include "game/hero/promised_item.h"

#include "foundation/game_time.h"
#include "runtime/core/ordered_map.h"
#include "runtime/core/peer.h"

namespace rpg::gameitem {

using vald::GameTime;

constexpr double kRequestSeconds =
    2;  // seconds until a request expires: a master on another peer doesn't send refusals

struct HandRequest {
  int times = 0;
  double until = 0;
};
struct Promises {  // by entity id
  rt::OrderedMap<std::string, int> offered;
  rt::OrderedMap<std::string, HandRequest> asked;
};
static rt::PerPeer<rt::OrderedMap<std::string, Promises>> s_promises;  // by hero

void PromisedItem::Offer(std::string_view heroID, std::string_view entityID, int amount) {
  int& offered = (*s_promises)[heroID].offered[entityID];
  offered = std::max(offered, amount);
}

bool PromisedItem::Take(std::string_view heroID, std::string_view entityID, int amount) {
  Promises& promises = (*s_promises)[heroID];
  const HandRequest* asked = promises.asked.Get(entityID);
  const bool askedAgain = asked && asked->times > 1;
  promises.asked.erase(entityID);  // a hero can carry only one thing: its other requests will usually be refused
  const int* offered = promises.offered.Get(entityID);
  if (!offered || amount < 1 || amount > *offered) return false;
  promises.offered.erase(entityID);
  // Offers the thing for the hero's next request, too: the master also grants that one if a hit has knocked the thing
  // out of the hero's hands.
  if (askedAgain) Offer(heroID, entityID, 1);
  return true;
}

void PromisedItem::Set(std::string_view heroID, std::string_view entityID) {
  Offer(heroID, entityID, 1);
  const bool again = MustStayInBackpack(heroID, entityID);
  HandRequest& asked = (*s_promises)[heroID].asked[entityID];
  asked = {again ? asked.times + 1 : 1, GameTime::gameTime() + kRequestSeconds};
}

void PromisedItem::OnHandRequestRefused(std::string_view heroID, std::string_view entityID) {
  if (MustStayInBackpack(heroID, entityID)) --(*s_promises)[heroID].asked[entityID].times;
}

bool PromisedItem::MustStayInBackpack(std::string_view heroID, std::string_view entityID) {
  const Promises* promises = s_promises->Get(heroID);
  const HandRequest* asked = promises ? promises->asked.Get(entityID) : nullptr;
  return asked && asked->times > 0 && GameTime::gameTime() < asked->until;
}

}  // namespace rpg::gameitem
