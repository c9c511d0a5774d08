#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::ev {
struct M2A_Interacted;
struct M2A_InteractionFailed;
struct M2A_InteractionStopped;
struct M2A_OnInteraction;
}  // namespace rpg::ev

namespace rpg {
class HeroCameraDistanceParams;
}

namespace rpg::gameobject {

// Finds the things in a hero's reach, shows the prompt of the one that a press would use, and uses it. Things have
// triggers of their own; other heroes, who can be kicked, are found by a trigger of this hero.
class HeroInteractions : public HeroPart {
 public:
  using HeroPart::HeroPart;

  void Init();

  // --- reach
  std::vector<GameItemObject*> ThingsWithin(float metres) const;
  bool IsInReach(const GameItemObject& gio) const;
  bool hasJustPutDown(const GameItemObject& gio) const { return m_justPutDown == &gio; }
  GameItemObject* current() const { return m_currentInteractionObject.get(); }
  void UpdateSelection();
  void ForgetSelection(GameItemObject* used);  // call it so that the next selection shows its prompt anew
  void OnBodyEnter(rt::Collider& trigger);
  void OnBodyExit(rt::Collider& trigger);
  void LeaveCameraZones();  // call it when the hero dies or leaves

  // --- using
  void Use(GameItemObject& gio);         // as soon as the hero is free; walks there first if the thing is out of reach
  void UseInReach(GameItemObject& gio);  // begins the work, takes the thing into the hands, or kicks a hero
  bool IsUsing(const GameItemObject& gio) const;
  void OnTouchMoment();  // called when the clip's hand touches the thing

  // --- the master's answers
  bool isOnHealingPoint() const { return m_onHealingPoint; }
  void OnInteraction(const ev::M2A_OnInteraction& e);
  void OnInteracted(const ev::M2A_Interacted& e);
  void OnInteractionStopped(const ev::M2A_InteractionStopped& e);
  void OnInteractionFailed(const ev::M2A_InteractionFailed& e);

 private:
  bool IsBehindWall(const GameItemObject& gio) const;
  std::vector<HeroInteractionObject*> ObjectsWithin(float metres) const;  // also behind walls, or in use

  struct ActionParams {
    rt::Ref<GameItemObject> obj;
    std::string loid;       // kept, since the object may be gone by the end
    bool doAction = false;  // the clip has reached the moment of the touch
    bool onAction = false;  // the request has been sent, or was refused
  };

  void OnAreaCrossed(rt::Collider& trigger, bool entering);
  void OnLightCrossed(const rt::Collider& area, bool entering) const;
  void ApplyWidestCameraZone() const;
  void ShowDecoration(const rt::Ref<AutoEffect>& effect);

  void Action_Enter(ActionParams& p);
  void Action_Update(float dt, ActionParams& p);
  void Action_Leave(ActionParams& p);
  void SendRequest(ActionParams& p);

  std::vector<rt::Ref<Hero>> m_heroesInReach;
  rt::Ref<GameItemObject> m_currentInteractionObject;
  rt::Ref<GameItemObject> m_justPutDown;  // the last thing that was carried, until the hero leaves it
  rt::Ref<GameItemObject> m_used;         // the thing in use, whose prompt is still up
  std::vector<rt::Ref<HeroCameraDistanceParams>> m_cameraZones;  // camera distances of the zones that the hero is in
  bool m_onHealingPoint = false;
  std::unordered_map<rt::Ref<AutoEffect>, rt::Ref<AutoEffect>> m_decorationEffects;  // template -> running effect
};

}  // namespace rpg::gameobject
