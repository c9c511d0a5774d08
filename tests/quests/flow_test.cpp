/*
 * Runs whole quest scripts and checks what they send, where they stand and what survives a save.
 * The first tests step the graph by hand to see what a single update does; the later ones let the
 * party run until all is quiet. Several then reload, which starts a new graph from the saved
 * state, to tell what is remembered, such as finished tasks and reached subquests, from what
 * starts over, such as delays.
 */
#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "quest_kit.h"
#include "quests/nodes/flow_nodes.h"
#include "quests/nodes/task_nodes.h"

namespace quests {
namespace {

using QuestFlowTest = GraphTest;

TEST_F(QuestFlowTest, QuestActionsSendTheirEventsInOneStep) {
  // An empty step keeps the party from updating the graph, so all events below must come from the
  // one Update.
  party[0].step = [](float) {};
  Play(R"(
all:
  close smith
  achieve brave
  show door
  hide door
  give item_quest_key
  take item_quest_key
  use lever
  scene final1
  open level_woods
  cutscene dawn
  music #default
  point well
  signal camera_up
  set forge = "lit up"
  secret
  xp xp_talk
  state cage = open)");
  graph->Update(0);
  // Taken straight from the record, in the order of the script lines.
  EXPECT_EQ(party[0].TakeEvents(),
            (Texts{"M2A_CloseTasks all.1 smith", "M2A_CompleteAchievement - brave", "M2A_Activate door true",
                   "M2A_Activate door false", "M2A_GiveQuestItem all.5 item_quest_key",
                   "M2A_TakeQuestItem all.6 item_quest_key", "M2M_InteractQuest all.7 lever",
                   "M2M_LoadScene all.8 final1", "M2A_OpenLocation all.9 level_woods", "M2A_PlayCutscene all.10 dawn",
                   "M2A_PlayMusic all.11 #default", "M2A_TaskSetPointer - well", "M2A_DecorationEvent - camera_up",
                   "M2M_SetQuestVariable - {variable=forge value=lit up}", "M2A_OnSecretFound -",
                   "M2M_QuestAddExperience - xp_talk", "M2M_SMSetState cage open"}));
  EXPECT_EQ(current(), Texts());
}

TEST_F(QuestFlowTest, IncompleteQuestNodesDoNotStopQuest) {
  // The nodes lack their conditions and most of their data. The "if" goes to its second port, the
  // quest, because without a condition it does not hold.
  Texts sent =
      Load({N("StartNode", "s", "", "xp"), N("ExperienceNode", "xp", "", "delay"), N("DelayNode", "delay", "", "if"),
            N("IfNode", "if", "", "secret quest"), N("QuestNode", "quest", "", "fan task"),
            N("TaskNode_Interaction", "task", "quest", ""),
            N("SwitchNode", "fan", "", "wait music show state point close set"), N("TriggerNode", "wait", "", "secret"),
            N("SecretFoundNode", "secret", "", ""), N("PlayMusicNode", "music", "", ""),
            N("GameObjectActivationNode", "show", "", ""),
            N("InterStateMachineNode_SetState", "state", "", "", R"("objectID":"cage")"),
            N("PointerNode", "point", "", ""), N("CloseTasksNode", "close", "", ""), N("VariableNode", "set", "", "")});
  // The secret is not among these: neither the "if" nor the trigger without a condition may lead
  // to it. The trigger doesn't hold up the quest either, as no node stays current.
  EXPECT_EQ(sent, (Texts{"M2A_TaskSetPointer -", "M2A_CloseTasks close", "M2M_SetQuestVariable - {}"}));
  EXPECT_TRUE(node<Node>("music").passed);
  EXPECT_EQ(current(), Texts());
}

TEST_F(QuestFlowTest, QuestLoopRepeatsAtMostOncePerUpdate) {
  party[0].step = [](float) {};
  Play("spin:\n  signal tick\n  if not has item_wood\n    goto spin\n  signal done");
  // The condition stays true for as long as there is no wood, so following the goto within the
  // same update would not end. Each update therefore gives one tick.
  for (int step = 0; step < 3; ++step) {
    graph->Update(0);
    EXPECT_EQ(party[0].TakeEvents(), Texts{"M2A_DecorationEvent - tick"});
    EXPECT_EQ(graph->currentNodeCount(), 1);
  }
  items["item_wood"] = 1;
  graph->Update(0);
  EXPECT_EQ(party[0].TakeEvents().back(), "M2A_DecorationEvent - done");
  EXPECT_EQ(current(), Texts());
}

TEST_F(QuestFlowTest, DelaysCountGameTimeAndRestartAfterLoad) {
  Play("a:\n  sleep 1\n  signal slept\nb:\n  wait any(dead wolf, after 1.5)\n  signal waited");
  // Three frames make 0.75 seconds, short of both delays, and the reload discards them. After
  // three more, 1.5 seconds have been played, but only 0.75 count.
  party.Frames(3, 0.25f);
  EXPECT_EQ(Reload(), Texts());
  party.Frames(3, 0.25f);
  EXPECT_EQ(Settle(), Texts());
  // Now 1.25 seconds count since the load: enough for the sleep of 1, not for the wait of 1.5. One
  // more frame reaches exactly 1.5.
  party.Frames(2, 0.25f);
  EXPECT_EQ(Settle(), Texts{"M2A_DecorationEvent - slept"});
  party.Frames(1, 0.25f);
  EXPECT_EQ(Settle(), Texts{"M2A_DecorationEvent - waited"});
}

TEST_F(QuestFlowTest, ObjectStateIsSetOnlyWhenItDiffers) {
  Play("loop:\n  wait uses lever\n  state cage = open\n  secret\n  goto loop");
  // Drops the record of the test's own event before settling, so the result holds only what the
  // graph sends in reply.
  auto pull = [&] {
    TQEvents::SendM2A_Interacted("lever", "hero1");
    party[0].TakeEvents();
    return Settle();
  };
  EXPECT_EQ(pull(), (Texts{"M2M_SMSetState cage open", "M2A_OnSecretFound -"}));
  // The cage was already set to open and the secret already found, so a second round has nothing
  // to send.
  EXPECT_EQ(pull(), Texts());
  // The object reports another state, so the next round has to set it again. The secret is still
  // not repeated.
  TQEvents::SendM2A_SMStateSet("cage", "shut");
  EXPECT_EQ(pull(), Texts{"M2M_SMSetState cage open"});
  Reload();
  // After a load the state last set is not known, so it is sent once more, while the found secret
  // is remembered.
  EXPECT_EQ(pull(), Texts{"M2M_SMSetState cage open"});
}

// Three graphs nested in each other. Their nodes are main.1 and main.2, down.1 and down.2, and
// hunt.1 for the quest with hunt.2 for its task.
constexpr std::string_view kSubquests = R"(
main:
  wait has item_wood
  run cellar
subquest cellar:
  down:
    signal began
    run rats
  subquest rats:
    hunt:
      quest
        task "Rats": dead rat)";

TEST_F(QuestFlowTest, ReachedSubquestContinuesAfterLoad) {
  Play(kSubquests);
  EXPECT_EQ(Reload(), Texts());
  EXPECT_EQ(current(), Texts{"main.1"});

  items["item_wood"] = 1;
  EXPECT_EQ(Settle(), (Texts{"M2A_DecorationEvent - began", "M2A_TaskGot hunt.2 t.hunt.2"}));
  // The open task is announced again after a load, but the signal that was already sent is not.
  EXPECT_EQ(Reload(), Texts{"M2A_TaskGot hunt.2 t.hunt.2"});
  // One current node for each level, the outermost first.
  EXPECT_EQ(current(), (Texts{"main.2", "down.2", "hunt.1"}));
  // GetNode looks only in the outer graph, while the fixture's node() also searches the subquests.
  EXPECT_FALSE(graph->GetNode("hunt.1"));
  EXPECT_TRUE(graph->IsCurrentNode(&node<QuestNode>("hunt.1")));
  EXPECT_FALSE(graph->IsCurrentNode(&node<TaskNode>("hunt.2")));

  TQEvents::SendS2S_Dead("rat", rpg::game::DamageType::Hit);
  Settle();
  EXPECT_EQ(Reload(), Texts());
  EXPECT_EQ(current(), Texts());
}

TEST_F(QuestFlowTest, SubquestContinuesAtNodeSetBySavePatch) {
  Play(kSubquests);
  auto state = graph->GetState();
  // The outer graph still waits at main.1, but the state of the subquest already exists and can be
  // edited. The test calls Init itself because Reload would save the graph afresh and lose the
  // edit.
  dynamic_cast<SubquestNode::SubquestNodeState&>(*state->nodeStates["main.2"]).questState->currentNodes = {"down.2"};
  graph = callbacks->loadQuestCallback("");
  graph->Init(state.get(), callbacks);
  EXPECT_TRUE(graph->IsCurrentNode(&node<Node>("down.2")));
}

TEST_F(QuestFlowTest, FinishedTaskStaysFinishedAfterLoad) {
  EXPECT_EQ(Play(R"(
q:
  quest smith
    task "Wood": has item_wood 4
    task "Anvil": use anvil
    task "Lever": use lever
  signal done)"),
            (Texts{"M2A_TaskGot q.2 t.q.2", "M2A_TaskGot q.3 t.q.3", "M2A_TaskGot q.4 t.q.4"}));
  items["item_wood"] = 1;
  // Progress is read live from the item count, 1 of 4, without an update in between.
  EXPECT_EQ(node<TaskNode>("q.2").progress(), 0.25f);
  items["item_wood"] = 4;
  EXPECT_TRUE(node<TaskNode>("q.2").complete());  // before its update
  TQEvents::SendM2A_Interacted("anvil", "hero1");
  // The second use must not complete the task twice.
  TQEvents::SendM2A_Interacted("anvil", "hero1");
  EXPECT_EQ(Only("M2A_Task", Settle()), (Texts{"M2A_TaskComplete q.2 t.q.2", "M2A_TaskComplete q.3 t.q.3"}));

  // Taking the wood away shows that the finished task rests on the saved state and not on its
  // condition.
  items.clear();
  EXPECT_EQ(Reload(), Texts{"M2A_TaskGot q.4 t.q.4"});
  EXPECT_FALSE(node<QuestNode>("q.1").complete());
  EXPECT_EQ(node<TaskNode>("q.4").objectPointerID(), "lever");

  // The lever was used without the graph seeing the event. After the load the callback tells it,
  // so the task is announced and completed in one go.
  callbacks->isInteracted = [](std::string_view loid) { return loid == "lever"; };
  EXPECT_EQ(Reload(), (Texts{"M2A_TaskGot q.4 t.q.4", "M2A_TaskComplete q.4 t.q.4", "M2A_DecorationEvent - done"}));
  EXPECT_TRUE(node<QuestNode>("q.1").complete());
}

TEST_F(QuestFlowTest, TaskFailsWhenGuardedObjectIsDestroyed) {
  const std::string script = "q:\n  quest\n    task \"Guard it\" lectern: any(dead lectern, dead wolf)";
  // Both deaths fulfil the condition, but the lectern is also the object named by the task. Its
  // death closes the task without a text id, which marks the failure.
  for (auto [fallen, end] : {std::pair{"wolf", "M2A_TaskComplete q.2 t.q.2"}, {"lectern", "M2A_TaskComplete q.2"}}) {
    Play(script);
    TQEvents::SendS2S_Dead(fallen, rpg::game::DamageType::Hit);
    EXPECT_EQ(Only("M2A_Task", Settle()), Texts{end});
  }
}

TEST_F(QuestFlowTest, CompletedQuestSendsNoEventsWhenReachedAgain) {
  items["item_wood"] = 1;
  Play("q:\n  quest\n    task \"Wood\": has item_wood\n  signal done\n  wait uses lever\n  goto q");
  // Without the wood the task could not be fulfilled again, so passing the quest a second time
  // depends on its being remembered.
  items.clear();
  TQEvents::SendM2A_Interacted("lever", "hero1");
  // The lever event is listed because nothing dropped it before settling. No task event follows,
  // though the signal after the quest is sent again.
  EXPECT_EQ(Settle(), (Texts{"M2A_Interacted lever hero1", "M2A_DecorationEvent - done"}));
}

}  // namespace
}  // namespace quests
