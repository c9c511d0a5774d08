#pragma once

#include "game/events/byte_stream_buffer.h"
#include "quests/nodes/task_nodes.h"

namespace rpg {

// The master's tasks, for the guests' lists, arrows and maps: their own quests don't run.
class CoopTasks {
 public:
  // These write nothing where there is nothing to tell.
  void WriteChanges(ByteStreamBuffer& out);  // since the last call
  static void WriteAll(ByteStreamBuffer& out);
  static void Read(ByteStreamBuffer& in);  // into this peer's quests

  void Clear() { m_told.clear(); }

 private:
  rt::OrderedMap<std::string, questsystem::TaskNode::Standing> m_told;  // by the task's id
};

}  // namespace rpg
