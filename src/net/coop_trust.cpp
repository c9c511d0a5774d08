#include "net/coop_trust.h"

#include "game/events/tq_events.h"
#include "game/game.h"
#include "game/identifiers.h"
#include "game/location/location.h"
#include "net/coop.h"
#include "shell/app.h"

namespace rpg {

// A hero and what it wears stand in a location under their ids, and take what has that id along when they go.
static bool IsUnusedID(std::string_view id) {
  game::Game& game = *App::game();
  return game::UniqueIDGenerator::IsID(id) && !game.GetHero(id) && !(game.onLocation() && game.location()->Exist(id));
}

bool HasIDsOfItsOwn(const gameitem::Hero& hero) {
  auto isNew = [](const auto& item) { return !item || IsUnusedID(item->instanceID()); };
  return isNew(&hero) && isNew(hero.weapon()) && isNew(hero.hat()) && isNew(hero.shield());
}

bool KeepsToItsOwn(const Coop& coop, const game::IEvent& e) {
  using enum game::TQEventType;
  using game::PowerUpType, game::TQEvents;
  constexpr float kStrongestArea = 1000;
  auto isOwn = [&](std::string_view loid) {
    const Coop::IPlayer* player = coop.GetPlayer(loid);
    return player && player->playerID == e.senderID();
  };
  auto isAnothers = [&](std::string_view loid) { return coop.GetPlayer(loid) && !isOwn(loid); };
  auto mayStrike = [&](std::string_view target) {  // deep water hurts without an attacker
    return isOwn(target) ? !isAnothers(e.receiver()) : isOwn(e.receiver()) && !isAnothers(target);
  };
  switch (e.eventType()) {
    case A2A_Hit: return mayStrike(e.As<TQEvents::HitParams>()->target);
    case A2A_Freeze: return mayStrike(e.As<TQEvents::FreezeParams>()->target);
    case A2A_Dig:
    case A2A_ItemLoosed:
    case A2A_ItemUpgraded: return isOwn(e.receiver());
    case A2M_TakeToHand: return !isAnothers(e.data().text());
    case A2A_PowerUpArea: {  // may be granted to anybody, so it must do no harm
      auto& area = *e.As<TQEvents::PowerUpAreaParams>();
      return (area.type == PowerUpType::Heal || area.type == PowerUpType::Armor || area.type == PowerUpType::Damage) &&
             area.value >= 0 && area.value <= kStrongestArea;
    }
    case A2O_ItemDropped: {  // out of its backpack, where no quest item ever is
      auto& drop = *e.As<TQEvents::ItemDroppedParams>();
      auto* instance = dynamic_cast<gameitem::GameItemInstance*>(drop.gameItem.get());
      return IsUnusedID(e.receiver()) && (!instance || IsUnusedID(instance->instanceID())) &&
             !game::Game::IsQuestItem(drop.itemID) && !game::Game::IsQuestItem(drop.gameItem);
    }
    default: return true;
  }
}

}  // namespace rpg
