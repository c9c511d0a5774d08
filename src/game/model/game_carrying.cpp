// Carrying. A hero can carry one thing: an object of the location, another hero, or a bomb or trap from its backpack.
// The master decides who picks up and drops what.

#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/hero/promised_item.h"
#include "game/location/explosives.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "game/location/object_makers.h"
#include "runtime/core/clock.h"

namespace rpg::game {

using gameitem::GameItemManager;
using location::ILocationObject;

namespace {

constexpr std::string_view kBombID = "inter_bomb";

bool IsCarriable(ILocationObject* object) {
  location::Behavior* behavior = object ? object->behavior() : nullptr;
  return behavior && (behavior->asTransportable() || behavior->asMovable() ||
                      behavior->behaviorType() == location::BehaviorType::Hero);
}

}  // namespace

// --- Who carries what

const Game::CarryRecord* Game::FindCarryRecord(Text id) const {
  for (const CarryRecord& carry : m_inHands)
    if (carry.carrier == id || (carry.object == id && carry.trapItemID.empty())) return &carry;
  return nullptr;
}

std::string Game::InHand(Text id) const {
  const CarryRecord* carry = FindCarryRecord(id);
  return !carry ? "" : carry->carrier == id ? carry->object : carry->carrier;
}

bool Game::CanInteract(Text heroID, Text itemID) const {
  return !heroID.empty() && !itemID.empty() && !FindCarryRecord(heroID) && !FindCarryRecord(itemID);
}

// --- Taking

void Game::TakeToHand(CarryRecord carry) {
  m_inHands.push_back(carry);
  TQEvents::SendM2A_TakenToHand(carry.carrier, carry.object);
  if (!carry.trapItemID.empty()) return;
  if (GetHero(carry.object)) TQEvents::SendM2P_InHand(carry.object, carry.carrier);
  m_initData.onTakenToHand(carry.carrier, carry.object);
}

void Game::OnA2M_TakeToHand(const ev::A2M_TakeToHand& e) {
  const std::string &heroID = e.receiver(), &loid = e.data();
  if (!hasLocationAuthority()) return;
  if (loid == heroID) return LogRefusedEvent(e, "a hero can't carry itself");
  if (IsCarriable(m_currentLocation->GetObject(loid)) && CanInteract(heroID, loid)) TakeToHand({heroID, loid});
}

// After a refusal, the hero may use the item for something else again: a hero of this device at once, others after a
// timeout.
void Game::OnA2M_TakeToHandFromBackpack(const ev::A2M_TakeToHandFromBackpack& e) {
  if (hasLocationAuthority() && !TakeToHandFromBackpack(e) && IsLocalHero(e.receiver()))
    gameitem::PromisedItem::OnHandRequestRefused(e.receiver(), e->entityID);
}

bool Game::TakeToHandFromBackpack(const ev::A2M_TakeToHandFromBackpack& e) {
  const std::string& heroID = e.receiver();
  SharedHero hero = GetHero(heroID);
  ITransformation* place = GetHeroTransform(heroID);
  IBackpack* backpack = hero ? hero->GetBackpack(e->type) : nullptr;
  if (!backpack || !place || FindCarryRecord(heroID)) return false;

  // Of a remote hero only the main backpack is known.
  bool owned = IsLocalHero(heroID) ? backpack->HasItem(e->entityID)
                                   : backpack == &hero->backpack() && m_initData.getItemAmount(heroID, e->entityID) > 0;
  if (!owned) return LogRefusedEvent(e, "the hero has none"), false;
  auto item = GameItemManager::CreateGameItem<gameitem::Item>(e->entityID);
  SharedItem inHand = item ? GameItemManager::CreateGameItem(item->itemSValue()) : nullptr;
  if (!inHand) return LogRefusedEvent(e, "neither bomb nor trap"), false;
  if (inHand->itemID() != kBombID && !CanBuild(heroID)) return LogRefusedEvent(e, "the guest has built enough"), false;
  constexpr std::ptrdiff_t kMaxOfOneKind = 50;  // a limit, since a remote peer could claim to own any number
  auto isAlike = [&](const location::LocationObject* object) {
    return object->gameItem()->itemID() == inHand->itemID();
  };
  if (std::ranges::count_if(m_currentLocation->GetAllLocationObjects(), isAlike) >= kMaxOfOneKind)
    return LogRefusedEvent(e, "there are too many here"), false;

  CarryRecord carry{heroID, inHand->itemID(), item->itemID()};
  if (inHand->itemID() == kBombID) {
    ILocationObject* object = AddToLocation(inHand, place->position, place->rotation);
    if (!object) return false;
    if (auto* bomb = object->behaviorAs<location::Interactable_Bomb>()) bomb->dropperID = heroID;
    carry = {heroID, object->loid()};
  }
  TQEvents::SendM2P_TakeFromBackpack(heroID, {.type = e->type, .entityID = e->entityID, .amount = 1});
  TakeToHand(carry);
  return true;
}

// --- Letting go

void Game::ReleaseFromHand(CarryRecord carry) {
  std::erase_if(m_inHands, [&](const CarryRecord& other) { return other.carrier == carry.carrier; });
  TQEvents::SendM2A_DroppedFromHand(carry.carrier, carry.object);
  if (carry.trapItemID.empty()) {
    if (GetHero(carry.object)) TQEvents::SendM2P_Freed(carry.object, carry.carrier);
    return;
  }
  SharedItem trap = GameItemManager::CreateGameItem(carry.trapItemID);
  // Done here for a local hero: if he is just leaving the game, no event would reach him any more.
  if (IsLocalHero(carry.carrier)) PutToBackpack(carry.carrier, trap, 1);
  else
    TQEvents::SendM2P_PutToBackpack(
        carry.carrier, TQEvents::PutToBackpackParams::Create(gameitem::Hero::BackpackType::Backpack, trap, 1, false));
}

void Game::OnA2M_DropFromHand(const ev::A2M_DropFromHand& e) {
  const CarryRecord* carry = FindCarryRecord(e.receiver());
  if (carry && carry->object == e.data() && carry->carrier == e.receiver()) ReleaseFromHand(*carry);
}

void Game::OnA2M_PlaceFromHand(const ev::A2M_PlaceFromHand& e) {
  const CarryRecord* held = FindCarryRecord(e.receiver());
  if (!held || held->trapItemID.empty()) return;
  CarryRecord carry = *held;
  const std::string loid = IsLocalHero(carry.carrier) ? "" : location::NewLoidMadeBy(carry.carrier);
  // Only the angle is sent on. If it were no number, the wall would be saved, but nobody could see it.
  const float angle = e->rot.asQuaternion().EulerAngles().y * rt::kToRadians;
  const Rotation upright = Rotation::FromEuler(0, std::isfinite(angle) ? angle : 0, 0);
  if (!AddToLocation(GameItemManager::CreateGameItem(carry.object), e->pos, upright, loid))
    return ReleaseFromHand(carry);
  ReleaseFromHand({carry.carrier, carry.object});  // the hero has placed the item, and carries nothing any more
}

// --- Walls and towers that guests build
// They are saved with the location, and could block it for good. So their number is limited, and their loids contain
// the builder's id.

bool Game::CanBuild(Text heroID) const {
  constexpr std::ptrdiff_t kMaxBuiltPerHero =
      12;  // enough for a siege with three gaps: two walls and two towers at each
  if (!onLocation() || !multiplayer() || (master() && IsLocalHero(heroID))) return true;
  auto isHis = [&](ILocationObject* object) {
    return location::IsMadeBy(heroID, object->loid()) && !object->behaviorAs<location::Drop>();
  };
  return std::ranges::count_if(m_currentLocation->GetAllLocationObjects(), isHis) < kMaxBuiltPerHero;
}

// Removes the walls and towers of guests who have left, but only after a few minutes: the guest may just have lost the
// connection.
void Game::RemoveWallsOfAbsentGuests() {
  constexpr double kCheckInterval = 1, kSecondsUntilRemoval = 300;  // seconds
  const double now = rt::Clock::current().unscaledTime;
  if (!hasLocationAuthority() || now < m_nextWallCheck) return;
  m_nextWallCheck = now + kCheckInterval;
  std::erase_if(m_buildersAbsentSince, [this](const auto& gone) { return GetHero(gone.first) != nullptr; });
  for (ILocationObject* object : m_currentLocation->GetAllLocationObjects()) {
    const std::string builder(location::MakerOf(object->loid()));
    if (builder.empty() || !object->gameItem() || !object->gameItem()->isDefense() || GetHero(builder)) continue;
    if (now > m_buildersAbsentSince.emplace(builder, now).first->second + kSecondsUntilRemoval)
      RemoveFromLocation(object->loid());
  }
}

}  // namespace rpg::game
