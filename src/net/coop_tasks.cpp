#include "net/coop_tasks.h"

#include "game/game.h"
#include "quests/quest_system.h"
#include "shell/app.h"

namespace rpg {

using questsystem::QuestSystem, questsystem::TaskNode;
using Status = TaskNode::Status;

// Empty for a task that hasn't been given yet: no player sees it, so its changes needn't be sent.
static Status StatusOf(const TaskNode& task, const QuestSystem& quests) {
  const bool underway = quests.IsUnderway(task);
  if (!underway && !task.passed) return {};
  return {underway, task.complete(), task.progress(), std::string(task.objectPointerID())};
}

static void ForeachTask(const std::function<void(const std::string& id, Status&& status)>& action) {
  QuestSystem* quests = App::game()->questSystem();
  if (!quests) return;
  quests->ForeachNode<TaskNode>([&](TaskNode& task) {
    if (task.quest()) action(task.nodeID, StatusOf(task, *quests));
  });
}

static void Write(const std::string& id, const Status& status, ByteStreamBuffer& out) {
  out.WriteString(id);
  out.WriteBool(status.underway);
  out.WriteBool(status.complete);
  out.WriteFloat(status.progress);
  out.WriteString(status.objectPointerID);
}

void CoopTasks::WriteChanges(ByteStreamBuffer& out) {
  ForeachTask([&](const std::string& id, Status&& status) {
    const Status* lastSentStatus = m_lastSent.Get(id);
    if (lastSentStatus && *lastSentStatus == status) return;
    Write(id, status, out);
    m_lastSent[id] = std::move(status);
  });
}

void CoopTasks::WriteAll(ByteStreamBuffer& out) {
  ForeachTask([&](const std::string& id, Status&& status) { Write(id, status, out); });
}

void CoopTasks::Read(ByteStreamBuffer& in) {
  QuestSystem* quests = App::game() ? App::game()->questSystem() : nullptr;
  while (!in.end()) {
    std::string id = in.ReadString();
    Status status{.underway = in.ReadBool(), .complete = in.ReadBool()};
    status.progress = std::clamp(in.ReadFloat(), 0.f, 1.f);
    status.objectPointerID = in.ReadString();
    if (auto* task = quests ? dynamic_cast<TaskNode*>(quests->GetNodeInChildren(id)) : nullptr)
      task->receivedStatus = std::move(status);
  }
}

}  // namespace rpg
