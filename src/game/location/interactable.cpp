#include "game/location/interactable.h"

#include "data/plain_items.h"
#include "game/events/things.h"
#include "runtime/core/clock.h"

RT_DESCRIBE(rpg::location::Interactable) {
  type.stored("interacted", &Interactable::m_interacted);
}

namespace rpg::location {

namespace TQEvents = game::TQEvents;

void Interactable::OnInit(ILocationObjectParams*) {
  m_interactable = Definition<gameitem::Interactable>();
  m_interactions.clear();
}

bool Interactable::instant() const {
  return m_interactable->duration() == 0;
}

void Interactable::Interact(std::string_view actorLOID, rt::Value param) {
  if (std::ranges::count(m_interactions, actorLOID, &Interaction::actorID)) return;
  const bool inUse = onInteraction() && !allowMultipleInteractions();
  // A hero who keeps starting and cancelling this interaction while others want it is refused for a while.
  const auto cancellation = m_cancellations.find(actorLOID);
  if (inUse ||
      (cancellation != m_cancellations.end() && cancellation->second.isExceeded(rt::Clock::current().unscaledTime))) {
    m_hasRefusedOthers |= inUse;
    return TQEvents::SendM2A_InteractionFailed(actorLOID, loid());
  }

  m_hasRefusedOthers = false;
  TQEvents::SendM2A_OnInteraction(loid(), actorLOID);
  m_interactions.push_back({std::string(actorLOID), m_interactable->duration(), std::move(param)});
  StartInteraction(m_interactions.back());
}

void Interactable::StopInteraction(std::string_view actorLOID) {
  auto running = std::ranges::find(m_interactions, actorLOID, &Interaction::actorID);
  if (running == m_interactions.end()) return;
  TQEvents::SendM2A_InteractionStopped(loid(), actorLOID);
  m_interactions.erase(running);
  if (m_hasRefusedOthers)
    m_cancellations.try_emplace(std::string(actorLOID), 3, 15).first->second.Note(rt::Clock::current().unscaledTime);
}

void Interactable::Update(float dt) {
  for (std::size_t index = m_interactions.size(); index-- > 0;) {
    Interaction& i = m_interactions[index];
    i.interactionTime += dt;
    i.interactionProgress = i.duration > 0 ? std::clamp(i.interactionTime / i.duration, 0.0f, 1.0f) : 1;
    if (int percent = int(i.interactionProgress * 100); percent > i.sentPercent) {
      i.sentPercent = percent;
      TQEvents::SendM2A_InteractionProgress(loid(), {i.actorID, std::uint8_t(percent)});
    }
    OnUpdate(dt, i);
    if (i.interactionTime >= i.duration) CompleteInteraction(i);
  }
}

void Interactable::StartInteraction(Interaction& i) {
  if (i.duration <= 0) CompleteInteraction(i);
}

void Interactable::CompleteInteraction(Interaction& i) {
  SendDrop(drop, position());
  TQEvents::SendM2A_Interacted(loid(), i.actorID);
  m_interacted = true;
  m_interactions.erase(m_interactions.begin() + (&i - m_interactions.data()));
}

void Interactable::SendAvailability() const {
  TQEvents::SendM2A_AvailableForInteraction(loid(), availableForInteraction());
}

}  // namespace rpg::location
