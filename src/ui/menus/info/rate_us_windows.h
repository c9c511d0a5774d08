#pragma once

#include <string>

#include "ui/framework/window.h"

namespace rt {
class Button;
class Text;
}  // namespace rt

namespace rpg::ui {

// UI/Changelog: what is new in this version.
class ChangelogWindow : public Window {
  RT_CLASS(ChangelogWindow, Window)
 public:
  rt::Ref<rt::Text> _TextChangelog;
  rt::Ref<rt::Button> _ButtonReview, _ButtonReviewiOS;

  void UI_RebuildNavigation();
  void UI_RateUs();

 private:
  void OnCreateWindow() override;
  void AfterOpenWindow() override { UI_RebuildNavigation(); }
};

// UI/RateUs
class RateUsWindow : public Window {
  RT_CLASS(RateUsWindow, Window)
 public:
  std::string place;  // from where the window was opened, for the statistics

  void UI_SetPlace(std::string newPlace) { place = std::move(newPlace); }
  void UI_RateUs();
};

}  // namespace rpg::ui
