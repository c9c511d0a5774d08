// The objects of the current location: syncing them between peers, and using them.

#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/interrupted_dialogs.h"
#include "game/location/location.h"
#include "game/location/triggers.h"
#include "game/spawn_manager.h"

namespace rpg::game {

using gameitem::GameItemManager;
using location::BehaviorType;
using location::ILocationObject;

namespace {

template <class T>
T* ActiveBehavior(location::ILocation& location, std::string_view loid) {
  ILocationObject* object = location.GetObject(loid);
  return object && object->active() ? object->behaviorAs<T>() : nullptr;
}

TQEvents::GameItemAddedParams MakeAddedParams(ILocationObject& object) {
  return TQEvents::GameItemAddedParams::Create(object.gameItem(), object.loid(), object.transform());
}

}  // namespace

// --- Adding and removing

ILocationObject* Game::AddToLocation(SharedItem gi, Position pos, Rotation rot, Text loid) {
  ILocationObject* object =
      onLocation() ? m_currentLocation->AddRuntimeObject(std::move(gi), pos, rot, nullptr, loid) : nullptr;
  SendGameItemAdded(object);
  return object;
}

// Sends the event even if the location has no such object: the scene may have one, such as a weapon in a hero's hand. A
// hero that carries the object drops it first: the request to pick it up may just have been granted.
void Game::RemoveFromLocation(Text loid) {
  if (!onLocation()) return;
  if (const CarryRecord* carry = FindCarryRecord(loid)) ReleaseFromHand(*carry);
  if (m_currentLocation->Exist(loid)) m_currentLocation->DeleteObject(loid);
  TQEvents::SendM2A_GameItemDeleted(loid);
}

void Game::SendGameItemAdded(ILocationObject* lo) {
  if (lo) TQEvents::SendM2A_GameItemAdded(MakeAddedParams(*lo));
}

void Game::SendS2S_GameItemAdded(ILocationObject* lo) {
  if (lo) TQEvents::SendS2S_GameItemAdded(MakeAddedParams(*lo));
}

void Game::RemoveObjectsFromLocationTriggers(std::span<const std::string> ids) {
  if (!onLocation()) return;
  for (auto& [loid, object] : m_currentLocation->objects)
    if (auto* trigger = object->behaviorAs<location::Interactable_Trigger>())
      for (const std::string& id : ids) trigger->RemoveFromTrigger(id);
}

// A woodpile has a new log as soon as somebody has carried the last one away. Logs are saved, and a heap of hundreds
// would make the location slow for good: so the oldest ones that lie about are removed.
void Game::OnM2M_Spawn(const ev::M2M_Spawn& e) {
  constexpr std::size_t kMaxSimilarObjects = 20;
  if (!hasLocationAuthority()) return;
  std::string itemID = m_spawnManager->CalculateSpawn(e->spawnID, e->heroLevel, currentLocationDungeon());
  ILocationObject* spawned = AddToLocation(GameItemManager::CreateGameItem(itemID), e->position, e->rotation);
  if (!spawned) return;
  TQEvents::SendM2M_Spawned(e.receiver(), spawned->loid());
  if (!spawned->behavior() || !spawned->behavior()->asTransportable()) return;

  std::vector<std::string> alike;  // the oldest first
  for (const ILocationObject* object : m_currentLocation->GetAllLocationObjects())
    if (object->runtime() && object->gameItem()->itemID() == itemID && !IsInHand(object->loid()))
      alike.push_back(object->loid());
  for (std::size_t i = 0; i + kMaxSimilarObjects < alike.size(); ++i) RemoveFromLocation(alike[i]);
}

// --- Changes by the master

void Game::OnM2A_GameItemAdded(const ev::M2A_GameItemAdded& e) {
  if (master() || !onLocation()) return;
  SharedItem gi = e->gameItem;
  if (!gi) gi = e->hero ? GetHero(e->loid) : GameItemManager::CreateGameItem(e->itemID);
  m_currentLocation->AddRuntimeObject(gi, e->position, e->rotation(), nullptr, e->loid);
}

void Game::OnM2A_GameItemDeleted(const ev::M2A_GameItemDeleted& e) {
  OnDropConfirmed(e.receiver());  // somebody has picked it up, or the master has given it back
  if (!master() && onLocation() && m_currentLocation->Exist(e.receiver()))
    m_currentLocation->DeleteObject(e.receiver());
}

void Game::OnM2ATransform(const ev::M2A_Transform& e) {
  if (onLocation() && e.data()) m_currentLocation->SetObjectState_Transform(e.receiver(), *e.data());
}

void Game::OnM2A_Activate(const ev::M2A_Activate& e) {
  if (onLocation()) m_currentLocation->SetObjectState_Active(e.receiver(), e.data());
}

// --- Interaction

void Game::OnA2M_Interact(const ev::A2M_Interact& e) {
  if (!hasLocationAuthority()) return;
  if (!ActiveBehavior<location::IActor>(*m_currentLocation, e.receiver())) return;
  auto* target = ActiveBehavior<location::Interactable>(*m_currentLocation, e.data());
  const bool isNPC = target && target->behaviorType() == BehaviorType::iNPC;
  if (!target || !target->availableForInteraction() ||  // the thing has gone, or another hero has been quicker
      (isNPC && !MayStartDialogAgain(e.receiver(), e.data())))
    return TQEvents::SendM2A_InteractionFailed(e.receiver(), e.data());
  if (!HasNeededItem(e.receiver(), e.data())) return LogRefusedEvent(e, "the needed item is missing");
  Interact(e.receiver(), e.data());
}

void Game::OnM2M_InteractQuest(const ev::M2M_InteractQuest& e) {
  if (hasLocationAuthority()) Interact(questHeroID(), e.data());
}

void Game::Interact(Text heroID, Text loid) {
  auto* target = ActiveBehavior<location::Interactable>(*m_currentLocation, loid);
  SharedHero hero = GetHero(heroID);
  if (!target || !hero) return;
  if (target->behaviorType() != BehaviorType::iHealingPoint) return target->Interact(heroID);
  target->Interact(heroID, float(hero->maxHealth()) - hero->health());
}

void Game::OnA2M_StopInteraction(const ev::A2M_StopInteraction& e) {
  if (!hasLocationAuthority() || !m_currentLocation->Exist(e.receiver())) return;
  if (auto* target = ActiveBehavior<location::Interactable>(*m_currentLocation, e.data()))
    target->StopInteraction(e.receiver());
}

bool Game::HasNeededItem(Text heroID, Text loid) const {
  auto definition = m_currentLocation->GetGameItem<gameitem::Interactable>(loid);
  return !definition || definition->neededItem().empty() || GetPartyAmount(heroID, definition->neededItem()) > 0;
}

void Game::OnM2A_Interacted(const ev::M2A_Interacted& e) {
  ILocationObject* object = onLocation() ? m_currentLocation->GetObject(e.receiver()) : nullptr;
  if (!object) return;
  if (!master()) {
    if (auto* used = object->behaviorAs<location::Interactable>()) used->SetInteracted();
    return;
  }
  if (object->behaviorType() == BehaviorType::iTorch) m_currentLocationTorchID = object->loid();

  auto definition = m_currentLocation->GetGameItem<gameitem::Interactable>(e.receiver());
  const std::string& heroID = e.data();
  if (!definition || !HasNeededItem(heroID, e.receiver())) return;  // the item may have been given away meanwhile
  const std::string& needed = definition->neededItem();
  if (IsQuestItem(needed)) TQEvents::SendM2A_TakeQuestItem({}, needed);
  else if (!needed.empty())
    TQEvents::SendM2P_TakeFromBackpack(
        heroID, {.type = gameitem::Hero::BackpackType::Backpack, .entityID = needed, .amount = 1});
  if (SharedItem reward = GameItemManager::CreateGameItem(definition->giveItem()))
    TQEvents::SendM2P_PutToBackpack(
        heroID, TQEvents::PutToBackpackParams::Create(gameitem::Hero::BackpackType::Backpack, reward, 1, true));
}

}  // namespace rpg::game
