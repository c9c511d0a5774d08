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
class PauseWindow;
class Window;

// What lies over the world map: the pause, the news of a lost connection, and online a panel for each player.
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
  rt::Ref<rt::Group> _CanvasGroup;  // its own controls; the selection belongs to the map unless a window is open
  rt::Ref<rt::Button> _ButtonPause;
  rt::Ref<PauseWindow> _PauseWindow;
  rt::Ref<Window> _DisconnectedWindow;
  rt::Ref<rt::SceneObject> _Help;  // how to lead the way, or who does
  rt::Ref<rt::SceneObject> _CoopObject;
  std::vector<Player> _CoopPlayers;
  std::vector<rt::Ref<rt::Texture>> _CoopIndicators;  // by co-op id

  bool paused() const;  // a window is open
  bool MayClose();      // the game; false when a host's friends would go with him, and he is asked

  void UI_RateUs();
  void UI_Exit();

  void OnStart() override;
  void OnUpdate() override;
  void OnApplicationPause(bool paused) override;

 private:
  void UpdateMapControlInfoPanel();
  bool PauseButtonTouched() const;
  void ReadKeys();
  void UpdateCoop();
  void SetupPlayer(const Player& panel, const gameitem::Hero& hero, const CoopPlayer* player) const;

  rt::Ref<ControlInfoPanel> m_controlInfoPanel;
};

}  // namespace rpg::ui
