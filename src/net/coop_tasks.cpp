#include "net/coop_tasks.h"

#include "game/game.h"
#include "quests/quest_system.h"
#include "shell/app.h"

namespace rpg {

using questsystem::QuestSystem, questsystem::TaskNode;
using Standing = TaskNode::Standing;

// Empty for a task that hasn't been given yet: no player sees it, so its changes needn't be sent.
static Standing StandingOf(const TaskNode& task, const QuestSystem& quests) {
  const bool underway = quests.IsUnderway(task);
  if (!underway && !task.passed) return {};
  return {underway, task.complete(), task.progress(), std::string(task.objectPointerID())};
}

static void ForeachTask(const std::function<void(const std::string& id, Standing&& standing)>& action) {
  QuestSystem* quests = App::game()->questSystem();
  if (!quests) return;
  quests->ForeachNode<TaskNode>([&](TaskNode& task) {
    if (task.quest()) action(task.nodeID, StandingOf(task, *quests));
  });
}

static void Write(const std::string& id, const Standing& standing, ByteStreamBuffer& out) {
  out.WriteString(id);
  out.WriteBool(standing.underway);
  out.WriteBool(standing.complete);
  out.WriteFloat(standing.progress);
  out.WriteString(standing.objectPointerID);
}

void CoopTasks::WriteChanges(ByteStreamBuffer& out) {
  ForeachTask([&](const std::string& id, Standing&& standing) {
    const Standing* lastSentStanding = m_lastSent.Get(id);
    if (lastSentStanding && *lastSentStanding == standing) return;
    Write(id, standing, out);
    m_lastSent[id] = std::move(standing);
  });
}

void CoopTasks::WriteAll(ByteStreamBuffer& out) {
  ForeachTask([&](const std::string& id, Standing&& standing) { Write(id, standing, out); });
}

void CoopTasks::Read(ByteStreamBuffer& in) {
  QuestSystem* quests = App::game() ? App::game()->questSystem() : nullptr;
  while (!in.end()) {
    std::string id = in.ReadString();
    Standing standing{.underway = in.ReadBool(), .complete = in.ReadBool()};
    standing.progress = std::clamp(in.ReadFloat(), 0.f, 1.f);
    standing.objectPointerID = in.ReadString();
    if (auto* task = quests ? dynamic_cast<TaskNode*>(quests->GetNodeInChildren(id)) : nullptr)
      task->receivedStanding = std::move(standing);
  }
}

}  // namespace rpg
