#pragma once

#include "stage/world_sign.h"
#include "world/interaction/hero_interaction_object.h"

namespace rpg::ev {
struct M2A_DialogAvailable;
struct M2A_DialogEnd;
struct M2A_DialogNeedTalk;
}  // namespace rpg::ev

namespace rpg::gameobject {

// Somebody to talk to. What there is to say is the quests' business.
class HIO_NPC : public HeroInteractionObject {
  RT_CLASS(HIO_NPC, HeroInteractionObject)
 public:
  std::string _NPCIcon;  // below "UI/Icons/"
  bool _Turn = true;     // to who speaks, and back afterwards

  bool needInteraction() const { return m_needInteraction; }  // has news
  void Face(rt::Vec3 dir);
  void SelectForInteraction(bool select) override;
  void UpdateQuestUI();
  static bool talkJustEnded();  // with anybody: the press that ended it is often two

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

  std::string m_senderID;  // the dialogue node that has offered itself
  bool m_needInteraction = false;
  WorldSign m_questUI;

  rt::Vec3 m_forwardDirection, m_faceTo;
  bool m_onFaceTo = false;
};

}  // namespace rpg::gameobject
