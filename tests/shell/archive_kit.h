#pragma once

#include "foundation/file_utils.h"
#include "foundation/saves/game_save.h"
#include "kit/game_data.h"
#include "kit/kit.h"
#include "shell/saves/saves.h"

// The game's tables and an empty archive that is written to its file, without the application.
struct ArchiveTest : kit::PeerTest {
  ArchiveTest() {
    vald::engine::FileUtils::Init();
    vald::GameSave::Init({}, nullptr, true);
    kit::StartGameData();
    App::OpenArchive({});
  }

  static void Put(std::string_view entry, std::string text) { App::dataProvider().Save(entry, text); }
  static std::string Text(std::string_view entry) { return App::dataProvider().LoadString(entry); }
};
