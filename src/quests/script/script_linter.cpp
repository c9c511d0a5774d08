#include "quests/script/script_linter.h"

#include <ranges>

#include "quests/nodes/condition_nodes.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/nodes/effect_nodes.h"
#include "quests/nodes/flow_nodes.h"

namespace rpg::questsystem {

namespace {

constexpr float kMaxSameStepDelay = 0.5f;

template <class... T>
bool IsAnyOf(const Node* node) {
  return (dynamic_cast<const T*>(node) || ...);
}

// The variable or the item that a node changes; empty for most nodes.
std::string_view ChangedBy(const Node& node) {
  if (auto* set = dynamic_cast<const VariableNode*>(&node)) return set->name;
  if (auto* give = dynamic_cast<const GiveQuestItemNode*>(&node)) return give->itemID;
  if (auto* take = dynamic_cast<const TakeQuestItemNode*>(&node)) return take->itemID;
  if (auto* pay = dynamic_cast<const DialogTakeItemNode*>(&node)) return pay->itemID;
  return {};
}

// The NPC whom a "talk", "say" or "mutter" makes available; empty for other nodes.
std::string_view SpeakerOf(const Node* node) {
  if (auto* start = dynamic_cast<const DialogStartNode*>(node)) return start->npcID;
  if (auto* line = dynamic_cast<const DialogOneSpeechNode*>(node)) return line->npcID;
  return {};
}

bool DependsOn(const Node* condition, std::string_view name) {
  if (auto* var = dynamic_cast<const ConditionNode_Variable*>(condition)) return var->name == name;
  if (auto* has = dynamic_cast<const ConditionNode_Item*>(condition)) return has->itemID == name;
  return condition && std::ranges::any_of(condition->inNodes(), [&](Node* part) { return DependsOn(part, name); });
}

bool ContinuesInSameStep(const Node* node) {
  if (IsAnyOf<DelayNode>(node)) return node->GetInNode<FloatValueNode>(1)->value() < kMaxSameStepDelay;
  return IsAnyOf<StartNode, SwitchNode, IfNode, ExperienceNode, SubquestNode, DialogSwitchNode, DialogIfNode,
                 DialogBranchNode, DialogBranchIfNode, DialogEndNode>(node);
}

class ScriptLinter {
 public:
  explicit ScriptLinter(const Script& script) : m_script(script) {
    for (auto& [id, graph] : script.graphs)
      for (auto& node : graph->nodes()) Check(*node, *graph);
    for (auto& [id, graph] : script.graphs) {
      FirstLines lines;
      for (auto& node : graph->nodes() | std::views::reverse)  // the order in which threads start
        if (IsAnyOf<StartNode>(node.get())) CheckFirstLines(node.get(), lines);
    }
  }

  std::vector<ScriptMistake> found;

 private:
  struct FirstLines {
    std::map<std::string_view, const Node*> bySpeaker;
    DialogNode::SeenNodes seen;
  };

  int LineOf(const Node& node) const { return *m_script.lineNumbers.Get(node.nodeID); }

  void Check(const Node& node, const QuestSystem& graph) {
    if (auto* loopedSpeech = dynamic_cast<const DialogOneSpeechLoopedNode*>(&node))
      CheckLoopedSpeech(*loopedSpeech, graph);
    std::string_view changed = ChangedBy(node);
    if (changed.empty()) return;

    bool isQuestItem = changed.starts_with("item_quest_");
    if (IsAnyOf<DialogTakeItemNode>(&node) && isQuestItem)
      found.emplace_back(LineOf(node), "expected \"take\": a quest item is in no backpack");
    if (IsAnyOf<TakeQuestItemNode>(&node) && !isQuestItem)
      found.emplace_back(LineOf(node), "expected a quest item: others are taken by \"pay\", in a talk");
    DialogNode::SeenNodes seen;
    CheckSameStep(node.GetInNode(0), node, seen);
  }

  // Reports conditions that are read in the same step as the change that they ask about: a change is an event, and the
  // game handles it only after the step.
  void CheckSameStep(const Node* node, const Node& change, DialogNode::SeenNodes& seen) {
    if (!ContinuesInSameStep(node) || !seen.insert(node).second) return;
    if (auto* condition = node->GetInNode<ConditionNode>(1); DependsOn(condition, ChangedBy(change)))
      found.emplace_back(
          LineOf(*condition),
          fmt::format("expected a line that waits between line {} and this one: \"{}\" hasn't changed yet",
                      LineOf(change), ChangedBy(change)));
    for (const Node* next : node->outNodes()) CheckSameStep(next, change, seen);
    if (auto* run = dynamic_cast<const SubquestNode*>(node))
      for (auto& inner : (*m_script.graphs.Get(run->subquestID))->nodes())
        if (IsAnyOf<StartNode>(inner.get())) CheckSameStep(inner.get(), change, seen);
  }

  // Reports an NPC who mutters in one graph and talks in another. A new line ends the muttering only in its own graph;
  // after a load, the muttering may hide a line of another graph.
  void CheckLoopedSpeech(const DialogOneSpeechLoopedNode& loopedSpeech, const QuestSystem& own) {
    auto isOfNPC = [&](const std::shared_ptr<Node>& node) { return SpeakerOf(node.get()) == loopedSpeech.npcID; };
    for (auto& [id, graph] : m_script.graphs) {
      auto other = std::ranges::find_if(graph->nodes(), isOfNPC);
      if (graph.get() == &own || other == graph->nodes().end()) continue;
      found.emplace_back(
          LineOf(loopedSpeech),
          fmt::format("expected all lines of {}, who mutters, in one quest or subquest, found line {} in "
                      "another",
                      loopedSpeech.npcID, LineOf(**other)));
      return;
    }
  }

  // Reports a thread that begins by waiting for a talk with an NPC to whom another thread gives something else to say
  // at the same time: an NPC offers only the last of them, and the thread of the other one would end unheard.
  void CheckFirstLines(const Node* node, FirstLines& lines) {
    if (!node || !lines.seen.insert(node).second) return;
    if (std::string_view speaker = SpeakerOf(node); !speaker.empty()) {
      const Node* replaced = std::exchange(lines.bySpeaker[speaker], node);
      if (replaced && !IsAnyOf<DialogOneSpeechLoopedNode>(replaced))
        found.emplace_back(LineOf(*replaced),
                           fmt::format("expected {} to begin with one thing to say, found line {} as well: this thread "
                                       "would end unheard",
                                       speaker, LineOf(*node)));
    } else if (ContinuesInSameStep(node) && !IsAnyOf<IfNode>(node)) {
      for (const Node* next : node->outNodes()) CheckFirstLines(next, lines);
    }
  }

  const Script& m_script;
};

}  // namespace

std::vector<ScriptMistake> LintScript(const Script& script) {
  return ScriptLinter(script).found;
}

}  // namespace rpg::questsystem
