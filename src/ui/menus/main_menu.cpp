#include "ui/menus/main_menu.h"

#include "data/global_params.h"
#include "engine/sound/music_manager.h"
#include "runtime/audio/audio_clip.h"

RT_DESCRIBE(rpg::ui::MainMenu) {}

namespace rpg::ui {

void MainMenu::Init() {
  MusicManager::PlayMusic(GlobalParams::sound().mainMenuMusic.get(), 1, 1, true);
}

}  // namespace rpg::ui
