#pragma once

#include "ui/hud/hud_window.h"
#include "ui/hud/items/sub_windows.h"
#include "ui/hud/sheets/journal_list.h"
#include "ui/hud/tasks/tracked_tasks.h"

namespace rpg::ui {

class InventoryItemWindow;
class UISlot;

// The open tasks of this location, the party's quest items and this location's secrets; beside them, all tasks of the
// journal. The template UI/Hud/Quests.
class QuestsWindow : public HudWindow {
  RT_CLASS(QuestsWindow, HudWindow)
 public:
  static constexpr int QUEST_SLOT_COUNT = 10;

  rt::Ref<rt::Text> _LocationName;
  rt::Ref<rt::Transform> _TaskSlots;
  rt::Ref<TaskSlot> _TaskSlotPrefab;
  rt::Ref<rt::SceneObject> _NoTasks;

  rt::Ref<rt::Transform> _QuestSlots;  // a grid
  rt::Ref<InventoryItemWindow> _InventoryItemWindow;
  rt::Ref<rt::Transform> _InventoryItemWindowPoint;
  rt::Ref<rt::SceneObject> _InventoryItemWindowBack;

  rt::Ref<rt::SceneObject> _Secrets, _AllScecretsFound;
  rt::Ref<rt::Transform> _SecretsPanel;

  rt::Ref<rt::ScrollView> _ScrollRectQuest;
  rt::Ref<rt::Transform> _QuestsPanel;
  rt::Ref<JournalLocation> _LocationPrefab;
  rt::Ref<JournalTask> _TaskPrefab;
  rt::Ref<rt::SceneObject> _NoEntries;

  std::vector<TrackedTasks::Task> tasks;            // set by the HUD
  std::function<std::string_view()> noTasksTextID;  // the id of the text that shows when there are no open tasks

  void Init(std::shared_ptr<const game::Journal> journal);
  void ShowInventoryItemWindow(UISlot& slot);
  void HideInventoryItemWindow() { m_subWindows.Close(); }

  bool OnCancel() override { return m_subWindows.Cancel(); }
  void ManualUpdate(float dt) override;

 private:
  void OnOpenWindow() override;
  void AfterOpenWindow() override { m_list->UpdateTexts(); }
  void OnCloseWindow() override;

  int columns() const;
  void Clear();
  void ShowTrackedTasks();
  void ShowQuestItems();
  void ShowJournal();

  std::shared_ptr<const game::Journal> m_journal;
  std::vector<rt::Ref<TaskSlot>> m_taskSlots;
  std::vector<rt::Ref<UISlot>> m_questItemSlots;
  std::optional<JournalList> m_list;
  SubWindows m_subWindows;
  rt::Ref<InventoryItemWindow> m_inventoryItemWindow;
};

}  // namespace rpg::ui
