#include "ui/hud/sheets/quests_window.h"

#include <ranges>

#include "data/game_item_manager.h"
#include "data/localization.h"
#include "engine/object_helper.h"
#include "engine/showing.h"
#include "game/game.h"
#include "runtime/ui/arrangers.h"
#include "runtime/ui/scroll_view.h"
#include "shell/app.h"
#include "shell/location_texts.h"
#include "ui/framework/navigation_builder.h"
#include "ui/hud/hero_stats.h"
#include "ui/hud/items/inventory_item_window.h"
#include "ui/hud/items/ui_slot.h"

RT_DESCRIBE(rpg::ui::QuestsWindow) {
  RT_EDITOR(_LocationName, _TaskSlots, _TaskSlotPrefab, _NoTasks);
  RT_EDITOR(_QuestSlots, _InventoryItemWindow, _InventoryItemWindowPoint, _InventoryItemWindowBack);
  RT_EDITOR(_Secrets, _AllScecretsFound, _SecretsPanel);
  RT_EDITOR(_ScrollRectQuest, _QuestsPanel, _LocationPrefab, _TaskPrefab, _NoEntries);
  RT_CALL(HideInventoryItemWindow);
}

namespace rpg::ui {

void QuestsWindow::Init(std::shared_ptr<const game::Journal> journal) {
  m_journal = std::move(journal);
  m_list.emplace(_ScrollRectQuest, _QuestsPanel, _LocationPrefab, _TaskPrefab);
  _LocationName->SetText(Localization::GetSubstitution(App::game()->currentLocationID()));
  m_subWindows.Init(*this, _InventoryItemWindowBack, _InventoryItemWindowPoint);
  m_inventoryItemWindow = &m_subWindows.Add(*_InventoryItemWindow);

  for (int i = 0; i < QUEST_SLOT_COUNT; ++i) {
    UISlot& slot = UISlot::Create(UISlot::SlotType::Quest, *_QuestSlots);
    slot.onPressItem = std::bind_front(&QuestsWindow::ShowInventoryItemWindow, this);
    m_questItemSlots.emplace_back(&slot);
  }
  NavigationBuilder::Create(&_QuestSlots->object())
      .BuildNavigation(NavigationBuilder::NavigationMode::Matrix, columns());
  _SelectOnOpen = m_questItemSlots.front()->_Button;  // if the journal has tasks, its first row is selected instead
  GameHelpers::LoadJournalLocalization(*m_journal);
}

int QuestsWindow::columns() const {
  return std::clamp(_QuestSlots->Get<rt::Grid>()->_Columns, 1, QUEST_SLOT_COUNT);
}

void QuestsWindow::ShowInventoryItemWindow(UISlot& slot) {
  if (slot.empty()) return;
  m_inventoryItemWindow->SetItem(*slot.item(), m_hero);
  m_subWindows.Open(*m_inventoryItemWindow, &slot);
}

void QuestsWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  m_list->UpdateTexts();
  UI::UpdateScroll_Vertical(_ScrollRectQuest, dt);
  m_list->Scroll(dt);
}

void QuestsWindow::OnOpenWindow() {
  Clear();
  ShowTrackedTasks();
  ShowQuestItems();
  ShowSecrets(_Secrets, _AllScecretsFound, _SecretsPanel.get());
  ShowJournal();
}

void QuestsWindow::OnCloseWindow() {
  Clear();
  HideInventoryItemWindow();
}

void QuestsWindow::Clear() {
  for (const auto& line : std::exchange(m_taskSlots, {})) vald::engine::ObjectHelper::Destroy(line);
  m_list->Clear();
}

void QuestsWindow::ShowTrackedTasks() {
  constexpr int kMaxLines = 4;
  for (const TrackedTasks::Task& task : tasks | std::views::take(kMaxLines)) {
    TaskSlot& line = *m_taskSlots.emplace_back(MakeRow(_TaskSlotPrefab, _TaskSlots.get()));
    line.SetText(Localization::GetLocationText(task.descriptionID()));
    line.SetProgress(task.progress());
  }
  Show(_NoTasks, tasks.empty());
  if (_NoTasks)
    _NoTasks->Get<rt::Text>()->SetText(Localization::GetUIText(noTasksTextID ? noTasksTextID() : "sheets_no_tasks"));
}

void QuestsWindow::ShowQuestItems() {
  const std::vector<std::string>& ids = App::game()->questGameItems();
  for (std::size_t i = 0; i < m_questItemSlots.size(); ++i)
    m_questItemSlots[i]->ShowItem(i < ids.size() ? gameitem::GameItemManager::CreateGameItem(ids[i]) : nullptr, 1,
                                  m_hero);
}

void QuestsWindow::ShowJournal() {
  rt::Control& endOfFirstRow = *m_questItemSlots[columns() - 1]->_Button;
  ControlChain chain;
  for (const auto& [locationID, location] : m_journal->locations | std::views::reverse) {
    if (std::ranges::all_of(location->npcs, [](const auto& npc) { return npc.second->tasks.empty(); })) continue;
    m_list->AddLocation(locationID);
    for (const auto& [npcID, npc] : location->npcs)
      for (const auto& [taskID, task] : npc->tasks) {
        JournalTask& row = m_list->AddTask(taskID, *task);
        row.SetInteractable(false);  // selectable all the same, to scroll the list
        chain.Append(*row._Button, &endOfFirstRow);
      }
  }
  endOfFirstRow._Links.right = m_questItemSlots.back()->_Button->_Links.right = chain.first;
  Show(_NoEntries, !chain.first);
}

}  // namespace rpg::ui
