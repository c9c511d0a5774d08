#pragma once

#include "stage/events.h"
#include "stage/game_item_object.h"
#include "stage/signs.h"

namespace rpg::ev {
struct M2A_AvailableForInteraction;
struct M2A_Interacted;
struct M2A_InteractionProgress;
struct M2A_InteractionStopped;
struct M2A_OnInteraction;
}  // namespace rpg::ev

namespace rpg::gameobject {

// The base of everything that a hero can use. It decides nothing: on every peer it shows what the master's behaviour
// announces. A hero finds it by entering a trigger on its root, on the layer GameItem.
class HeroInteractionObject : public GameItemObject, public rpg::ui::ActionSign::IOwner {
  RT_CLASS(HeroInteractionObject, GameItemObject)
 public:
  enum class UIType { None, Action, Talk, Heal };
  RT_NESTED_ENUM(UIType, None, Action, Talk, Heal)

  struct Interaction {
    std::string actorID;
    float progress = 0;  // 0 to 1
  };

  UIType _UIType = UIType::None;
  rt::Ref<rt::Transform> _UIPoint;  // null: no prompt
  Events _OnInteracionEvents;       // after each use
  Events _SetInteractedEvents;      // run when the location loads, if the object was used on an earlier visit

  UIType uiType() const { return _UIType; }
  bool instant() const { return m_instant; }

  // --- Selection
  bool availableForInteraction() const { return initialized() && m_availableForInteraction && !m_interactionLocked; }
  void LockInteraction(bool locked) { m_interactionLocked = locked; }
  bool selectable() const { return m_selectable; }
  void SetSelectable(bool selectable) { m_selectable = selectable; }
  bool selected() const { return m_selected; }
  virtual void SelectForInteraction(bool select);
  void ShowKeysOf(int localHero);  // from now on, the object's prompt shows the keys of this player

  // --- Heroes who are using it
  bool onInteraction() const final { return !m_interactionProgresses.empty(); }
  // 0 to 1: that of this peer's first hero if he is using it, else that of the hero who began first.
  float interactionProgress() const final;
  rt::Vec3 promptPoint() const final;
  const Interaction* GetInteraction(std::string_view actorID) const;
  void SetInteractionProgress(std::string_view actorID, float progress);
  void RemoveInteraction(std::string_view actorID);
  // Notes that a player at this device has used the object, and waits for the master's answer. Offers the master the
  // item that the use needs, such as a key.
  void NoteRequest(std::string_view heroID);
  // Whether a player at this device has asked for this use. Each request counts once: otherwise a dishonest master
  // could open one window after the other, until nobody could leave the game.
  bool TakeRequest(std::string_view actorID);

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;
  virtual void OnInteraction(std::string_view actorID);  // after a use; on every peer

  rt::SceneObject* CreateNewQuestSign();         // a click on it uses the object
  void LogMistake(std::string_view what) const;  // logs an error in the object's content
  // The object's behaviour, cast to the class that this kind needs. Null, with an error in the log, when it has another
  // class.
  template <class T>
  T* RequireBehavior() const {
    T* found = dynamic_cast<T*>(behavior());
    if (!found) LogMistake("its item is of another type");
    return found;
  }

 private:
  void CreatePrompt();
  void OnStarted(const ev::M2A_OnInteraction& e);
  void OnProgress(const ev::M2A_InteractionProgress& e);
  void OnAvailable(const ev::M2A_AvailableForInteraction& e);
  void OnInteracted(const ev::M2A_Interacted& e);
  void OnStopped(const ev::M2A_InteractionStopped& e);

  bool m_selected = false, m_selectable = true;
  bool m_availableForInteraction = false, m_interactionLocked = false;
  bool m_instant = false, m_hasRequest = false;
  std::vector<Interaction> m_interactionProgresses;  // in the order in which they began
};

}  // namespace rpg::gameobject
