#include "game/location/triggers.h"

#include "game/events/game_events.h"
#include "game/events/heroes.h"
#include "game/events/things.h"

RT_DESCRIBE(rpg::location::Interactable_Trigger) {
  type.stored("triggerObjects", &Interactable_Trigger::triggerObjects);
}
RT_DESCRIBE(rpg::location::Interactable_Platform) {}
RT_DESCRIBE(rpg::location::Interactable_Treasure) {}
RT_DESCRIBE(rpg::location::Interactable_Exit) {
  type.stored("lid", &Interactable_Exit::location)
      .stored("eid", &Interactable_Exit::enter)
      .stored("lcf", &Interactable_Exit::locationComplete);
}

namespace rpg::location {

namespace TQEvents = game::TQEvents;

// --- Interactable_Trigger

void Interactable_Trigger::OnInit(ILocationObjectParams* params) {
  Interactable::OnInit(params);
  game::GameEvents::SubscribeForReceiver<&Interactable_Trigger::OnEnter, &Interactable_Trigger::OnExit>(loid(), this);
}

void Interactable_Trigger::OnEnter(const ev::M2A_OnTriggerEnter& e) {
  triggerObjects[e->loid] = e->itemID;
  OnTrigger(e->loid, e->itemID, true);
}

void Interactable_Trigger::OnExit(const ev::M2A_OnTriggerExit& e) {
  RemoveFromTrigger(e->loid);
  OnTrigger(e->loid, e->itemID, false);
}

void Interactable_Trigger::OnObjectGone(std::string_view loid) {
  Interactable::OnObjectGone(loid);
  RemoveFromTrigger(loid);
}

bool Interactable_Trigger::InTriggerItemType(std::string_view itemID) const {
  return !itemID.empty() && std::ranges::any_of(triggerObjects, [&](auto& entry) { return entry.second == itemID; });
}

bool Interactable_Trigger::InTrigger(const std::function<bool(const std::string& loid)>& matches) const {
  return matches && std::ranges::any_of(triggerObjects, [&](auto& entry) { return matches(entry.first); });
}

// --- Interactable_Treasure

void Interactable_Treasure::OnInit(ILocationObjectParams* params) {
  Interactable_Trigger::OnInit(params);
  game::GameEvents::Subscribe<&Interactable_Treasure::OnDig>(this);
}

void Interactable_Treasure::OnDig(const ev::A2A_Dig& e) {
  if (digged() || !InTrigger(e.receiver())) return;
  m_interacted = true;
  TQEvents::SendM2A_Interacted(loid(), e.receiver());
  SendDrop(drop, e.senderID() == 0 ? e.data() : position());  // a guest's game can say that he digs inside the rock
}

// --- Interactable_Exit

void Interactable_Exit::OnInit(ILocationObjectParams* params) {
  Interactable_Trigger::OnInit(params);
  if (!params) return;
  params->TryGet("location", location);
  params->TryGet("enter", enter);
  params->TryGet("locationComplete", locationComplete);
}

void Interactable_Exit::OnTrigger(std::string_view loid, std::string_view itemID, bool inTrigger) {
  if (!inTrigger || !itemID.starts_with("hero_")) return;
  if (location.empty()) TQEvents::SendS2S_ExitLocation(loid, {"level_map", "", locationComplete});
  else TQEvents::SendS2S_ExitLocation(loid, {location, enter, locationComplete});
}

}  // namespace rpg::location
