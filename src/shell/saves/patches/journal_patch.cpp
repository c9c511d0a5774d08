#include <deque>
#include <set>

#include "game/journal.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/nodes/flow_nodes.h"
#include "quests/nodes/task_nodes.h"
#include "shell/app.h"
#include "shell/saves/patches/entry_tree.h"
#include "shell/saves/patches/patches.h"
#include "shell/services/aliases.h"
#include "shell/services/serializer.h"

namespace rpg::patch {

using game::Journal;
using namespace questsystem;

namespace {

constexpr std::string_view kLocations[] = {"level_bandit_boss", "level_camp",     "level_goblins",
                                           "level_graveyard",   "level_smith",    "level_smith_dungeon",
                                           "level_tutorial_v2", "level_worker_v2"};

Node* FindStartNode(const QuestSystem& graph) {
  for (const auto& node : graph.nodes())
    if (node->nodeType() == "startNode") return node.get();
  return nullptr;
}

// Walks the quests of one location as far as they have been played, and adds the dialogues and tasks on the way to the
// journal.
struct Context {
  std::string_view locationID;
  Journal& journal;
  std::set<std::string> seenNodes;
  std::shared_ptr<Journal::NPC> currentNPC;
  std::shared_ptr<Journal::Conversation> currentConversation;
  std::deque<DialogBranchNode*> branches;  // questions whose other answers are still to be added
  bool lastHero = false, needSave = false;

  void ProcessNode(Node* node) {
    if (!node || !seenNodes.insert(node->nodeID).second) return;
    if (QuestSystem* subquest = SubquestNode::FindSubquest(*node)) return ProcessNode(FindStartNode(*subquest));
    if (!Replay(*node)) return;
    if (auto* quest = dynamic_cast<QuestNode*>(node); quest && currentNPC) AddTasks(*quest);
    for (Node* next : node->outNodes()) ProcessNode(next);
  }

  // False if the player hasn't got past this node.
  bool Replay(Node& node) {
    if (dynamic_cast<DialogOneSpeechLoopedNode*>(&node)) return false;
    if (dynamic_cast<DialogEndNode*>(&node)) EndConversation();
    auto* start = dynamic_cast<DialogStartNode*>(&node);
    auto* line = dynamic_cast<DialogSpeechNode*>(&node);
    if (!start && !line) return true;
    if (!node.passed) return false;

    if (start) {
      currentNPC = journal.GetCreateLocation(locationID)->GetCreateNPC(App::aliases().GetID(start->npc()));
      currentConversation = currentNPC ? currentNPC->CreateConversation() : nullptr;
      return true;
    }
    if (auto* branch = dynamic_cast<DialogBranchNode*>(line)) branches.push_back(branch);
    AddSpeech(dynamic_cast<DialogBranchSpeechNode*>(line) ? !lastHero : line->hero, line->speechID);
    return true;
  }

  void EndConversation() {
    while (!branches.empty()) {
      DialogBranchNode* branch = branches.front();
      for (Node* answer : branch->outNodes()) {
        if (!answer || !answer->passed || seenNodes.contains(answer->nodeID)) continue;
        AddSpeech(branch->hero, branch->speechID);
        ProcessNode(answer);
      }
      if (!branches.empty() && branches.front() == branch) branches.pop_front();
    }
    currentConversation = nullptr;
  }

  void AddSpeech(bool hero, const std::string& speechID) {
    if (!currentConversation || speechID.empty()) return;
    currentConversation->AddSpeech({hero, speechID});
    needSave = true;
    lastHero = hero;
  }

  void AddTasks(const QuestNode& quest) {
    for (TaskNode* node : quest.tasks()) {
      auto task = currentNPC->AddTask(node->nodeID, currentNPC->conversationCount() - 1, node->taskDescriptionID);
      if (task && node->passed) task->SetTaskState(Journal::Task::TaskState::Closed);
    }
  }
};

bool AddLocation(const Params& param, std::string_view locationID, Journal& journal) {
  auto state = param.questStateProvider->Load<QuestSystemState>(locationID);
  auto graph = state ? param.questProvider->Load<QuestSystem>(locationID) : nullptr;
  if (!graph) return false;
  auto callbacks = std::make_shared<QuestSystem::Callbacks>();
  callbacks->SetDummy();
  callbacks->loadQuestCallback = [&](std::string_view subquestID) {
    return param.questProvider->Load<QuestSystem>(fmt::format("{}.{}", locationID, subquestID));
  };
  graph->Init(state.get(), callbacks);
  if (!FindStartNode(*graph)) throw std::runtime_error(fmt::format("the quests of {} have no start", locationID));
  Context context{locationID, journal};
  context.ProcessNode(FindStartNode(*graph));
  return context.needSave;
}

}  // namespace

// Replaces only the journal. If the whole entry was read and written as today's record, it would lose members that
// later patches need.
bool Patch_0_9_14::PatchSave(const Params& param) const {
  EntryTree game(*param.saveProvider, "game");
  if (!game.At()) return false;
  auto journal = game.At("journal") ? Serializer::Deserialize<Journal>(game.Find("journal")->Write())
                                    : std::make_shared<Journal>();
  if (!journal) return false;
  bool changed = false;
  for (std::string_view locationID : kLocations) changed |= AddLocation(param, locationID, *journal);
  if (!changed) return true;
  rt::Json written;
  rt::Json::Parse(Serializer::Serialize(journal), written);
  game.Set("journal", std::move(written));
  return game.Store();
}

}  // namespace rpg::patch
