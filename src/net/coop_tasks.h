#pragma once

#include "game/events/byte_stream_buffer.h"
#include "quests/nodes/task_nodes.h"

namespace rpg {

// Replicates the master's quest tasks for the guests' lists, arrows and maps: their own quests don't run.
class CoopTasks {
 public:
  // These write nothing if there is nothing to send.
  void WriteChanges(ByteStreamBuffer& out);  // only what has changed since the last call
  static void WriteAll(ByteStreamBuffer& out);
  static void Read(ByteStreamBuffer& in);  // applies the changes to this peer's quests

  void Clear() { m_lastSent.clear(); }

 private:
  rt::OrderedMap<std::string, questsystem::TaskNode::Status> m_lastSent;  // by the task's id
};

}  // namespace rpg
