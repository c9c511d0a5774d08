#pragma once

#include "runtime/scene/component.h"

namespace rpg::ev {
struct M2A_DialogEnd;
struct M2A_DialogStart;
}  // namespace rpg::ev

namespace rt {
class Text;
}

namespace rpg {
struct CoopPlayer;
}

namespace rpg::ui {

// UI/Hud/PartyLine: shows whom everybody is waiting for in an online game, and notifies when players join or leave.
class PartyLine : public rt::Component {
  RT_CLASS(PartyLine, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Banner;
  rt::Ref<rt::Text> _Text;

  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct PartyMember {
    int playerID;
    std::string name;
    bool ready, atExit;
    bool Is(const CoopPlayer& player) const;
  };

  void OnDialogStart(const ev::M2A_DialogStart& e);
  void OnDialogEnd(const ev::M2A_DialogEnd&);
  std::string WaitingText() const;  // empty: nobody is waiting
  void NotifyJoinedOrLeft();

  std::string m_talkerID;
  std::vector<PartyMember> m_party;           // includes this player
  std::vector<PartyMember> m_announcedParty;  // the party as this player knows it from the notices
  double m_announcedAt = -INFINITY;
  bool m_needsUpdate = true;  // a dialogue has started or ended, so the text must be updated
};

}  // namespace rpg::ui
