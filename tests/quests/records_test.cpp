/*
 * Guards the stored form of graphs and of their saved state. Two tests compare written JSON with
 * fixed texts character by character, so a changed member name, order or default shows up. The
 * others feed in data that does not fit: duplicate or unknown ids, broken nodes, ports that don't
 * exist, and subquests that are absent or contain themselves. A broken node rejects its graph,
 * while the other cases still give a graph that works, some with a line in the log.
 */
#include "foundation/record_json.h"
#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "quest_kit.h"
#include "quests/nodes/effect_nodes.h"
#include "quests/nodes/flow_nodes.h"

namespace quests {
namespace {

using QuestRecordsTest = GraphTest;

TEST_F(QuestRecordsTest, GraphFormatNeverChanges) {
  // The sample includes empty ports, written as null to keep their place, flags, a number that
  // must stay 2.0, and a value node linked into a delay. Stored graphs depend on this text, so a
  // mismatch means that the format has changed.
  constexpr std::string_view kGolden =
      R"({"m_nodes":[{"$type":"rpg.questsystem.StartNode, thornquill","nodeID":"s","in":[],"out":["q"]},)"
      R"({"$type":"rpg.questsystem.QuestNode, thornquill","nodeID":"q","in":["s"],"out":["d","t",null,null],)"
      R"("pointer":true,"arrow":true,"notJournal":true,"description":"wood","npcToPassID":"smith"},)"
      R"({"$type":"rpg.questsystem.TaskNode_Condition, thornquill","nodeID":"t","in":["q","c"],"out":[],)"
      R"("taskDescriptionID":"text"},)"
      R"({"$type":"rpg.questsystem.ConditionNode_Item, thornquill","nodeID":"c","in":[],"out":["t"],)"
      R"("itemID":"item_wood","amount":3,"compOp":1},)"
      R"({"$type":"rpg.questsystem.DelayNode, thornquill","nodeID":"d","in":["q","f"],"out":["o"]},)"
      R"({"$type":"rpg.questsystem.FloatValueNode_Constant, thornquill","nodeID":"f","in":[],"out":["d"],"fvalue":2.0},)"
      R"({"$type":"rpg.questsystem.DialogOneSpeechLoopedNode, thornquill","nodeID":"o","in":["d"],"out":[null],)"
      R"("speechID":"line","hero":true,"npcID":"smith"}]})";
  EXPECT_EQ(vald::ToJSON(vald::FromJSON<QuestSystem>(kGolden)), kGolden);
}

TEST_F(QuestRecordsTest, StateFormatNeverChanges) {
  graphs["sub"] = Graph({N("StartNode", "s2", "", "w"), N("TriggerNode", "w", "s2 picked", "-"),
                         N("ConditionNode_ObjectPicked", "picked", "", "w", R"("objectID":"key")")});
  // The second port of the fan is empty, so the ports taken are 0, 2 and 3. The conditions "dead"
  // and "used" are linked to nothing, yet they have to listen and save what they saw.
  Load({N("StartNode", "s", "", "fan"), N("SwitchNode", "fan", "s", "secret - run open"),
        N("SecretFoundNode", "secret", "fan", ""), N("SubquestNode", "run", "fan", "", R"("subquestID":"sub")"),
        N("OpenLevelNode", "open", "fan", ""), N("ConditionNode_Death", "dead", "", "", R"("objectID":"wolf")"),
        N("ConditionNode_Interaction", "used", "", "", R"("objectID":"lever")")});
  TQEvents::SendS2S_Dead("wolf", rpg::game::DamageType::Hit);
  TQEvents::SendM2A_Interacted("lever", "hero1");
  Settle();

  // Values that still have their default are left out: "w" has an empty state and "picked" only
  // its type. The state of the subquest is nested in that of the node that runs it, with its own
  // current nodes.
  constexpr std::string_view kGolden =
      R"({"nodeStates":{"s":{"passed":true,"next":[0]},"fan":{"passed":true,"next":[0,2,3]},)"
      R"("secret":{"$type":"rpg.questsystem.SecretFoundNode+ThisNodeState, thornquill","found":true},)"
      R"("run":{"$type":"rpg.questsystem.SubquestNode+SubquestNodeState, thornquill","questState":{"nodeStates":{)"
      R"("s2":{"passed":true,"next":[0]},"w":{},)"
      R"("picked":{"$type":"rpg.questsystem.ConditionNode_ObjectPicked+ThisNodeState, thornquill"}},)"
      R"("currentNodes":["w"]}},"open":{"passed":true,"next":[]},)"
      R"("dead":{"$type":"rpg.questsystem.ConditionNode_Death+ThisNodeState, thornquill","dead":true},)"
      R"("used":{"$type":"rpg.questsystem.ConditionNode_Interaction+ThisNodeState, thornquill","interacted":true}},)"
      R"("currentNodes":["run"]})";
  EXPECT_EQ(vald::ToJSON(graph->GetState()), kGolden);
  EXPECT_EQ(Reload(), Texts());
  // Writing the state again after a load must neither lose nor add anything.
  EXPECT_EQ(vald::ToJSON(graph->GetState()), kGolden);
}

TEST_F(QuestRecordsTest, LinksUseFirstOfTwoNodesWithSameId) {
  // Two nodes are called twin, and nobody is not the id of any node.
  auto read = vald::FromJSON<QuestSystem>(Graph({N("IfNode", "if", "twin", "nobody twin twin"),
                                                 N("SwitchNode", "twin", "", ""), N("StartNode", "twin", "", "")}));
  Node &branch = *read->nodes()[0], *first = read->nodes()[1].get();
  // Both lists have the two places of an "if", whatever was stored: the absent second input is
  // filled with null and the third output is dropped. An unknown id becomes null in its own place,
  // so the other port does not move up.
  EXPECT_EQ(branch.inNodes(), (std::vector<Node*>{first, nullptr}));
  EXPECT_EQ(branch.outNodes(), (std::vector<Node*>{nullptr, first}));
  EXPECT_FALSE(branch.terminal());
  EXPECT_TRUE(first->terminal());
  // Written back, the links show the resolved ports and not the text that was read.
  EXPECT_NE(vald::ToJSON(read).find(R"("in":["twin",null],"out":[null,"twin"])"), std::string::npos);
}

TEST_F(QuestRecordsTest, BrokenGraphIsRejected) {
  // In turn: no node at all, a node without an id, a type that is only a base for conditions, and
  // a type that is not a node. One of them is enough to reject the graph.
  for (std::string node : {std::string("null"), std::string(R"({"$type":"rpg.questsystem.StartNode, x","in":[]})"),
                           N("ConditionNode", "abstract", "", ""), N("NodeState", "no node", "", "")}) {
    // Cleared for each case, so an earlier message can't satisfy the check.
    log.Clear();
    EXPECT_FALSE(vald::FromJSON<QuestSystem>(Graph({node}))) << node;
    EXPECT_TRUE(log.Has("FromJSON:")) << node;
  }
}

TEST_F(QuestRecordsTest, UnknownPartsOfStateAreIgnored) {
  // The fan has one port, so 8 and -1 lead nowhere. "gone" and "lost" are not in the graph, one
  // entry is null, and the fan is listed twice as current.
  Texts sent = Load({N("StartNode", "s", "", "fan"), N("SwitchNode", "fan", "s", "secret"),
                     N("SecretFoundNode", "secret", "fan", "")},
                    R"({"nodeStates":{"s":{"passed":true},"fan":{"passed":true,"next":[0,8,-1]},"gone":null,)"
                    R"("secret":{"passed":true}},"currentNodes":["gone","lost",null,"fan","fan"]})");
  // Sent once, although the fan is named twice.
  EXPECT_EQ(sent, Texts{"M2A_OnSecretFound -"});
  EXPECT_EQ(graph->GetNode("fan")->nextNodes, std::vector{0});
  // One line for the ports and one for all unknown ids together, where "gone" appears once though
  // both parts of the state name it.
  EXPECT_EQ(log.lines().size(), 2u);
  EXPECT_TRUE(log.Has("fan names a port") && log.Has("gone, lost"));
}

TEST_F(QuestRecordsTest, MissingOrRecursiveSubquestIsEmpty) {
  // Builds a graph that runs a subquest and, beside it, opens a level. The level event shows that
  // the graph around an empty subquest still works.
  auto running = [](std::string id, std::string subquest) {
    return Texts{N("StartNode", id + ".s", "", id + ".fan"), N("SwitchNode", id + ".fan", "", id + " " + id + ".open"),
                 N("SubquestNode", id, "", "", R"("subquestID":")" + subquest + '"'),
                 N("OpenLevelNode", id + ".open", "", "", R"("levelID":"level")")};
  };
  graphs["a"] = Graph(running("in_a", "ab"));
  // With "a" the chain is root, a, ab and then a again; with "nowhere" the innermost id has no
  // graph. Both must end there with one error.
  for (std::string innermost : {"a", "nowhere"}) {
    log.Clear();
    graphs["ab"] = Graph(running("in_ab", innermost));
    // One level is opened by each of root, a and ab, and none by the empty subquest inside ab.
    EXPECT_EQ(Load(running("root", "a")).size(), 3u);
    // The path lists the subquest ids from the outside in, without the main graph.
    EXPECT_EQ(node<Node>("in_ab").path, "a.ab");
    EXPECT_EQ(current(), Texts());
    EXPECT_EQ(log.errors().size(), 1u);
  }

  graphs["sub"] = Graph({N("StartNode", "s", "", "")});
  Load(running("root", "sub"));
  // The subquest disappears between saving and loading, so the saved state still holds an entry
  // for its node.
  graphs.erase("sub");
  log.Clear();
  Reload();
  EXPECT_EQ(log.lines().size(), 1u) << "and none more for the nodes of its state";
}

}  // namespace
}  // namespace quests
