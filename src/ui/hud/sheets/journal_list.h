#pragma once

#include "engine/components/visibility.h"
#include "engine/objects_pool.h"
#include "game/journal.h"
#include "ui/framework/auto_scroll.h"
#include "ui/hud/sheets/journal_entries.h"

namespace rpg::ui {

void LocalizeRow(rt::Component& row);  // sets the font of the current language

template <class Row>
Row* MakeRow(const rt::Ref<Row>& original, rt::Transform* parent = nullptr) {
  Row* row = rt::World::current().Copy(*original, parent);
  LocalizeRow(*row);
  return row;
}

// Reuses rows of one template each time a list is opened. Creates none before the first is needed: many players never
// open these lists.
template <class Row>
class RowPool {
 public:
  RowPool(std::string name, int size, rt::Ref<Row> original)
      : m_name(std::move(name)), m_size(size), m_original(std::move(original)) {}

  Row& AppendTo(rt::Transform& list) {
    if (!m_rows) m_rows.emplace(m_name, m_size, [original = m_original] { return MakeRow(original); });
    Row& row = m_rows->GetObject();
    row.transform().SetParent(&list, false);
    row.object().SetActive(true);
    return row;
  }
  void RecycleAll() {
    if (m_rows) m_rows->RecycleAll();
  }

 private:
  std::string m_name;
  int m_size;
  rt::Ref<Row> m_original;
  std::optional<ObjectsPool<Row>> m_rows;
};

// Links controls from top to bottom in the order in which they are added, and selects the first.
struct ControlChain {
  rt::Ref<rt::Control> first, last;

  void Append(rt::Control& control, rt::Control* left = nullptr);
};

// The journal as a list that scrolls with the selection. Only visible rows have their text, so the template must have a
// fixed height.
class JournalList {
 public:
  JournalList(rt::Ref<rt::ScrollView> view, rt::Ref<rt::Transform> panel, rt::Ref<JournalLocation> locationPrefab,
              rt::Ref<JournalTask> taskPrefab);
  JournalList(const JournalList&) = delete;

  static void ResetScroll(AutoScroll& scroll,
                          const rt::Ref<rt::ScrollView>& view);  // scrolls to the top, and follows the selection again

  void Clear();
  void AddLocation(std::string locationID);
  JournalTask& AddTask(std::string_view taskID, const game::Journal::Task& task);  // the row has no click handler yet
  void FillWhenVisible(rt::Component& row,
                       std::function<void(bool visible)> fill);  // for a row that the caller has created

  void UpdateTexts() { m_visibilityUpdater.Update(); }
  void Scroll(float dt) { m_autoscroll.Update(dt); }

 private:
  rt::Ref<rt::ScrollView> m_view;
  rt::Ref<rt::Transform> m_panel;
  RowPool<JournalLocation> m_locationsPool;
  RowPool<JournalTask> m_tasksPool;
  AutoScroll m_autoscroll;
  vald::engine::VisibilityUpdater m_visibilityUpdater;
};

}  // namespace rpg::ui
