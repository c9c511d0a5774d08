#pragma once

#include "net/listed_game.h"

namespace rt {
class Button;
class Text;
}  // namespace rt

namespace rpg::ui {

// UI/Lobby/Room: one entry of the lobby's list.
class NetGameSlot : public rt::Component {
  RT_CLASS(NetGameSlot, rt::Component)
 public:
  rt::Ref<rt::Text> _Name, _OwnerName, _Difficulty, _HeroLevels, _Players, _Ping, _GameVersion, _Region;
  rt::Ref<rt::SceneObject> _PasswordLocked;
  rt::Ref<rt::Button> _Button;
  rt::Color _UnavailableColor;

  void Init(std::shared_ptr<NetServer::IGame> game, std::function<void()> onClick);
  void Show(std::shared_ptr<NetServer::IGame> game);  // replaces the room that the entry showed
  void UpdateSlot();
  void UI_OnButton();
  const NetServer::IGame& game() const { return *m_game; }

 private:
  void ShowNames(const NetServer::IGame& game);

  std::shared_ptr<NetServer::IGame> m_game;
  std::function<void()> m_onSlotClick;
  rt::Color m_defaultColor;
};

}  // namespace rpg::ui
