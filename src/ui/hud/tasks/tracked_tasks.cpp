#include "ui/hud/tasks/tracked_tasks.h"

#include <algorithm>

#include "game/game.h"
#include "game/journal.h"
#include "game/location/location.h"
#include "quests/nodes/task_nodes.h"
#include "quests/quest_system.h"
#include "shell/app.h"
#include "shell/services/aliases.h"

namespace rpg::ui {

using Task = TrackedTasks::Task;

namespace {

std::optional<rt::Vec3> GetGameItemPos(std::string_view objectID) {
  auto* object = App::game()->location()->GetObject(objectID);
  return object ? std::optional(object->transform().position.asVector()) : std::nullopt;
}

}  // namespace

bool Task::complete() const {
  return taskNode->complete() || questComplete();
}

bool Task::questComplete() const {
  return questNode->complete();
}

float Task::progress() const {
  return questComplete() ? 1 : taskNode->progress();
}

const std::string& Task::taskID() const {
  return taskNode->nodeID;
}

const std::string& Task::questID() const {
  return questNode->nodeID;
}

const std::string& Task::npcID() const {
  return questNode->npcToPassID;
}

std::string Task::dealiasedNpcID() const {
  return App::aliases().GetID(npcID());
}

std::string_view Task::objectID() const {
  return taskNode->objectPointerID();
}

const std::string& Task::descriptionID() const {
  return taskNode->taskDescriptionID;
}

bool Task::ShowPointer(bool pointer, bool arrow) const {
  return (pointer && questNode->pointer) || (arrow && questNode->arrow);
}

void TrackedTasks::AddTask(std::string_view taskNodeID) {
  questsystem::QuestSystem* quests = App::game()->questSystem();
  if (!quests || std::ranges::count(m_tasks, taskNodeID, &Task::taskID)) return;
  auto* task = dynamic_cast<questsystem::TaskNode*>(quests->GetNodeInChildren(taskNodeID));
  if (!task || !task->quest()) return;
  m_tasks.push_back({task, task->quest()});
  onChanged();
}

void TrackedTasks::RemoveIf(const auto& condition) {
  if (std::erase_if(m_tasks, condition) > 0) onChanged();
}

void TrackedTasks::OnTaskComplete(std::string_view taskNodeID) {
  RemoveIf([&](const Task& task) { return task.taskID() == taskNodeID && task.npcID().empty(); });
}

void TrackedTasks::CloseAllCompletedTaskForNPC(std::string_view npcID) {
  RemoveIf([&](const Task& task) { return task.questComplete() && task.npcID() == npcID; });
}

void TrackedTasks::CloseTasksWithoutNPC() {
  game::Game& game = *App::game();
  RemoveIf([&](const Task& task) {
    auto* npc = game.location()->GetObject(task.npcID());
    if ((npc && npc->active()) || !task.complete()) return false;
    game.journal()->SetTaskState(game.currentLocationID(), task.dealiasedNpcID(), task.taskID(),
                                 game::Journal::Task::TaskState::Closed);
    return true;
  });
}

std::string_view TrackedTasks::GetGoal(const questsystem::TaskNode& task) const {
  auto first = std::ranges::find_if(m_tasks, [](const Task& one) { return !one.complete() && one.questNode->pointer; });
  const bool isGoalOverridden = !pointerObjectID.empty() && first != m_tasks.end() && first->taskNode.get() == &task;
  return isGoalOverridden ? std::string_view(pointerObjectID) : task.objectPointerID();
}

std::optional<rt::Vec3> TrackedTasks::GetTaskPoint(bool pointer, bool arrow) const {
  if (!pointerObjectID.empty()) return GetGameItemPos(pointerObjectID);
  for (auto task = m_tasks.begin(); task != m_tasks.end(); ++task) {
    if (!task->ShowPointer(pointer, arrow)) continue;
    bool lastOfQuest = task + 1 == m_tasks.end() || task[1].questID() != task->questID();
    std::string_view goal = !task->complete() ? task->objectID() : lastOfQuest ? task->npcID() : std::string_view();
    if (!goal.empty()) return GetGameItemPos(goal);
  }
  return std::nullopt;
}

}  // namespace rpg::ui
