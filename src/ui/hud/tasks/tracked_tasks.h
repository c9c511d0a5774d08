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

// The tasks that the player has been given in this location and has not yet handed in, in the order of their coming.
class TrackedTasks {
 public:
  struct Task {
    rt::Ref<questsystem::TaskNode> taskNode;
    rt::Ref<questsystem::QuestNode> questNode;

    bool complete() const;  // itself, or its whole quest
    bool questComplete() const;
    float progress() const;
    const std::string& taskID() const;
    const std::string& questID() const;
    const std::string& npcID() const;  // to whom the quest is handed in; may be none
    std::string dealiasedNpcID() const;
    std::string_view objectID() const;
    const std::string& descriptionID() const;
    bool ShowPointer(bool pointer, bool arrow) const;  // its quest allows one of those that are asked for
  };

  std::string pointerObjectID;  // the pointer leads there, whatever the tasks are
  rt::Signal<> onChanged;

  const std::vector<Task>& all() const { return m_tasks; }

  void AddTask(std::string_view taskNodeID);         // once, and only the task of a quest
  void OnTaskComplete(std::string_view taskNodeID);  // it stays when there is somebody to return to
  void CloseAllCompletedTaskForNPC(std::string_view npcID);
  void CloseTasksWithoutNPC();  // those that are done while nobody is there to take them; in the journal too

  // Where the next thing to do is: the object of the first open task, or who waits for a quest that is done.
  std::optional<rt::Vec3> GetTaskPoint(bool pointer, bool arrow) const;
  std::string_view GetGoal(const questsystem::TaskNode& task) const;  // an object; the pointer speaks for the first
  std::optional<rt::Vec3> GetTaskArrow() const { return GetTaskPoint(false, true); }

 private:
  void RemoveIf(const auto& condition);

  std::vector<Task> m_tasks;
};

}  // namespace rpg::ui
