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

// UI/PauseWindow, over a level or the world map. The screen that holds it defines what the buttons "exit", "camp",
// "tavern", "swamp" and "village" do. The window passes updates and the cancel key on to the windows that it opens.
class PauseWindow : public HudWindow {
  RT_CLASS(PauseWindow, HudWindow)
 public:
  rt::Ref<rt::Button> _GoCamp, _GoTavern, _GoSwamp, _GoVillage;
  rt::Ref<rt::Text> _TravelNote;  // says why the party can't travel now
  rt::Ref<ListControl> _Difficulty;
  rt::Ref<rt::Button> _Achievements, _InviteToGame;
  rt::Ref<rt::SceneObject> _SocialPanel;
  rt::Ref<rt::Button> _ButtonReview, _ButtonReviewiOS, _ButtonReport, _ButtonNews;
  rt::Ref<rt::Transform> _GamepadMapParent;
  rt::Ref<RateUsWindow> _RateUsWindow;
  rt::Ref<YesNoWindow> _LeaveWindow;

  void Ask(std::string question, std::function<void()> yes);
  // The warning to show before leaving: `own` and, for a host with guests, that their game would end, too. Empty when
  // nothing would be lost.
  static std::string LeaveWarningText(std::string own);
  void UpdateWindow();
  bool OnCancel() override;
  void ManualUpdate(float dt) override;

  void UI_OpenOptions();
  void UI_OpenAchievements();
  void UI_OpenNews();
  void UI_RateUs();
  void UI_Report();
  void UI_InviteToGame() {}  // our platforms have no invitations

  // For a layout with one column. Ours has two, and its controls are linked automatically.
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
  rt::Ref<rt::SceneObject> m_unfinishedReport;       // an unfinished report, hidden while the question shows
  std::vector<game::GameDifficulty> m_difficulties;  // the listed ones
};

}  // namespace rpg::ui
