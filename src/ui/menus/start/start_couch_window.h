#pragma once

#include <array>
#include <deque>
#include <functional>
#include <memory>
#include <vector>

#include "runtime/render/texture.h"
#include "shell/game_starts.h"
#include "ui/framework/window.h"

namespace rt {
class Image;
class Text;
}  // namespace rt

namespace rpg {
class IController;
}

namespace rpg::ui {

// UI/Menus/StartCouch: each player presses submit on a device of their own, chooses a hero, and presses submit again to
// be ready. The countdown starts when at least two have joined and all of them are ready.
class StartCouchWindow : public Window {
  RT_CLASS(StartCouchWindow, Window)
 public:
  enum class State { None, Init, Default, SelectingHero, WaintForStart, Started };
  enum class PlayerState { Empty, Set, Ready };

  struct UIPlayer {
    RT_STRUCT(UIPlayer)
    rt::Ref<rt::SceneObject> _PlayerObject, _PressToSelectObject, _SelectedObject, _ReadyObject;
    rt::Ref<rt::Text> _TextHero, _TextJoin;
    rt::Ref<rt::Image> _HeroImage;
  };

  std::vector<UIPlayer> _Players;  // four
  rt::Ref<rt::SceneObject> _CountDownObject;
  rt::Ref<rt::Text> _CountDownText;

  // Set by the main menu
  std::function<void(const std::vector<int>& takenHeroes)> selectHero;
  std::function<void(const std::vector<App::CouchPlayer>&)> startGame;
  // The main menu calls these after selectHero, in either order. It calls onHeroSelected only when a hero was chosen.
  std::function<void(int heroIndex, App::Customisation)> onHeroSelected;
  std::function<void()> onHeroSelectionDone;

  void SetSurvivalMode(bool survival) { m_survivalMode = survival; }
  void SetPlayerCount(int playerCount);

  bool OnCancel() override { return m_state == State::WaintForStart || m_state == State::Started; }
  void ManualUpdate(float dt) override;

 private:
  struct Player {
    PlayerState state = PlayerState::Empty;
    App::CouchPlayer choice;
    std::unique_ptr<rt::Texture> picture;
    double lastPress = 0;  // real time of the last submit press: the second half of a double press is ignored
  };

  void OnOpenWindow() override;
  void OnCloseWindow() override { Clear(); }
  void Clear();
  void Reset(int slot);
  void Leave(int slot);
  void SetState(int slot, PlayerState state);
  void ShowHowToJoin() const;

  bool Join(int slot);
  IInputActions* ActionsFor(const std::shared_ptr<IController>& controller) const;
  void ReadPlayerInput(int slot);
  void SelectHero(int slot);
  void SetHero(int slot, int heroIndex, App::Customisation customisation);
  void CountDown(float dt);
  void CheckDisconnectedJoystics();

  std::array<Player, 4> m_players;
  std::deque<std::function<void()>> m_actions;  // one of them runs in each frame
  State m_state = State::None;
  float m_onStartTime = 0;
  bool m_survivalMode = false;
  int m_playerCount = 4;
};

}  // namespace rpg::ui
