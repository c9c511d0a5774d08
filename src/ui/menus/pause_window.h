#pragma once

#include <vector>

#include "data/kinds.h"
#include "ui/hud/hud_window.h"

namespace rt {
class Button;
class Text;
}  // namespace rt

namespace rpg::ui {

class AchievementsWindow;
class ListControl;
class OptionsWindow;
class RateUsWindow;
class YesNoWindow;

// UI/PauseWindow, over a level or the world map. Its screen says what the buttons that lead away do: "exit", "camp",
// "tavern", "swamp" and "village". It passes frames and the cancel key on to the windows that it opens.
class PauseWindow : public HudWindow {
  RT_CLASS(PauseWindow, HudWindow)
 public:
  rt::Ref<rt::Button> _GoCamp, _GoTavern, _GoSwamp, _GoVillage;
  rt::Ref<rt::Text> _TravelNote;  // why they can't be pressed
  rt::Ref<ListControl> _Difficulty;
  rt::Ref<rt::Button> _Achievements, _InviteToGame;
  rt::Ref<rt::SceneObject> _SocialPanel;
  rt::Ref<rt::Button> _ButtonReview, _ButtonReviewiOS, _ButtonReport, _ButtonNews;
  rt::Ref<rt::Transform> _GamepadMapParent;
  rt::Ref<RateUsWindow> _RateUsWindow;
  rt::Ref<YesNoWindow> _LeaveWindow;

  void Ask(std::string question, std::function<void()> yes);
  static std::string CostOfLeaving(std::string own);  // also for who plays in this player's game; none when it is none
  void UpdateWindow();
  bool OnCancel() override;
  void ManualUpdate(float dt) override;

  void UI_OpenOptions();
  void UI_OpenAchievements();
  void UI_OpenNews();
  void UI_RateUs();
  void UI_Report();
  void UI_InviteToGame() {}  // none of our platforms has invitations

  // For a layout of one column. Ours has two, and leaves the links to the toolkit.
  void RebuildNavigation(bool selectFirst);
  void UI_RebuildNavigation() { RebuildNavigation(false); }

 private:
  void OnCreateWindow() override;
  void OnOpenWindow() override;
  void OnCloseWindow() override;
  void OnScreenshot(bool on);
  void Adopt(Window& child);
  Window* openChild() const;

  rt::Ref<OptionsWindow> m_optionsWindow;
  rt::Ref<AchievementsWindow> m_achievementsWindow;
  rt::Ref<rt::SceneObject> m_halfWritten;            // report
  std::vector<game::GameDifficulty> m_difficulties;  // that are listed
};

}  // namespace rpg::ui
