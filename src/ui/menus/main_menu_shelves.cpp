#include "ui/menus/main_menu.h"

#include <ctime>

#include "data/global_params.h"
#include "engine/object_helper.h"
#include "engine/showing.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/text.h"
#include "services/social/social.h"
#include "shell/app.h"
#include "shell/server_config.h"
#include "shell/settings.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/ui.h"
#include "ui/menus/info/news_window.h"
#include "ui/menus/scenes/final.h"

namespace rpg::ui {

namespace {

constexpr std::string_view SURVIVAL_OPEN_EFFECT_VERSION = "0.9.88";
constexpr int kMinGraveyardHeroLevel = 4, kMinHalloweenHeroLevel = 5;

int GetServerNewsNumber() {
  const auto& news = App::serverConfigData().news;
  return news ? news->newsNumber : 0;
}

bool GetForceDisplayNews() {
  const auto& news = App::serverConfigData().news;
  return news && news->autoOpen;
}

int ThisYear() {
  std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  return 1900 + local.tm_year;
}

void ShowTile(MainMenu::Event& tile, bool on, bool isNew, std::string_view leaderboard) {
  tile.isOn = on;
  tile._On->SetActive(on);
  tile._Off->SetActive(!on);
  Show(tile._OpenEffect, isNew);
  const auto* board = on && App::social() ? App::social()->GetLeaderboard(leaderboard) : nullptr;
  tile.SetScore(board ? board->value : -1);
  if (!GameHelpers::HasLeaderboards())
    // Removes only the button: the score stays visible.
    rt::World::current().DestroyImmediate(tile._ButtonScores.get());
}

}  // namespace

void MainMenu::Event::SetScore(std::int64_t score) {
  Show(_ButtonScores, score >= 0);
  if (!_Score) return;
  _Score->object().SetActive(score >= 0);
  _Score->SetText(std::to_string(score));
}

void MainMenu::InitEvents() {
  int level = 0;
  for (const auto& [index, save] : m_gameSaves.saves())
    if (save.info) level = std::max(level, save.info->heroLevel);

  const bool opens = level >= kMinGraveyardHeroLevel && !std::exchange(m_menuData.survivalOpen, true);
  ShowTile(_GraveyardEvent, m_menuData.survivalOpen,
           opens && App::gameVersion() != GameVersion(SURVIVAL_OPEN_EFFECT_VERSION), "Graveyard");
  m_events.push_back(&_GraveyardEvent);

  if (!App::serverConfigData().halloween) return vald::engine::ObjectHelper::DestroyImmediate(_HalloweenEvent._Object);
  const bool on = level >= kMinHalloweenHeroLevel;
  ShowTile(_HalloweenEvent, on, on && std::exchange(m_menuData.halloweenOpenYear, ThisYear()) != ThisYear(),
           "Halloween");
  if (on) m_events.push_back(&_HalloweenEvent);
}

void MainMenu::InitTrophies() {
  const auto story = App::GetStoryCompleteData(false);
  Social* social = App::social();
  const std::tuple<Trophy&, bool, bool&> shelf[] = {
      {_TrophyStory, story.has_value(), m_menuData.storyComplete},
      {_TrophySurvival, social && social->IsAchievementComplete("survivalGraveyard"), m_menuData.survivalComplete},
      {_TrophyHalloween, App::gameData().IsGameEventPassed("halloween"), m_menuData.halloweenComplete},
      {_TrophyGloamfen, App::GetStoryCompleteData(true).has_value(), m_menuData.gloamfenComplete},
  };
  bool any = false;
  for (auto [trophy, earned, seen] : shelf) {
    trophy._Object->SetActive(earned);
    trophy._Effect->SetActive(earned && !std::exchange(seen, true));
    any |= earned;
  }
  _TrophiesObject->SetActive(any);
  if (social && story && story->princessSaved) social->CompleteAchievement("questSavePrincessFinal");
}

void MainMenu::ReplayEnding(bool gloamfen) {
  SaveSettings();
  Final::overrideStoryData() = App::GetStoryCompleteData(gloamfen);
  if (Final::overrideStoryData())
    App::LoadNonGameScene(std::string(gloamfen ? GlobalParams::finalGFSceneName : GlobalParams::finalSceneName));
}

void MainMenu::InitNews() {
  _News->onOpen.Add(this, [this](Window&) {
    m_menuData.lastNewsNumber = GetServerNewsNumber();
    StoreSeenNews();
    _HasNewsSign->SetActive(false);
  });
  // Selects a slot when the news close: the sign that opened them is hidden now.
  _News->onClose.Add(this, [this](Window&) {
    // Null when the lobby lists no rooms.
    rt::Control* first = GetGameSlotSelectable(0, *PanelOf(m_gameMode)->_GameSlots);
    UI::Select(first ? &first->object() : &_ButtonCoop->object());
  });
  const bool unseen = m_menuData.lastNewsNumber < GetServerNewsNumber();
  _HasNewsSign->SetActive(unseen);
  if (unseen && GetForceDisplayNews()) _News->OpenWindow();
}

}  // namespace rpg::ui
