#pragma once

#include <memory>

#include "runtime/core/ordered_map.h"
#include "ui/hud/hud_window.h"

namespace rt {
class Button;
class Image;
class Sprite;
class Text;
}  // namespace rt

namespace rpg::gameitem {
class GameItem;
}

namespace rpg::ui {

class RateUsWindow;

// The window at an exit: the loot of this visit, where the exit leads, and online who is ready to leave.
class LevelCompleteWindow : public HudWindow {
  RT_CLASS(LevelCompleteWindow, HudWindow)
 public:
  using Loot = rt::OrderedMap<std::shared_ptr<gameitem::GameItem>, int>;

  struct Player {
    RT_STRUCT(Player)
    rt::Ref<rt::SceneObject> _PlayerObject, _ExitSign;
    rt::Ref<rt::Image> _Icon, _CoopIndicator;
    rt::Ref<rt::Text> _Name;
  };

  rt::Ref<rt::Text> _LocationName, _NextLocationText;
  rt::Ref<rt::Image> _LocationImage;
  rt::Ref<rt::Button> _ButtonExit, _ButtonClose;
  rt::Ref<rt::SceneObject> _LootPanel, _NoLoot;
  rt::Ref<rt::Transform> _Slots, _SecretsPanel;
  rt::Ref<rt::SceneObject> _Secrets, _AllScecretsFound;
  std::vector<Player> _Players;
  rt::Ref<RateUsWindow> _RateUsWindow;

  void Init(const Loot& loot, std::string_view nextLevel, std::vector<rt::Ref<rt::Sprite>> coopIndicators);
  void ManualUpdate(float dt) override;
  bool OnCancel() override;

 private:
  void OnOpenWindow() override;
  void AfterOpenWindow() override;
  void OnCloseWindow() override;
  void ShowLoot(const Loot& loot);
  void UpdatePlayers();

  std::vector<rt::Ref<rt::Sprite>> m_coopIndicators;
};

}  // namespace rpg::ui
