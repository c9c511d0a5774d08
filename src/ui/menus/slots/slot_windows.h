#pragma once

#include <functional>
#include <string>
#include <vector>

#include "shell/saves/saves.h"
#include "ui/framework/window.h"

namespace rt {
class ScrollView;
}

namespace rpg::ui {

class GameSaves;
class GameSlot;
struct GameSave;
class YesNoWindow;

// UI/Menus/SelectHero: lists the saved heroes or the saved games, and "new"; or the copies of one saved game.
class SelectHeroWindow : public Window {
  RT_CLASS(SelectHeroWindow, Window)
 public:
  rt::Ref<rt::Transform> _HeroList;
  rt::Ref<rt::ScrollView> _HeroScrollRect;

  // Both are cleared when the window closes.
  std::function<void(int saveIndex)> onHeroSelected;  // -1: a new one; of copies, the position in the list
  std::function<void()> onCloseWindow;

  void Init(const rt::Ref<GameSlot>& slotTemplate, const GameSaves& gameSaves);
  void ResetHeroList(const std::vector<int>& excludeHeroes);
  void ResetGameSaves();
  void ResetCopies(const GameSave& save, const std::vector<App::GameSaveInfo>& copies);

 private:
  void OnOpenWindow() override;
  void AfterCloseWindow() override;
  std::function<void()> CallbackToChoose(int saveIndex);
  void AddNewEntry(std::string_view newTextID);

  rt::Ref<GameSlot> m_template;
  const GameSaves* m_gameSaves = nullptr;  // owned by the main menu, like this window
};

// UI/Menus/DeleteGameSave: lists all used slots, also those that can't be loaded. It asks before it deletes one.
class DeleteGameSaveWindow : public Window {
  RT_CLASS(DeleteGameSaveWindow, Window)
 public:
  rt::Ref<rt::Transform> _SaveList;
  rt::Ref<rt::ScrollView> _SavesScrollRect;
  rt::Ref<YesNoWindow> _ConfirmDeletionWindow;

  std::function<void(int saveIndex)> onDeleteSave;

  void Init(const rt::Ref<GameSlot>& slotTemplate, const GameSaves& gameSaves);
  void UpdateSaveList();
  bool OnCancel() override;

 private:
  void OnOpenWindow() override;
  void Ask(int position);
  void OnAnswered();

  rt::Ref<GameSlot> m_template;
  const GameSaves* m_gameSaves = nullptr;
  int m_askedPosition = 0;  // the position in the list that the question is about
};

}  // namespace rpg::ui
