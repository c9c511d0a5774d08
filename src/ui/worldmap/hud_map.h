#pragma once

#include "runtime/scene/scene_object.h"

namespace rt {
class Button;
class Canvas;
class Group;
class Image;
class Slider;
class Sprite;
class Text;
class Texture;
}  // namespace rt

namespace rpg {
struct CoopPlayer;
namespace gameitem {
class Hero;
}
}  // namespace rpg

namespace rpg::ui {

class ControlInfoPanel;
class DisconnectedWindow;
class PauseWindow;
class Window;

// The overlay of the world map: the pause window, a notice when the connection is lost, and online a panel for each
// player.
class HUDMap : public rt::Component {
  RT_CLASS(HUDMap, rt::Component)
 public:
  struct Player {
    RT_STRUCT(Player)
    rt::Ref<rt::SceneObject> _Object;
    rt::Ref<rt::Image> _Icon, _CoopIndicator;
    rt::Ref<rt::Text> _Name, _Health, _HeroLevel;
    rt::Ref<rt::Slider> _HealthBar;
  };

  rt::Ref<rt::Canvas> _Canvas;
  // The overlay's own controls; without an open window they can't be selected, only the map's markers can.
  rt::Ref<rt::Group> _CanvasGroup;
  rt::Ref<rt::Button> _ButtonPause;
  rt::Ref<PauseWindow> _PauseWindow;
  rt::Ref<DisconnectedWindow> _DisconnectedWindow;
  rt::Ref<rt::SceneObject> _Help;  // how to travel, or who leads the party
  rt::Ref<rt::SceneObject> _CoopObject;
  std::vector<Player> _CoopPlayers;
  std::vector<rt::Ref<rt::Texture>> _CoopIndicators;  // by co-op id

  bool paused() const;  // true while a window is open
  // Asked when the player closes the game's window. False when that would end the game for a host's guests: then asks
  // the host for confirmation.
  bool MayClose();

  void UI_RateUs();
  void UI_Exit();

  void OnStart() override;
  void OnUpdate() override;
  void OnApplicationPause(bool paused) override;

 private:
  void UpdateMapControlInfoPanel();
  bool PauseButtonTouched() const;
  void ProcessInput();
  void UpdateCoop();
  void SetupPlayer(const Player& panel, const gameitem::Hero& hero, const CoopPlayer* player) const;

  rt::Ref<ControlInfoPanel> m_controlInfoPanel;
};

}  // namespace rpg::ui
