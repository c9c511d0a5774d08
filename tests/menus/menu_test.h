#pragma once

#include "game/game.h"
#include "game/hero/new_heroes.h"
#include "kit/play_test.h"
#include "kit/window_check.h"
#include "runtime/scene/world.h"
#include "shell/app.h"
#include "shell/saves/saves.h"
#include "shell/settings.h"
#include "ui/menus/main_menu.h"

// The real game, from its main menu on.
class MenuTest : public kit::PlayTest {
 protected:
  using Names = std::vector<std::string>;

  static rpg::ui::MainMenu& menu() { return *rt::World::current().All<rpg::ui::MainMenu>().at(0); }

  // A hero without a game, saved so many minutes into a day. The menu lists it after ShowMenu.
  static void AddSlot(int index, int minute, int level = 1) {
    auto slot = App::CreateSaveProvider(index);
    auto hero = rpg::GameHelpers::CreateHero(true, false);
    hero->customisation = {.hair = index % 6, .mask = index % 5, .body = index % 6};
    App::SaveHero(hero.get(), slot.get(), false);
    App::GameSaveInfo info = *App::GetSaveInfo(index);
    auto time = std::chrono::sys_days(std::chrono::year(2026) / 3 / 1) + std::chrono::minutes(minute);
    info.timeTics = (time - App::GameSaveInfo::kTickEpoch).count();
    info.heroLevel = level;
    slot->Save(App::SAVE_INFO_SUBPATH, info);
  }

  void ShowMenu() {
    App::LoadMainMenu();
    Frames(2);
    UntilShown();
  }

  static Names NamesBelow(const rt::Transform& list) {
    Names names;
    for (const rt::Transform* entry : list.children()) names.push_back(entry->name());
    return names;
  }
};
