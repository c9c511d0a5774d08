#pragma once

#include <optional>

#include "ui/hud/hud.h"

namespace rt {
class Image;
class Slider;
class Text;
}  // namespace rt

namespace rpg::location {
class Interactable_Treasure;
}

namespace rpg::ui {

// The panel of one hero. It checks the hero in every frame, and updates only what has changed.
class HUD::Player : public rt::Component {
  RT_CLASS(Player, rt::Component)
 public:
  // Everything but the first three may be missing.
  Ref<rt::Image> _Icon;
  Ref<rt::Text> _Health;
  Ref<rt::Slider> _HealthBar;
  Ref<rt::Image> _XPBar, _CoopIndicator;
  Ref<rt::Text> _Name, _HeroLevel, _Score;
  Element _DefenceBuff, _AttackBuff, _HealthBuff, _SpeedBuff;
  Element _NewLevelObject, _BetterItemObject, _DigObject, _DeadObject, _ResurrectOnTorchObject, _ScoreObject;
  Ref<QuickPanel> _QuickPanel;
  Ref<rt::Transform> _ItemFlyPoint;

  std::shared_ptr<gameitem::Hero> hero;  // null: the panel is hidden
  bool local = false;
  int playerIndex = 0;                // online: the co-op id
  Ref<QuickPanel> gamepadQuickPanel;  // on a touch screen: replaces the touch controls while a gamepad is used

  void Setup(int index, std::shared_ptr<gameitem::Hero> shown, std::span<const Ref<rt::Sprite>> coopIndicators);
  void Clear();
  void UpdateIcon();
  bool Refresh();  // true when the health that it shows has changed

  void HideBadges();  // the signs for a new level and a better item
  void ShowDead(bool dead);
  void OnTrigger(Text triggerID, bool inside);  // shows or hides the sign "dig here"

 private:
  bool RefreshHealth();
  void RefreshBadges();
  void ShowLostGamepad();

  struct Shown {
    std::optional<int> health;
    int level = 0, score = 0;
    bool newLevel = false, betterItem = false, newSkillUpgrade = false, gamepadLost = false;
  } m_shown;
  Ref<location::Interactable_Treasure> m_currentTreasure;
};

}  // namespace rpg::ui
