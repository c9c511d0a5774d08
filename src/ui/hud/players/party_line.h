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

// UI/Hud/PartyLine: for whom everybody waits in an online game. It also notices who comes and who goes.
class PartyLine : public rt::Component {
  RT_CLASS(PartyLine, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Banner;
  rt::Ref<rt::Text> _Text;

  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct Friend {
    int playerID;
    std::string name;
    bool ready, atExit;
    bool Is(const CoopPlayer& player) const;
  };

  void OnDialogStart(const ev::M2A_DialogStart& e);
  void OnDialogEnd(const ev::M2A_DialogEnd&);
  std::string News() const;  // none: nobody waits
  void TellWhoCameAndLeft(const std::vector<Friend>& before) const;

  std::string m_talkerID;
  std::vector<Friend> m_party;  // this player, too
  bool m_stale = true;          // somebody has begun or ended a talk
};

}  // namespace rpg::ui
