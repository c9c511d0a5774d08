#include "ui/menus/main_menu.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/button.h"
#include "shell/saves/saves.h"
#include "ui/menus/slots/game_slot.h"
#include "ui/menus/slots/slot_windows.h"
#include "ui/menus/start/customisation_window.h"
#include "ui/menus/start/difficulty_window.h"
#include "ui/menus/start/start_couch_window.h"

namespace rpg::ui {

using game::GameDifficulty;

void MainMenu::PrepareStart() {
  ResetInput(false);
  SaveSettings();
}

void MainMenu::PlaySave_Single(int saveIndex) {
  PrepareStart();
  auto start = [this, saveIndex](GameDifficulty difficulty) {
    CustomiseIfNeeded(saveIndex, {}, [=](App::Customisation look) { App::StartSingle(saveIndex, difficulty, look); },
                      {});
  };
  saveIndex < 0 ? ShowDifficultyWindow(start) : start(GameDifficulty::None);
}

void MainMenu::PlaySave_Couch(int saveIndex) {
  PrepareStart();
  auto start = [this, saveIndex](GameDifficulty difficulty) {
    ShowCouchWindow([=](const auto& players) { App::StartCouch(saveIndex, players, difficulty); }, false);
  };
  saveIndex < 0 ? ShowDifficultyWindow(start) : start(GameDifficulty::None);
}

void MainMenu::UI_PlaySurvival(std::string levelID) {
  PrepareStart();
  if (m_gameMode == game::GameMode::Couch)
    ShowCouchWindow([=](const auto& players) { App::StartSurvival(levelID, players); }, true);
  else ShowCustomisationWindow([=](App::Customisation look) { App::StartSurvival(levelID, {}, look); }, {});
}

void MainMenu::ShowDifficultyWindow(std::function<void(GameDifficulty)> chosen) {
  _DifficultyWindow->selectDifficulty = [this, chosen](GameDifficulty difficulty) {
    _DifficultyWindow->CloseWindow();
    chosen(difficulty);
  };
  _DifficultyWindow->OpenWindow();
}

// --- Looks

bool MainMenu::IsBeforeCustomisation(const std::optional<GameVersion>& gameVersion) {
  constexpr std::string_view CUSTOMISATION_VERSION = "0.9.94";
  return !gameVersion || *gameVersion < GameVersion(CUSTOMISATION_VERSION);
}

void MainMenu::CustomiseIfNeeded(int saveIndex, std::function<void(bool)> needCustomisation,
                                 OnLookChosen completeAction, std::function<void()> onClose) {
  const GameSave* save = m_gameSaves.GetSave(saveIndex);
  const bool needed =
      !save || (save->info && (save->info->defaultHero || IsBeforeCustomisation(save->info->gameVersion)));
  if (needCustomisation) needCustomisation(needed);
  if (needed) ShowCustomisationWindow(std::move(completeAction), std::move(onClose));
  else completeAction(std::nullopt);
}

void MainMenu::ShowCustomisationWindow(OnLookChosen customisationComplete, std::function<void()> onClose) {
  _CustomisationWindow->onCloseWindow = std::move(onClose);
  if (m_menuData.look) _CustomisationWindow->SetLook(*m_menuData.look);
  _CustomisationWindow->Reset();
  _CustomisationWindow->customisationComplete = [this, customisationComplete](gameitem::Hero::Customisation look) {
    m_menuData.look = look;
    SaveSettings();
    _CustomisationWindow->CloseWindow();
    customisationComplete(look);
  };
  _CustomisationWindow->OpenWindow();
}

// --- The couch

void MainMenu::ShowCouchWindow(std::function<void(const std::vector<App::CouchPlayer>&)> startGame, bool survivalMode) {
  _StartCouchWindow->SetSurvivalMode(survivalMode);
  _StartCouchWindow->selectHero = [this, survivalMode](const auto& taken) { SelectCouchHero(taken, survivalMode); };
  _StartCouchWindow->startGame = std::move(startGame);
  ResetInput(true);
  _StartCouchWindow->OpenWindow();
}

// However the player leaves this choice, the last of its windows to close calls onHeroSelectionDone.
void MainMenu::SelectCouchHero(const std::vector<int>& excludeHeroes, bool survivalMode) {
  auto done = [this] { _StartCouchWindow->onHeroSelectionDone(); };
  auto take = [this, done](int saveIndex) {
    auto leave = [this](bool lookFollows) {
      if (lookFollows) _SelectHeroWindow->onCloseWindow = {};
      _SelectHeroWindow->CloseWindow();
    };
    CustomiseIfNeeded(
        saveIndex, leave,
        [this, saveIndex](App::Customisation look) { _StartCouchWindow->onHeroSelected(saveIndex, look); }, done);
  };
  if (survivalMode) return take(-1);
  _SelectHeroWindow->onCloseWindow = done;
  _SelectHeroWindow->onHeroSelected = take;
  _SelectHeroWindow->ResetHeroList(excludeHeroes);
  _SelectHeroWindow->OpenWindow();
}

// --- Deleting

void MainMenu::DeleteSave(int index) {
  if (!App::HasSave(index)) return;
  m_gameSaves.DeleteSave(index);
  App::DeleteSave(index);
  for (GameMode* list : {&_Single, &_Couch})
    for (GameSlot* entry : list->_GameSlots->object().GetAllInChildren<GameSlot>())
      if (entry->saveIndex() == index) entry->Remove();
  // After the last save, removes the entry for deleting saves, too.
  if (m_gameSaves.saves().empty()) _Single._GameSlots->children().back()->Get<GameSlot>()->Remove();
}

}  // namespace rpg::ui
