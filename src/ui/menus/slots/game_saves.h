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

// What the menus show of a used slot.
struct GameSave {
  int index = -1;
  std::shared_ptr<gameitem::Hero> hero;  // none: it can't be read; nor, it may be, the next
  std::optional<App::GameSaveInfo> info;
  bool hasGameSave = false;
  std::string saveText;
  std::unique_ptr<rt::Texture> heroIcon;
};

// The used slots, read once for each main menu. Their pictures go with it.
class GameSaves {
 public:
  void Init();
  // Pictures begin empty and are drawn one by one, the newest first: a hundred would keep the menu from opening.
  void DrawNextIcon();

  const std::map<int, GameSave>& saves() const { return m_saves; }
  const GameSave* GetSave(int saveIndex) const;
  // One with a game counts as so much newer. Those without info are last.
  std::vector<const GameSave*> NewestFirst(std::chrono::seconds gameAddition = {}) const;
  void DeleteSave(int saveIndex) { m_saves.erase(saveIndex); }

  static std::string LevelText(int level);
  static std::string InfoText(const App::GameSaveInfo& info);  // level and time

 private:
  std::map<int, GameSave> m_saves;
  std::vector<int> m_undrawn;  // the next one last
  rt::Ref<HeroRender> m_render;
};

}  // namespace rpg::ui
