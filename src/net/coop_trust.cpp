#include "net/coop_trust.h"

#include "game/events/event_sender.h"
#include "game/events/tq_events.h"
#include "game/game.h"
#include "game/identifiers.h"
#include "game/location/object_makers.h"

namespace rpg {

bool MaySend(const game::IEvent& e, int masterID, const ActorOfHero& actorOfHero) {
  using enum game::AllowedSender;
  using game::PowerUpType;
  namespace TQEvents = game::TQEvents;
  constexpr float kMaxAreaValue = 1000;
  if (e.senderID() == 0) return true;  // this peer itself
  const bool master = e.senderID() == masterID;
  auto isOwn = [&](std::string_view loid) { return actorOfHero(loid) == e.senderID(); };
  auto isAnothers = [&](std::string_view loid) { return actorOfHero(loid).value_or(e.senderID()) != e.senderID(); };
  switch (game::AllowedSenderOf(e.eventType())) {
    case ThisPeerOnly: return false;
    case MasterOnly: return master;
    case OwnHeroOnly: return isOwn(e.receiver());
    case OwnHeroOrMaster: return master || isOwn(e.receiver());
    case OwnHeroOrThing: return !isAnothers(e.receiver());
    case OwnHeroFights: {
      auto* hit = e.GetIf<TQEvents::HitParams>();
      const std::string& target = hit ? hit->target : e.As<TQEvents::FreezeParams>()->target;
      if (master) return true;
      if (isOwn(target)) return !isAnothers(e.receiver());  // the attacker may be missing, as when a hero drowns
      return isOwn(e.receiver()) && !isAnothers(target);
    }
    case OwnHeroGestures: {
      auto& social = *e.As<TQEvents::SocialParam>();
      return isOwn(social.kicked != 0 ? social.kicker : e.receiver());
    }
    case OwnHeroTalks: return isOwn(e.data().text());
    case OwnHeroTakes: return isOwn(e.receiver()) && !isAnothers(e.data().text());
    case OwnHeroDrops: {  // the item comes out of the backpack, which never holds a quest item
      auto& drop = *e.As<TQEvents::ItemDroppedParams>();
      const std::string_view loid = e.receiver(), maker = location::MakerOf(loid);
      return master || (isOwn(maker) && game::UniqueIDGenerator::IsID(loid.substr(maker.size() + 1)) &&
                        !game::Game::IsQuestItem(drop.itemID) && !game::Game::IsQuestItem(drop.gameItem));
    }
    case OwnHeroHelps: {
      auto& area = *e.As<TQEvents::PowerUpAreaParams>();
      bool harmless =
          area.type == PowerUpType::Heal || area.type == PowerUpType::Armor || area.type == PowerUpType::Damage;
      return master || (harmless && area.value >= 0 && area.value <= kMaxAreaValue);
    }
  }
  return false;
}

}  // namespace rpg
