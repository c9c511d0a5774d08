/*
 * Checks quest conditions one by one: whether they hold, how far along they are and which object
 * they point at. Most are written in the script language, started through the fixture and then
 * asked directly, while the graph itself waits elsewhere. Answers about the state of the world
 * come from callbacks and item counts set by the test; event conditions learn theirs from events
 * that are sent and then settled. The last two tests read a task before and after its update, and
 * load condition nodes that have no data.
 */
#include "game/events/fights.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "quest_kit.h"
#include "quests/nodes/condition_nodes.h"
#include "quests/nodes/task_nodes.h"

namespace quests {
namespace {

class ConditionsTest : public GraphTest {
 protected:
  // Bound and listening, but not asked by the graph.
  ConditionNode& Written(std::string_view condition) {
    // The first wait holds the thread at c.1, since no test here sends an event called never. The
    // condition of the second wait gets the id c.2.if. The returned reference points into the
    // current graph, so fetch the node again after another Play or a Reload.
    Play(fmt::format("c:\n  wait event never\n  wait {}", condition));
    return node<ConditionNode>("c.2.if");
  }
};

TEST_F(ConditionsTest, QuestConditionsMatchCurrentGameState) {
  using Text = std::string_view;
  // The progress values build on these two pieces: 2 of 8 gives 0.25, and its inversion 1 - 0.25 =
  // 0.75. The conjunction with three parts averages them: (1 + 0 + 2/4) / 3 = 0.5.
  items["wood"] = 2;
  callbacks->gameMode = rpg::game::GameMode::Couch;
  callbacks->getVariable = [](Text name) { return name == "forge" ? "lit" : ""; };
  callbacks->isItemEquipped = [](Text id) { return id == "hood"; };
  callbacks->getSMState = [](Text loid) { return loid == "cage" ? "shut" : ""; };
  callbacks->inTrigger = [](Text trigger, Text loid) { return trigger == "plate" && loid == "box"; };
  callbacks->inTriggerItemType = [](Text trigger, Text item) { return trigger == "plate" && item == "crate"; };
  callbacks->isInHand = [](Text loid) { return loid == "keg"; };
  // The predicate is tried on one name, big_box_7. The pattern box_\d is found in its middle,
  // while ^box fails because the name starts with big, so patterns are searched for and need not
  // match the whole name.
  callbacks->inTriggerRegex = [](Text trigger, auto& pattern) { return trigger == "plate" && pattern("big_box_7"); };

  // Holding and progress are separate answers. With two pieces, "> 2" is false at progress 1, and
  // "<= 2" is true at progress 0. A pointer left out of a row means that an empty id is expected.
  struct {
    const char* condition;
    bool holds;
    float progress;
    const char* pointer = "";
  } cases[] = {
      {"has wood", true, 1},
      {"has wood 8", false, 0.25f},
      {"has wood > 2", false, 1},
      {"has wood > 1", true, 1},
      {"has wood < 2", false, 0},
      {"has wood <= 2", true, 0},
      {"has wood = 2", true, 0},
      {"has wood = 1", false, 0},
      {"has stone >= 0", true, 1},
      {"has stone > 0", false, 0},
      {"wears hood", true, 1},
      {"wears hat", false, 0},
      {"var forge = lit", true, 1},
      {"var forge = Lit", false, 0},
      {"var unset = \"\"", true, 1},
      {"mode Couch", true, 1},
      {"mode Single", false, 0},
      {"state cage = shut", true, 1, "cage"},
      {"inside plate box", true, 1, "box"},
      {"inside box plate", false, 0, "plate"},
      {"inside plate hero", false, 0, "plate"},
      {"inside plate keg", false, 0, "plate"},
      {"holds plate crate", true, 1, "plate"},
      {"matches plate \"box_\\d\"", true, 1},
      {"matches plate \"^box\"", false, 0},
      {"after 0", true, 1},
      {"after 2", false, 0},
      {"not has wood 8", true, 0.75f},
      {"not dead wolf", true, 1, "wolf"},
      {"all(inside plate box, dead wolf, has wood 4)", false, 0.5f, "wolf"},
      {"all(inside plate box, has wood)", true, 1},
      {"any(has wood, used lever)", true, 1, "lever"},
      {"any(has wood 4, not has wood)", false, 0},
  };
  // Exact comparison of the floats works because 0.25, 0.5 and 0.75 have exact binary forms.
  for (auto [text, holds, progress, pointer] : cases) {
    ConditionNode& condition = Written(text);
    EXPECT_EQ(condition.conditionResult(), holds) << text;
    // Consuming comes before progress and pointer are read, so the expected values must survive
    // it.
    EXPECT_EQ(condition.ConsumeResult(), holds) << text;
    EXPECT_EQ(condition.conditionResultRelative(), progress) << text;
    EXPECT_EQ(condition.objectPointerID(), pointer) << text;
  }
}

TEST_F(ConditionsTest, QuestConditionBecomesTrueAfterMatchingEvent) {
  using Send = void (*)(std::string_view id);
  // Shared by "used it" and "uses it", which react to the same event and differ only in whether
  // the result outlives a reload.
  Send use = [](std::string_view id) { TQEvents::SendM2A_Interacted(id, "hero1"); };
  struct {
    const char* condition;
    Send send;
    bool saved;
  } cases[] = {
      {"dead it", [](std::string_view id) { TQEvents::SendS2S_Dead(id, rpg::game::DamageType::Hit); }, true},
      {"picked it", [](std::string_view id) { TQEvents::SendM2A_ItemPicked("hero1", id); }, true},
      {"used it", use, true},
      {"uses it", use, false},
      {"state cage = it", [](std::string_view id) { TQEvents::SendM2A_SMStateSet("cage", id); }, false},
      {"leaving it", &TQEvents::SendM2A_OnLocationExit, false},
      {"event it", &TQEvents::SendM2M_QuestEvent, false},
      {"arrived", [](std::string_view id) { id == "it" ? TQEvents::SendM2A_OnLocationEnter() : void(); }, false},
  };
  for (auto [text, send, saved] : cases) {
    ConditionNode& condition = Written(text);
    // An event with another id, then an event of another kind with the right id, must both leave
    // the condition false. For "arrived", which takes no id, the sender does nothing on "other".
    send("other");
    TQEvents::SendM2A_Activate("it", true);
    Settle();
    EXPECT_FALSE(condition.conditionResult()) << text;
    send("it");
    Settle();
    EXPECT_TRUE(condition.conditionResult()) << text;
    Reload();
    // Reload has replaced the graph, so the node is looked up anew instead of using the old
    // reference.
    EXPECT_EQ(node<ConditionNode>("c.2.if").conditionResult(), saved) << text;
  }

  // Both exits are delivered in one go, and the later one decides: leaving "other" cancels the
  // earlier exit from "it".
  ConditionNode& leaving = Written("leaving it");
  for (auto to : {"it", "other"}) TQEvents::SendM2A_OnLocationExit(to);
  Settle();
  EXPECT_FALSE(leaving.conditionResult());
}

TEST_F(ConditionsTest, ReadingTaskProgressDoesNotConsumeItsEvent) {
  Play("q:\n  quest\n    task \"Ring\": all(uses bell, not dead wolf)");
  // This step delivers events without updating the graph, so the bell reaches its condition but
  // the task can't consume it until the explicit Update below.
  party[0].step = [](float) { rpg::game::GameEvents::SendAllEvents(); };
  TQEvents::SendM2A_Interacted("bell", "hero1");
  Settle();
  auto& task = node<TaskNode>("q.2");
  // If reading used up the event, the second round would find the task incomplete.
  for (int frame = 0; frame < 2; ++frame) {
    EXPECT_TRUE(task.complete());
    EXPECT_EQ(task.progress(), 1);
    EXPECT_EQ(task.objectPointerID(), "");
  }
  graph->Update(0);
  EXPECT_TRUE(task.passed);
  // The update has consumed the bell, so that part of the conjunction no longer holds, while the
  // task stays passed.
  EXPECT_FALSE(node<ConditionNode>("q.2.if.1").ConsumeResult());
}

TEST_F(ConditionsTest, ConditionsWithoutDataAreFalseExceptConjunction) {
  // The callbacks agree to whatever they are asked, so a false result must come from the missing
  // data and not from the game's answer.
  callbacks->isItemEquipped = [](auto) { return true; };
  callbacks->inTrigger = callbacks->inTriggerItemType = [](auto, auto) { return true; };
  callbacks->inTriggerRegex = [](auto, auto&) { return true; };
  for (std::string kind : {"ConditionDisjunctionNode", "ConditionInvertNode", "ConditionNode_Item",
                           "ConditionNode_ItemEquipped", "ConditionNode_ObjectTrigger", "ConditionNode_Variable",
                           "ConditionNode_ObjectTriggerItemType", "ConditionConjunctionNode"}) {
    Load({N(kind, "c", "", "")});
    // A conjunction without parts holds because no part fails; a disjunction without parts has
    // none that could make it true.
    bool holds = kind == "ConditionConjunctionNode";
    EXPECT_EQ(node<ConditionNode>("c").conditionResult(), holds) << kind;
    EXPECT_EQ(node<ConditionNode>("c").conditionResultRelative(), holds) << kind;
  }
  // The bracket in the pattern is never closed, so it is not a valid regular expression. The
  // condition must be false although the callback would say yes, with one error logged.
  Load({N("ConditionNode_ObjectTriggerRegex", "c", "", "", R"("triggerID":"plate","pattern":"box_[")")});
  EXPECT_FALSE(node<ConditionNode>("c").conditionResult());
  EXPECT_EQ(log.errors().size(), 1u);
}

}  // namespace
}  // namespace quests
