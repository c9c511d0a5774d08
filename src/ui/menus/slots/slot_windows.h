#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ui/framework/window.h"

namespace rt {
class ScrollView;
}

namespace rpg::ui {

class GameSaves;
class GameSlot;
class YesNoWindow;

// UI/Menus/SelectHero: the heroes or the games of the slots, and a new one.
class SelectHeroWindow : public Window {
  RT_CLASS(SelectHeroWindow, Window)
 public:
  rt::Ref<rt::Transform> _HeroList;
  rt::Ref<rt::ScrollView> _HeroScrollRect;

  // Both are forgotten when it closes.
  std::function<void(int saveIndex)> onHeroSelected;  // -1: a new one
  std::function<void()> onCloseWindow;

  void Init(const rt::Ref<GameSlot>& slotTemplate, const GameSaves& gameSaves);
  void ResetHeroList(const std::vector<int>& excludeHeroes);
  void ResetGameSaves();

 private:
  void OnOpenWindow() override;
  void AfterCloseWindow() override;
  std::function<void()> Chooser(int saveIndex);
  void EndList(std::string_view newTextID);

  rt::Ref<GameSlot> m_template;
  const GameSaves* m_gameSaves = nullptr;  // the menu's, which holds this window
};

// UI/Menus/DeleteGameSave: all slots, also those that can't be played. It asks before one goes.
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
  int m_asked = 0;  // its place in the list
};

}  // namespace rpg::ui
