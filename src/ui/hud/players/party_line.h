#pragma once

#include "game/events/tq_event_type.h"
#include "runtime/scene/component.h"

namespace rt {
class Text;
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
  void OnDialogStart(const game::ev::M2A_DialogStart& e);
  void OnDialogEnd(const game::ev::M2A_DialogEnd&) { m_talkerID.clear(); }
  std::string News() const;  // none: nobody waits

  void NoticeChanges();

  std::string m_talkerID;
  std::vector<std::pair<int, std::string>> m_players;  // their actor ids and names
};

}  // namespace rpg::ui
