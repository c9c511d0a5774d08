#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "runtime/render/texture.h"
#include "shell/saves/saves.h"

namespace rpg::ui {

class HeroRender;

// The data of a used save slot that the menus show.
struct GameSave {
  int index = -1;
  std::shared_ptr<gameitem::Hero> hero;  // null: the hero can't be read; then `info` may be missing, too
  std::optional<App::GameSaveInfo> info;
  bool hasGameSave = false;
  std::string saveText;
  std::unique_ptr<rt::Texture> heroIcon;
};

// The used save slots. Each main menu reads them once; their pictures are destroyed with it.
class GameSaves {
 public:
  void Init();
  // Draws one hero's picture, the newest save first. They all start empty: drawing a hundred at once would delay the
  // menu.
  void DrawNextIcon();

  const std::map<int, GameSave>& saves() const { return m_saves; }
  const GameSave* GetSave(int saveIndex) const;
  // Sorted by time. Saves with a game count as newer by `gameAddition`. Saves without info come last.
  std::vector<const GameSave*> NewestFirst(std::chrono::seconds gameAddition = {}) const;
  void DeleteSave(int saveIndex) { m_saves.erase(saveIndex); }

  static std::string LevelText(int level);
  static std::string InfoText(const App::GameSaveInfo& info);  // level and time

 private:
  std::map<int, GameSave> m_saves;
  std::vector<int> m_undrawn;  // slots without a picture; the next to draw is at the end
  rt::Ref<HeroRender> m_render;
};

}  // namespace rpg::ui
