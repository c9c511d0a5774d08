#pragma once

#include <map>

#include "foundation/rate_monitor.h"
#include "game/location/behavior.h"

namespace rpg::gameitem {
class Interactable;
}

namespace rpg::location {

// Something that a hero can use. The interaction runs on the master, who sends its progress to all peers:
//
//   Interact -> M2A_OnInteraction -> M2A_InteractionProgress, ... -> M2A_Interacted, or M2A_InteractionStopped
class Interactable : public Behavior, public IInteractable, public IUpdatable {
  RPG_BEHAVIOR(Interactable, Behavior, Interactable)
 public:
  // One hero at work. Not saved.
  struct Interaction {
    std::string actorID;
    float duration = 0;  // seconds
    rt::Value param;     // parameter of the request
    float interactionTime = 0;
    float interactionProgress = 0;  // 0 to 1
    int sentPercent = 0;
    float data = 0;  // for the use of derived classes

    float paramAsFloat() const { return param.GetOr(0.0f); }
  };
  using IInteraction = Interaction;

  gameitem::Interactable& interactable() const { return *m_interactable; }  // from Init on
  bool interacted() const { return m_interacted; }                          // was used to the end at least once
  void SetInteracted() { m_interacted = true; }  // on a guest, when the master has sent M2A_Interacted
  bool onInteraction() const { return !m_interactions.empty(); }
  // When it changes, the derived class calls SendAvailability.
  virtual bool availableForInteraction() const { return true; }
  virtual bool allowMultipleInteractions() const { return false; }
  bool changed() const override { return m_interacted; }

  bool instant() const override;
  void Interact(std::string_view actorLOID, rt::Value param = {}) override;
  void StopInteraction(std::string_view actorLOID) override;
  void OnObjectGone(std::string_view loid) override { StopInteraction(loid); }

  bool needUpdate() const override { return !instant(); }
  void Update(float dt) override;

 protected:
  void OnInit(ILocationObjectParams* params) override;
  virtual void StartInteraction(Interaction& i);
  virtual void OnUpdate(float /*dt*/, Interaction&) {}
  virtual void CompleteInteraction(Interaction& i);  // `i` is gone afterwards
  void SendAvailability() const;

  bool m_interacted = false;

 private:
  std::shared_ptr<gameitem::Interactable> m_interactable;
  std::vector<Interaction> m_interactions;  // in the order of their start
  bool m_hasRefusedOthers = false;          // another hero has been refused since the present interaction began
  // By hero id: when the hero has cancelled an interaction that others were waiting for.
  std::map<std::string, vald::RateMonitor, std::less<>> m_cancellations;
};

// Base of the kinds whose state isn't saved.
class UnsavedInteractable : public Interactable {
 public:
  bool changed() const override { return false; }
  bool needSave() const override { return false; }
};

// Base of the kinds that can also be hit. Their health is full after every load.
template <class Kind>
class InteractableTarget : public Kind, public ITarget {
 public:
  bool alive() const override { return m_health > 0; }
  float health() const override { return m_health; }
  float maxHealth() const override { return m_maxHealth; }
  float radius() const override { return m_radius; }
  bool stationary() const override { return false; }

 protected:
  void InitTarget(const auto& definition) {
    m_health = m_maxHealth = definition.health();
    m_radius = definition.radius();
  }

  float m_health = 0;

 private:
  float m_maxHealth = 0, m_radius = 0;
};

}  // namespace rpg::location
