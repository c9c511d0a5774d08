#pragma once

#include "stage/world_sign.h"
#include "world/interaction/hero_interaction_object.h"

namespace rpg::ev {
struct M2A_DialogAvailable;
struct M2A_DialogEnd;
struct M2A_DialogNeedTalk;
}  // namespace rpg::ev

namespace rpg::gameobject {

// A character to talk to. The quests decide which dialogues there are.
class HIO_NPC : public HeroInteractionObject {
  RT_CLASS(HIO_NPC, HeroInteractionObject)
 public:
  std::string _NPCIcon;  // below "UI/Icons/"
  bool _Turn = true;     // turns to the hero who talks to it, and back afterwards

  bool needInteraction() const { return m_needInteraction; }  // a dialogue asks for attention: shows the quest sign
  void Face(rt::Vec3 dir);
  void SelectForInteraction(bool select) override;
  bool hasInkCloud() const override { return true; }
  void UpdateQuestUI();
  // True for half a second after the hero has talked to any NPC: players often press twice to end a dialogue, and the
  // second press must not start another one.
  static bool HasJustTalked(std::string_view heroID);

  void OnUpdate() override;

 protected:
  void Init() override;
  void OnActivated() override;
  void OnDeactivated() override;
  void OnDestruction() override;
  void OnGameEvent(const game::IEvent& e) override;
  void OnInteraction(std::string_view actorID) override;

 private:
  void OnDialogEnd(const ev::M2A_DialogEnd&);
  void OnDialogAvailable(const ev::M2A_DialogAvailable& e);
  void OnNeedTalk(const ev::M2A_DialogNeedTalk& e);

  std::string m_senderID;  // the dialogue node that is available now
  std::string m_talkerID;  // the hero who talks, or last talked, to this NPC
  bool m_needInteraction = false;
  WorldSign m_questUI;

  rt::Vec3 m_forwardDirection, m_faceTo;
  bool m_onFaceTo = false;
};

}  // namespace rpg::gameobject
