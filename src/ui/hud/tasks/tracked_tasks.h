#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/math.h"
#include "runtime/core/signal.h"

namespace rpg::questsystem {
class QuestNode;
class TaskNode;
}  // namespace rpg::questsystem

namespace rpg::ui {

// The tasks that the player has received in this location and not yet handed in, oldest first.
class TrackedTasks {
 public:
  struct Task {
    rt::Ref<questsystem::TaskNode> taskNode;
    rt::Ref<questsystem::QuestNode> questNode;

    bool complete() const;  // the task itself, or its whole quest
    bool questComplete() const;
    float progress() const;
    const std::string& taskID() const;
    const std::string& questID() const;
    const std::string& npcID() const;  // the character to whom the quest is handed in; may be empty
    std::string dealiasedNpcID() const;
    std::string_view objectID() const;
    const std::string& descriptionID() const;
    bool ShowPointer(bool pointer, bool arrow) const;  // whether the task's quest allows the requested kind
  };

  std::string pointerObjectID;  // when set, the pointer leads there instead of to a task
  rt::Signal<> onChanged;

  const std::vector<Task>& all() const { return m_tasks; }

  void AddTask(std::string_view taskNodeID);         // ignores known tasks, and tasks without a quest
  void OnTaskComplete(std::string_view taskNodeID);  // keeps the task if it must be handed in to a character
  void CloseAllCompletedTaskForNPC(std::string_view npcID);
  // Removes completed tasks whose character isn't here to take them, and closes them in the journal.
  void CloseTasksWithoutNPC();

  // Where to go next: the object of the first open task, or the character who waits for a completed quest.
  std::optional<rt::Vec3> GetTaskPoint(bool pointer, bool arrow) const;
  // The id of the task's object; for the first open task pointerObjectID, if that is set.
  std::string_view GetGoal(const questsystem::TaskNode& task) const;
  std::optional<rt::Vec3> GetTaskArrow() const { return GetTaskPoint(false, true); }

 private:
  void RemoveIf(const auto& condition);

  std::vector<Task> m_tasks;
};

}  // namespace rpg::ui
