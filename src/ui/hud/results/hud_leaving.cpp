#include <algorithm>

#include "characters/hero/hero.h"
#include "data/localization.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/story.h"
#include "game/game.h"
#include "game/hero/new_heroes.h"
#include "input/game_input.h"
#include "levels/arenas/level_citadel.h"
#include "levels/arenas/level_survival.h"
#include "net/coop.h"
#include "runtime/core/clock.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"
#include "services/analytics/stat.h"
#include "services/social/social.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "shell/game_starts.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/saves.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/text_format.h"
#include "ui/hud/hud.h"
#include "ui/hud/pause_window.h"
#include "ui/hud/results/death_windows.h"
#include "ui/hud/results/level_complete_window.h"

namespace rpg::ui {

using game::Game;

namespace {

struct ExitRequest {
  std::string heroID;
  game::TQEvents::ExitLocationParam exit;
};

// During the siege nothing is saved, so after a death the whole game restarts from its last save.
bool HeroDied_GFCitadelRestart(std::string_view newLocationID) {
  if (!GameHelpers::isGFCitadelDisableSavesOn()) return false;
  std::string location(newLocationID);
  if (App::isCoop()) {
    App::coop()->SendRestart();
    App::StartCoop(App::currentSaveIndex(), {}, {}, location);
  } else if (App::isCouch()) {
    std::vector<App::CouchPlayer> players;
    for (auto& hero : App::game()->heroes())
      players.push_back({App::GetHeroSaveIndex(hero->instanceID()), GameInput::GetPlayerInput(int(players.size())),
                         hero->customisation});
    App::StartCouch(App::currentSaveIndex(), players, {}, location);
  } else {
    App::StartSingle(App::currentSaveIndex(), {}, {}, location);
  }
  return true;
}

// In an arena, heroes start with nothing: replaces them by new ones with the same looks.
void RenewHeroes(Game& game) {
  std::vector<std::pair<std::shared_ptr<gameitem::Hero>, bool>> players;
  for (auto& hero : game.heroes()) players.emplace_back(hero, game.IsLocalHero(hero->instanceID()));
  for (auto& [old, local] : players) game.RemoveHero(old);
  for (auto& [old, local] : players) {
    auto hero = GameHelpers::CreateHero(true, true);
    hero->ReplaseInstanceID(old->instanceID());
    hero->SetCustomisation(old->customisation);
    game.AddHero(hero, local);
  }
}

// The warning about what leaving for the menu would lose; empty: nothing.
std::string LossWarning(const HUD& hud) {
  constexpr double kNegligibleSeconds = 5;  // seconds since the last save that don't count as a loss
  if (GameHelpers::isGFCitadelDisableSavesOn()) return Localization::GetUIText("leave_siege");
  const double seconds = App::secondsSinceSave();
  if (seconds < kNegligibleSeconds) return {};
  const Game& game = *App::game();
  if (game.currentLocationSurvival() || game.currentLocationCitadel()) return Localization::GetUIText("leave_arena");
  if (App::isCoop() || hud.canSaveHere()) return {};
  const int minutes = int(std::ceil(seconds / 60));
  return minutes == 1 ? Localization::GetUIText("leave_minute")
                      : FormatText(Localization::GetUIText("leave_minutes"), minutes);
}

// Asks in the pause window, if that is open. Without a question or that window, leaves at once.
void AskBeforeLeaving(const HUD& hud, std::string question, std::function<void()> leave) {
  auto* pause = dynamic_cast<PauseWindow*>(hud._PauseWindow.get());
  if (question.empty() || !pause || !pause->open()) leave();
  else pause->Ask(std::move(question), std::move(leave));
}

}  // namespace

// --- after a death

void HUD::OnDeathShown(const ev::S2S_DeathShown& e) {
  Game& game = *App::game();
  if (App::isCoop() || !game.IsLocalHero(e.receiver()) || (App::isCouch() && !game.IsAllHeroesDeadAndDeathShown()))
    return;
  m_openWindows.CloseAll();
  PauseGame(true);
  if (!game.currentLocationSurvival() && !game.currentLocationCitadel()) return OpenWindow(_DeathWindow, e.receiver());

  int score = GameHelpers::CalculateSurvivalScore();
  if (m_survivalLevel && App::social()) App::social()->SendSurvivalScores(m_survivalLevel->_LeaderboardID, score);
  if (_SurvivalDeathWindow && m_citadelLevel) _SurvivalDeathWindow->SetNights(m_citadelLevel->dayNumber());
  else if (_SurvivalDeathWindow)
    _SurvivalDeathWindow->SetScore(score, m_survivalLevel ? m_survivalLevel->_LeaderboardID : "");
  OpenWindow(_SurvivalDeathWindow, e.receiver());
  if (m_survivalLevel) STAT::OnSurvivalEnd(game.currentLocationID(), m_survivalLevel->currentWave());
}

void HUD::HeroDied_RestartLevel() {
  if (HeroDied_GFCitadelRestart({})) return;
  Game& game = *App::game();
  App::LoadLevel(game.currentLocationID(), game.currentEnterID());
  if (game.currentLocationSurvival() || game.currentLocationCitadel()) RenewHeroes(game);
}

void HUD::HeroDied_LoadCamp() {
  if (!HeroDied_GFCitadelRestart(Game::campLocationID)) App::LoadCamp(true);
}

void HUD::HeroDied_LoadTavern() {
  if (!HeroDied_GFCitadelRestart(Game::tavernLocationID)) App::LoadTavern(true);
}

void HUD::HeroDied_LoadSwamp() {
  if (!HeroDied_GFCitadelRestart(Game::swampLocationID)) App::LoadSwamp(true);
}

void HUD::HeroDied_LoadVillage() {
  if (!HeroDied_GFCitadelRestart(Game::villageLocationID)) App::LoadVillage(true);
}

// --- through an exit

// Sends a request instead of opening the window: the HUD opens it in its own update.
void HUD::OnExitLocation(const ev::S2S_ExitLocation& e) {
  // Seconds between two requests, in real time: game time stands still while the window is open.
  constexpr double kMinExitInterval = 1.5;
  double now = vald::GameTime::realTime();
  const bool isRepeated = m_lastLocationExitTime > 0 && now - m_lastLocationExitTime <= kMinExitInterval;
  m_lastExits[e.receiver()] = e.data();
  if (!App::game()->IsLocalHero(e.receiver()) || onUI != OnUIType::None || isRepeated) return;
  m_lastLocationExitTime = now;
  ClientEvents::SendEvent("exitLocation", rt::Value::Box(ExitRequest{e.receiver(), e.data()}));
}

void HUD::PopExitRequests() {
  ClientEvents::PopEvents(EVENT_HANDLER_NAME, "exitLocation", [this](const rt::Value& data) {
    const ExitRequest* request = data.Unbox<ExitRequest>();
    if (!request || !_ExitWindow) return;
    m_exit = request->exit;
    _ExitWindow->Init(App::game()->GetCurrentLocationLoot(request->heroID), m_exit.locationID, _CoopIndicators);
    OpenWindow(_ExitWindow, request->heroID);
    if (auto* hero = gameobject::GameItemObject::GetByLOID<gameobject::Hero>(request->heroID)) hero->Stop();
  });
}

void HUD::ExitLevel_LevelComplete() {
  m_isAway = false;  // now the player agrees himself
  if (App::isCoop()) App::coop()->AgreeToExit(true);
  else DoExitLevelComplete();
}

// Returns null if no friend waits at an exit.
static const CoopPlayer* FindFriendWaitingAtExit(const Coop& coop) {
  for (const Coop::IPlayer* player : coop.players())
    if (player != &coop.player() && player->agreedToExit && player->onUI == OnUIType::OnExit) return player;
  return nullptr;
}

// Agrees to leave in the place of a player who has touched no device for a minute, while a friend waits at an exit.
// Otherwise somebody who has left his computer would keep the others there. Takes that back as soon as he touches one.
// Restarts a lost siege, too, if the player is the host: his guests can't.
void HUD::AgreeIfAway() {
  Coop* coop = App::coop();
  if (!coop || (coop->player().agreedToExit && !m_isAway)) return;
  const double now = rt::Clock::current().unscaledTime;
  const bool isSiegeLost = coop->hasGuests() && _DeathWindowGFCitadel && _DeathWindowGFCitadel->open();
  if (!isSiegeLost && !FindFriendWaitingAtExit(*coop)) m_awaitedSince = now;
  m_isAway = GameInput::singlePlayerInput()->isAway() && now > m_awaitedSince + IInputActions::kMaxIdleSeconds;
  if (m_isAway && isSiegeLost) return HeroDied_RestartLevel();
  coop->AgreeToExit(m_isAway);
}

void HUD::LeaveWhenAllAgree() {
  constexpr double kMaxLoadingSeconds = 60;  // seconds; whoever needs longer follows the party
  Coop* coop = App::coop();
  if (!coop || !App::isMaster() || !coop->player().agreedToExit) return;
  auto isMissing = [&](const Coop::IPlayer* player) {
    return !player->agreedToExit && coop->SecondsWaitedFor(*player) < kMaxLoadingSeconds;
  };
  if (std::ranges::any_of(coop->players(), isMissing)) return;
  if (m_isAway) {
    const auto exit = m_lastExits.find(FindFriendWaitingAtExit(*coop)->hero->instanceID());
    if (exit == m_lastExits.end()) return;  // a dishonest guest says that he waits at an exit, but has entered none
    m_exit = exit->second;
  }
  DoExitLevelComplete();
}

void HUD::DoExitLevelComplete() {
  if (m_exit.locationComplete) game::TQEvents::SendM2A_LocationCompleted(App::game()->currentLocationID());
  if (m_exit.locationID.empty() || m_exit.locationID == Game::mapLocationID) return App::LoadMap();
  if (Game::IsLevel(m_exit.locationID)) return App::LoadLevel(m_exit.locationID, m_exit.enterID);
  SaveGame();
  App::LoadNonGameScene(m_exit.locationID);
}

void HUD::ExitLevel_Dungeon() {
  if (m_exit.locationID.empty()) App::LoadMap();
  else App::LoadLevel(m_exit.locationID, m_exit.enterID);
}

// --- from a menu

// Leaving a road level asks first, since the player can't return there.
void HUD::LeaveForHub(void (*load)(bool)) {
  auto leave = [load] { load(true); };
  if (Game::IsRoadLevel(App::game()->currentLocationID()))
    AskBeforeLeaving(*this, Localization::GetUIText("leave_road"), leave);
  else leave();
}

void HUD::ExitLevel_LoadCamp() {
  LeaveForHub(&App::LoadCamp);
}

void HUD::ExitLevel_LoadTavern() {
  LeaveForHub(&App::LoadTavern);
}

void HUD::ExitLevel_LoadSwamp() {
  LeaveForHub(&App::LoadSwamp);
}

void HUD::ExitLevel_LoadVillage() {
  LeaveForHub(&App::LoadVillage);
}

// The game was saved when the connection was lost.
void HUD::UI_DisconnectedOk() {
  App::LoadMainMenu();
}

// Saves before the player leaves. The master can also leave during another player's dialogue: leaving ends the game for
// everybody, and so the dialogue.
void HUD::SaveBeforeLeaving() {
  if (App::isCoop() && !canSaveHere()) App::Autosave();
  else SaveGame();
}

void HUD::UI_CoopDialogExit() {
  SaveBeforeLeaving();
  App::LoadMainMenu();
}

void HUD::Exit() {
  AskBeforeLeaving(*this, PauseWindow::LeaveWarningText(LossWarning(*this)), [this] {
    SaveBeforeLeaving();
    App::LoadMainMenu();
  });
}

// Only an answer closes the game: a second click on the close button asks again.
bool HUD::MayClose() {
  auto* pause = dynamic_cast<PauseWindow*>(_PauseWindow.get());
  std::string loss = LossWarning(*this);
  // Saves first: afterwards nobody could be asked. During a dialogue online it only tests whether the file can be
  // written, since saving would end the dialogue, and the player may decide to stay.
  if (loss.empty() && !(canSaveHere() ? SaveGame() : App::SaveToFile(true)))
    loss = Localization::GetUIText("leave_unsaved");
  loss = PauseWindow::LeaveWarningText(loss);
  if (loss.empty() || !pause) return true;
  if (!pause->open()) OpenForFirstHero(_PauseWindow);
  pause->Ask(loss, [] { rt::World::current().Quit(); });
  return false;
}

}  // namespace rpg::ui
