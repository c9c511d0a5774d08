#include "ui/menus/slots/slot_windows.h"

#include "data/localization.h"
#include "engine/object_helper.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/scroll_view.h"
#include "runtime/ui/text.h"
#include "ui/framework/ui.h"
#include "ui/framework/widgets/dialogs.h"
#include "ui/menus/main_menu.h"
#include "ui/menus/slots/game_slot.h"

RT_DESCRIBE(rpg::ui::SelectHeroWindow) {
  RT_EDITOR(_HeroList, _HeroScrollRect);
}

RT_DESCRIBE(rpg::ui::DeleteGameSaveWindow) {
  RT_EDITOR(_SaveList, _SavesScrollRect, _ConfirmDeletionWindow);
}

namespace rpg::ui {

static void ClearSlots(rt::Transform& list) {
  while (list.childCount() > 0) vald::engine::ObjectHelper::DestroyImmediate(list.children().back());
}

void SelectHeroWindow::Init(const rt::Ref<GameSlot>& slotTemplate, const GameSaves& gameSaves) {
  m_template = slotTemplate;
  m_gameSaves = &gameSaves;
  m_autoscroll.emplace().Init(_HeroScrollRect, 0.2f, 0.75f, true);
}

void SelectHeroWindow::ResetHeroList(const std::vector<int>& excludeHeroes) {
  ClearSlots(*_HeroList);
  for (const auto& [index, save] : m_gameSaves->saves())
    if (save.hero && !std::ranges::count(excludeHeroes, index))
      m_template->CopyTo(*_HeroList, save, GameSaves::LevelText(save.hero->level()), CallbackToChoose(index));
  AddNewEntry("new_hero");
  _HeroScrollRect->SetVerticalPosition(1);
}

void SelectHeroWindow::ResetGameSaves() {
  ClearSlots(*_HeroList);
  for (const auto& [index, save] : m_gameSaves->saves())
    if (save.info) m_template->CopyTo(*_HeroList, save, save.saveText, CallbackToChoose(index));
  AddNewEntry("new_game");
}

void SelectHeroWindow::ResetCopies(const GameSave& save, const std::vector<App::GameSaveInfo>& copies) {
  ClearSlots(*_HeroList);
  for (int i = 0; i < std::ssize(copies); ++i)
    m_template->CopyTo(*_HeroList, save, GameSaves::InfoText(copies[i]), CallbackToChoose(i))
        .object()
        .SetName(fmt::format("Copy{}", i));
  MainMenu::BuildNavigationForGameSlots(*_HeroList, {}, false);
  _HeroScrollRect->SetVerticalPosition(1);
}

void SelectHeroWindow::AddNewEntry(std::string_view newTextID) {
  m_template->CopyTo(*_HeroList, "New").Init(Localization::GetUIText(newTextID), CallbackToChoose(-1));
  MainMenu::BuildNavigationForGameSlots(*_HeroList, {}, false);
}

std::function<void()> SelectHeroWindow::CallbackToChoose(int saveIndex) {
  return [this, saveIndex] {
    if (auto selected = onHeroSelected) selected(saveIndex);
  };
}

void SelectHeroWindow::OnOpenWindow() {
  if (_HeroList->childCount() > 0) UI::Select(&_HeroList->child(0).object());
}

void SelectHeroWindow::AfterCloseWindow() {
  onHeroSelected = {};
  if (auto closed = std::exchange(onCloseWindow, {})) closed();
}

// --- Deleting

void DeleteGameSaveWindow::Init(const rt::Ref<GameSlot>& slotTemplate, const GameSaves& gameSaves) {
  m_template = slotTemplate;
  m_gameSaves = &gameSaves;
  m_autoscroll.emplace().Init(_SavesScrollRect, 0.2f, 0.75f, true);
  _ConfirmDeletionWindow->onClose.Add(this, [this](Window&) { OnAnswered(); });
}

void DeleteGameSaveWindow::UpdateSaveList() {
  ClearSlots(*_SaveList);
  for (const GameSave* save : m_gameSaves->NewestFirst()) {
    GameSlot& entry = m_template->CopyTo(*_SaveList, *save, {}, {});
    entry.Init(save->saveText, [this, &entry] { Ask(entry.transform().siblingIndex()); });
  }
  _SavesScrollRect->SetVerticalPosition(1);
  MainMenu::BuildNavigationForGameSlots(*_SaveList, {}, false);
}

void DeleteGameSaveWindow::OnOpenWindow() {
  UpdateSaveList();
  if (_SaveList->childCount() > 0) UI::Select(&_SaveList->child(0).object());
}

void DeleteGameSaveWindow::Ask(int position) {
  m_askedPosition = position;
  const rt::Ref<GameSlot> entry = _SaveList->child(position).Get<GameSlot>();
  _ConfirmDeletionWindow->SetText(entry->_Text->text() + "\n" +
                                  Localization::GetUIText("delete_ask"));  // the question covers the entry
  _ConfirmDeletionWindow->onYes = [this, entry] {
    const int saveIndex = entry->saveIndex();
    entry->Remove();
    if (onDeleteSave) onDeleteSave(saveIndex);
  };
  _ConfirmDeletionWindow->OpenWindow();
}

void DeleteGameSaveWindow::OnAnswered() {
  if (_SaveList->childCount() == 0) return CloseWindow();
  UI::Select(&_SaveList->child(std::min(m_askedPosition, int(_SaveList->childCount()) - 1)).object());
}

bool DeleteGameSaveWindow::OnCancel() {
  if (!_ConfirmDeletionWindow->open()) return false;
  _ConfirmDeletionWindow->CloseWindow();
  return true;
}

}  // namespace rpg::ui
