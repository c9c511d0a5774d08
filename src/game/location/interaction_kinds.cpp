#include "game/location/interaction_kinds.h"

#include "data/plain_items.h"
#include "foundation/random.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/story.h"

RT_DESCRIBE(rpg::location::Interactable_Torch) {}
RT_DESCRIBE(rpg::location::Interactable_Shop) {}
RT_DESCRIBE(rpg::location::Interactable_Storage) {}
RT_DESCRIBE(rpg::location::Interactable_Movable) {}
RT_DESCRIBE(rpg::location::Interactable_LocationDoor) {}
RT_DESCRIBE(rpg::location::Interactable_Transportable) {}
RT_DESCRIBE(rpg::location::Interactable_OneTime) {}
RT_DESCRIBE(rpg::location::Interactable_Heal) {}
RT_DESCRIBE(rpg::location::Interactable_HealingPoint) {}
RT_DESCRIBE(rpg::location::Interactable_Tomb) {
  type.stored("st", &Interactable_Tomb::spawnType)
      .stored("esp", &Interactable_Tomb::spawnProb)
      .stored("sp", &Interactable_Tomb::spawnPoint);
}
RT_DESCRIBE(rpg::location::Interactable_NPC) {
  type.stored("available", &Interactable_NPC::available);
}

namespace rpg::location {

namespace TQEvents = game::TQEvents;

// --- Kinds that can be used once

void Interactable_OneTime::CompleteInteraction(Interaction& i) {
  Interactable::CompleteInteraction(i);
  SendAvailability();
}

void Interactable_Heal::CompleteInteraction(Interaction& i) {
  TQEvents::SendA2A_Heal(i.actorID, {interactable().value(), loid()});
  Interactable_OneTime::CompleteInteraction(i);
}

void Interactable_Tomb::CompleteInteraction(Interaction& i) {
  if (vald::math::Random::Default.nextFloat() < spawnProb) {
    drop.clear();
    SendSpawn(spawnType, -1, position());
  }
  Interactable_OneTime::CompleteInteraction(i);
}

// --- Interactable_NPC

void Interactable_NPC::OnInit(ILocationObjectParams* params) {
  Interactable::OnInit(params);
  game::GameEvents::SubscribeForReceiver<&Interactable_NPC::OnDialogAvailable>(loid(), this);
}

void Interactable_NPC::OnDialogAvailable(const ev::M2A_DialogAvailable& e) {
  available = e->available;
  SendAvailability();
}

// --- Interactable_HealingPoint; an interaction's `data` is the health given so far

void Interactable_HealingPoint::StartInteraction(Interaction& i) {
  constexpr float kMinSeconds = 0.5f;  // seconds
  float speed = interactable().value();
  i.duration = speed > 0 ? std::max(i.paramAsFloat() / speed, kMinSeconds) : 0;
  Interactable::StartInteraction(i);
}

void Interactable_HealingPoint::CompleteInteraction(Interaction& i) {
  SentHeal(true, i);
  Interactable::CompleteInteraction(i);
}

void Interactable_HealingPoint::SentHeal(bool final, Interaction& i) const {
  float amount = i.interactionProgress * i.paramAsFloat() - i.data;
  if (amount < 1 && !final) return;
  i.data += amount;
  TQEvents::SendA2A_Heal(i.actorID, {amount, loid()});
}

}  // namespace rpg::location
