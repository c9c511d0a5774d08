#include "ui/hud/sheets/journal_list.h"

#include "data/localization.h"
#include "runtime/ui/scroll_view.h"
#include "ui/framework/ui.h"
#include "ui/hud/sheets/journal_window.h"

namespace rpg::ui {

void LocalizeRow(rt::Component& row) {
  Localization::LocalizeUI(&row.object());
}

void ControlChain::Append(rt::Control& control, rt::Control* left) {
  // Also removes the links of an earlier use.
  control._Links = {.mode = rt::Links::Mode::Explicit, .up = last, .left = left};
  if (last) last->_Links.down = &control;
  last = &control;
  if (first) return;
  first = last;
  UI::Select(first);
}

JournalList::JournalList(rt::Ref<rt::ScrollView> view, rt::Ref<rt::Transform> panel,
                         rt::Ref<JournalLocation> locationPrefab, rt::Ref<JournalTask> taskPrefab)
    : m_view(std::move(view)),
      m_panel(std::move(panel)),
      m_locationsPool("JournalLocations", 32, std::move(locationPrefab)),
      m_tasksPool("JournalTasks", 64, std::move(taskPrefab)) {
  m_visibilityUpdater.Init([this](rt::Transform& row) { return m_autoscroll.IsVisible(&row); });
}

void JournalList::ResetScroll(AutoScroll& scroll, const rt::Ref<rt::ScrollView>& view) {
  scroll = {};
  scroll.Init(view, 0.2f, 0.8f, true);
  view->SetOffset({});
}

void JournalList::Clear() {
  m_visibilityUpdater.Clear();
  m_tasksPool.RecycleAll();
  m_locationsPool.RecycleAll();
  ResetScroll(m_autoscroll, m_view);
}

void JournalList::AddLocation(std::string locationID) {
  JournalLocation& row = m_locationsPool.AppendTo(*m_panel);
  FillWhenVisible(row, [&row, id = std::move(locationID)](bool visible) {
    row.SetLocationName(visible ? Localization::GetSubstitution(id) : "");
  });
}

JournalTask& JournalList::AddTask(std::string_view taskID, const game::Journal::Task& task) {
  JournalTask& row = m_tasksPool.AppendTo(*m_panel);
  row.onSelect = {};
  row._TaskSlot->SetProgress(JournalWindow::GetTaskProgress(taskID, task.taskState));
  FillWhenVisible(row, [&row, id = task.descriptionID](bool visible) {
    row._TaskSlot->SetText(visible ? Localization::GetLocationText(id) : "");
  });
  return row;
}

void JournalList::FillWhenVisible(rt::Component& row, std::function<void(bool)> fill) {
  fill(false);  // clears the text of an earlier use
  m_visibilityUpdater.Add(&row.transform(), std::move(fill));
}

}  // namespace rpg::ui
