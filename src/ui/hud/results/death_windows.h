#pragma once

#include "ui/hud/hud_window.h"

namespace rt {
class Button;
class Text;
}  // namespace rt

// The windows after a death, and after a wave.
namespace rpg::ui {

// Offers to restart the level, or to respawn in the furthest hub that the party has reached.
class DeathWindow : public HudWindow {
  RT_CLASS(DeathWindow, HudWindow)
 public:
  rt::Ref<rt::Button> _RestartButton, _GoCampButton, _GoTavernButton, _GoSwampButton, _GoVillageButton;
  rt::Ref<rt::Text> _Question, _RestartText, _GoCampText;

 private:
  void OnOpenWindow() override;
};

class SurvivalDeathWindow : public HudWindow {
  RT_CLASS(SurvivalDeathWindow, HudWindow)
 public:
  rt::Ref<rt::Text> _Caption, _ScoreText;
  rt::Ref<rt::Text> _BestScore;  // only for arenas that store one
  rt::Ref<rt::Button> _ButtonRatings;

  void SetScore(int score, std::string_view leaderboardID);
  void SetNights(int nights);  // a citadel's only score is the number of nights
  void UI_OpenScores();
};

class SurvivalWaveWindow : public Window {
  RT_CLASS(SurvivalWaveWindow, Window)
 public:
  rt::Ref<rt::Text> _TextWaveNumber;  // may be missing

  void SetWaveNumber(int number);
};

}  // namespace rpg::ui
