/*
 * Checks a journal in which locations hold characters, and these hold conversations and tasks. The
 * GetCreate methods add what is missing, whereas changing the state of tasks only touches what
 * exists. A task points to its conversation by index, so adding, trimming and loading must keep
 * these indices right. Saved texts are compared whole, including the order of entries.
 */
#include "game/journal.h"

#include "foundation/record_json.h"
#include "kit/kit.h"
#include "runtime/core/json_limits.h"

namespace {

using rpg::game::Journal;
using State = Journal::Task::TaskState;

class JournalTest : public kit::PeerTest {
 protected:
  // Must stay above smith, whose initialiser uses it; members are initialised in the order of
  // their declaration.
  Journal journal;
  std::shared_ptr<Journal::NPC> smith = journal.GetCreateLocation("level_camp")->GetCreateNPC("npc_smith");
};

TEST_F(JournalTest, SavedEntriesKeepOrderOfCreation) {
  // An index of -1 means that no conversation belongs to the task, so it can be added before the
  // first one. It is written out, while the index 0 of "ore" is left out.
  smith->AddTask("early", -1, "d_early");
  auto first = smith->CreateConversation();
  smith->AddTask("ore", 0, "d_ore");
  smith->CreateConversation("Ann");
  smith->AddTask("coal", 1, "d_coal");
  first->AddSpeech({.hero = true, .speech = "s_hello"});  // a dialogue holds on to its conversation
  first->AddSpeech({.speech = "s_welcome"});
  // Added after level_camp, it must also be saved after it, so the entries are not sorted by name.
  journal.GetCreateLocation("level_bay");
  journal.GetCreateLocation("level_camp")->GetCreateNPC("npc_cook");
  journal.SetTaskState("level_camp", "npc_smith", "coal", State::Complete);

  const std::string text =
      R"({"locations":{"level_camp":{"npcs":{"npc_smith":{)"
      R"("conversations":[{"speeches":[{"h":true,"s":"s_hello"},{"s":"s_welcome"}]},{"speeches":[],"heroName":"Ann"}],)"
      R"("tasks":{"early":{"ci":-1,"d":"d_early"},"ore":{"d":"d_ore"},"coal":{"ci":1,"ts":1,"d":"d_coal"}}},)"
      R"("npc_cook":{"conversations":[],"tasks":{}}}},"level_bay":{"npcs":{}}}})";
  EXPECT_EQ(vald::ToJSON(journal), text);
  EXPECT_EQ(vald::ToJSON(vald::FromJSON<Journal>(text)), text);
}

TEST_F(JournalTest, SameTaskIsAddedOnlyOnce) {
  // Conversation 0 does not exist yet, so the task is refused and its ID remains free for later.
  EXPECT_FALSE(smith->AddTask("ore", 0, "too early"));
  smith->CreateConversation();
  EXPECT_FALSE(smith->AddTask("", 0, "no id"));
  auto task = smith->AddTask("ore", 0, "first");
  EXPECT_FALSE(smith->AddTask("ore", 0, "second"));
  ASSERT_EQ(smith->tasks.size(), 1u);
  EXPECT_EQ(smith->GetTask("ore"), task);
  EXPECT_EQ(task->descriptionID, "first");
}

TEST_F(JournalTest, ClosingTasksAffectsOnlyOneCharacterInOneLocation) {
  auto ore = smith->AddTask("ore", -1, "d");
  auto coal = smith->AddTask("coal", -1, "d");
  // Shares the task ID and the location but not the character; the next task shares the
  // character's ID but not the location.
  auto cooks = journal.GetLocation("level_camp")->GetCreateNPC("npc_cook")->AddTask("ore", -1, "d");
  auto elsewhere = journal.GetCreateLocation("level_bay")->GetCreateNPC("npc_smith")->AddTask("ore", -1, "d");
  journal.SetAllTasksState("level_camp", "npc_smith", State::Closed);
  EXPECT_EQ(ore->taskState, State::Closed);
  EXPECT_EQ(coal->taskState, State::Closed);
  EXPECT_EQ(cooks->taskState, State::Active);
  EXPECT_EQ(elsewhere->taskState, State::Active);
}

TEST_F(JournalTest, UnknownOrEmptyIdsChangeNothing) {
  smith->AddTask("ore", -1, "d");
  std::string before = vald::ToJSON(journal);
  // An ID that is not found must not create an entry either, which the final comparison of the
  // whole text would show.
  for (const char* id : {"", "unknown"}) {
    journal.SetTaskState(id, "npc_smith", "ore", State::Closed);
    journal.SetTaskState("level_camp", id, "ore", State::Closed);
    journal.SetTaskState("level_camp", "npc_smith", id, State::Closed);
    journal.SetAllTasksState(id, "npc_smith", State::Closed);
    journal.SetAllTasksState("level_camp", id, State::Closed);
  }
  EXPECT_FALSE(journal.GetCreateLocation(""));
  EXPECT_FALSE(journal.GetLocation("level_camp")->GetCreateNPC(""));
  EXPECT_EQ(vald::ToJSON(journal), before);
}

TEST_F(JournalTest, EndlessDialoguesAreTrimmedToFitSave) {
  auto talk = [&](const char* npcID, const std::string& line, int speeches) {
    auto conversation = journal.StartConversation("level_camp", npcID, "Ann");
    for (int i = 0; i < speeches; ++i) conversation->AddSpeech({.hero = true, .speech = line});
  };
  // Finds the speech through the task's index. If trimming removed older conversations without
  // moving the index, this would give another line, or at() would throw.
  auto givenIn = [&](const char* taskID) {
    return smith->conversations.at(smith->GetTask(taskID)->conversationIndex)->speeches[0].speech;
  };
  // The limit counts the JSON values of the whole journal, not its characters.
  auto fitsWithRoomToSpare = [&] { return !rt::HoldsMoreValuesThan(15000, vald::ToJSON(journal)); };

  talk("npc_cook", "soup", 3);
  for (const char* news : {"ore", "coal", "iron"}) {
    talk("npc_smith", news, 2);
    smith->AddTask(news, smith->conversationCount() - 1, "d");
    // 500 conversations of 8 speeches after each piece of news make 12000 speeches, far more than
    // fit. Those that a task points to must survive while others go.
    for (int i = 0; i < 500; ++i) talk("npc_smith", "not yet", 8);
  }
  EXPECT_TRUE(fitsWithRoomToSpare());
  for (const char* news : {"ore", "coal", "iron"}) EXPECT_EQ(givenIn(news), news);
  // The cook's only conversation is older than the smith's but is kept.
  EXPECT_EQ(journal.GetLocation("level_camp")->GetNPC("npc_cook")->conversationCount(), 1);

  // Now the texts differ and the last conversation alone exceeds the limit, so even conversations
  // with tasks may be given up.
  for (int i = 0; i < 100; ++i) talk("npc_smith", "never the same " + std::to_string(i), 100);
  talk("npc_smith", "without end", 10000);
  EXPECT_TRUE(fitsWithRoomToSpare());
  // The task itself stays when its conversation is trimmed; its index becomes -1, as for a task
  // that never had one.
  EXPECT_EQ(smith->GetTask("ore")->conversationIndex, -1);
}

TEST_F(JournalTest, NullsInSaveAreDropped) {
  auto loaded = vald::FromJSON<Journal>(
      R"({"locations":{"a":null,"b":{"npcs":{"c":null,"d":{"conversations":[null],"tasks":{"e":null,"f":{}}}}}}})");
  // Passes over the entries that were null and would fail on one that had been kept.
  loaded->SetAllTasksState("b", "d", State::Closed);
  // A null conversation becomes an empty one and is not removed, which keeps the indices of later
  // conversations valid. Null locations, characters and tasks are found by name and can be
  // dropped.
  EXPECT_EQ(vald::ToJSON(loaded),
            R"({"locations":{"b":{"npcs":{"d":{"conversations":[{"speeches":[]}],"tasks":{"f":{"ts":2}}}}}}})");
}

}  // namespace
