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

// What is in a hero's reach, the prompt of the thing that a press would use, and using it. The things themselves have
// the triggers; fellow heroes, who can be kicked, are found by one of the hero's own.
class HeroInteractions : public HeroPart {
 public:
  using HeroPart::HeroPart;

  void Init();

  // --- reach
  std::vector<GameItemObject*> Within(float metres) const;
  bool InReach(const GameItemObject& gio) const;
  bool hasLaidAside(const GameItemObject& gio) const { return m_laidAside == &gio; }
  GameItemObject* current() const { return m_currentInteractionObject.get(); }
  void UpdateSelection();
  void ForgetSelection(GameItemObject* used);  // so that the next choice shows its prompt anew
  void OnBodyEnter(rt::Collider& trigger);
  void OnBodyExit(rt::Collider& trigger);
  void LeaveViews();  // it is dead, or goes

  // --- acting
  void OnAction(bool on, bool changed);
  void DoAction();
  void DoAction(GameItemObject& gio);
  void Action(GameItemObject* gio);
  bool IsActingOn(const GameItemObject& gio) const;
  void BeginToReach();
  bool reaching() const;  // it has only just begun, on the run: the stick gets a moment to be let go
  void OnActionMoment();  // of the clip

  // --- the master's answers
  bool onHealingPoint() const { return m_onHealingPoint; }
  void OnInteraction(const ev::M2A_OnInteraction& e);
  void OnInteracted(const ev::M2A_Interacted& e);
  void OnInteractionStopped(const ev::M2A_InteractionStopped& e);
  void OnInteractionFailed(const ev::M2A_InteractionFailed& e);

 private:
  bool IsBarred(const GameItemObject& gio) const;

  struct ActionParams {
    rt::Ref<GameItemObject> obj;
    std::string loid;       // it may be gone by the end
    bool doAction = false;  // the clip has come to the moment
    bool onAction = false;  // the request has gone out, or was refused
  };

  void Use(GameItemObject& gio);
  void OnAreaCrossed(rt::Collider& trigger, bool entering);
  void OnLightCrossed(const rt::Collider& area, bool entering) const;
  void ShowWidestView() const;
  void ShowDecoration(const rt::Ref<AutoEffect>& effect);

  void Action_Enter(ActionParams& p);
  void Action_Update(float dt, ActionParams& p);
  void Action_Leave(ActionParams& p);
  void Request(ActionParams& p);

  std::vector<rt::Ref<Hero>> m_fellows;
  rt::Ref<GameItemObject> m_currentInteractionObject;
  rt::Ref<GameItemObject> m_laidAside;                     // the last that it has carried
  rt::Ref<GameItemObject> m_used;                          // its prompt is still up
  std::vector<rt::Ref<HeroCameraDistanceParams>> m_views;  // of the zones that it is in
  bool m_onActionState = false;                            // of the button
  double m_firstTapTime = -1;
  bool m_heldAtPress = false;  // something, when the button was last pressed
  double m_reachingUntil = 0;  // when the stick has its way again
  bool m_onHealingPoint = false;
  std::unordered_map<rt::Ref<AutoEffect>, rt::Ref<AutoEffect>> m_decorationEffects;  // template -> the one that runs
};

}  // namespace rpg::gameobject
