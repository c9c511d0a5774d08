/*
 * Plays one scripted errand to its end and checks that the outcome is the same when played
 * straight through, when saved and loaded after any number of steps, and when played by a guest.
 * Each Act first reads the master's new events, then does one thing: go on with a talk, open one
 * that is wanted, or do the next errand. It is repeated until it returns false, and ExpectTheEnd
 * then compares the result. The state of the talk is known only from events, so Restart forgets it
 * and lets the loaded game announce it again.
 */
#include <regex>

#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/journal.h"
#include "model_kit.h"
#include "quests/script/script.h"

// A whole errand, played through the model by somebody who sees nothing but its events.
namespace model_test {
namespace {

constexpr std::string_view kScript = R"(
errand:
  talk smith !
    npc: Someone has filed my ring.
    ask all: Will you look?
      answer: Where?
        npc: Under R.
        again
      answer: What for?
        set curious = true
        again
      leave: I'll look.
  run den
  mutter smith: Under R, I said.
  quest smith
    task "Fetch wood" as wood: has item_wood 2
    task "Light the torch" as light: use torch
  talk smith !
    if var curious = true
      npc: Now you know.
    gift item_quest_ring
  close smith
  xp xp_small
  open level_gate
subquest den:
  hunt:
    wait dead wolf
    secret
    set wolf = gone
)";

class Errand : public ModelTest {
 public:
  explicit Errand(int peers = 1) : ModelTest(peers, peers > 1 ? GameMode::Coop : GameMode::Single) {
    for (auto& [id, graph] : rpg::questsystem::Script::Translate("level_woods", kScript).graphs)
      quests->Save(id.empty() ? "level_woods" : "level_woods." + id, graph);
    OnEach([&] { Travel("level_woods"); });
    // The last peer is the player: ann when alone, bob when there are two. Later calls act on this
    // peer unless they go through party[0].
    On(peers - 1);
    m_heroID = game().firstHeroID();
  }

  // One thing that a player does. False when there is nothing left.
  bool Act() {
    Watch();
    // The line is emptied as it is sent, since Watch stores a new one only when none is kept.
    if (m_talking) TQEvents::SendA2M_NextDialog(std::exchange(m_line, {}), m_heroID);
    else if (std::exchange(m_wanted, false)) OpenTalk();
    else if (m_errands.empty()) return false;
    else DoErrand();
    Wait(1);
    return true;
  }

  void Restart() {
    // Uses up the events of the old game first, so that none of them is taken for news from the
    // loaded one.
    Watch();
    m_talking = m_wanted = false;
    m_line.clear();
    SaveAndRestart();
    for (const std::string& line : TakeLog())
      EXPECT_TRUE(line == "detected save on dialog" || line.starts_with("preplacing node")) << line;
  }

  void ExpectTheEnd() {
    EXPECT_FALSE(m_talking);
    EXPECT_EQ(game().gameVariables()->GetLevelFoundSecrets("level_woods"), 1);
    On(0);
    EXPECT_EQ(game().gameVariables()->GetGlobalQuestVariable("wolf"), "gone");
    EXPECT_EQ(game().gameVariables()->GetGlobalQuestVariable("curious"), "true");
    EXPECT_EQ(game().questSystem()->currentNodeCount(), 0);  // a joiner knows no variables, and takes another way
    OnEach([&] {
      EXPECT_EQ(game().questGameItems(), Lines{"item_quest_ring"});
      EXPECT_TRUE(game().gameVariables()->IsLevelOpen("level_gate"));
      EXPECT_EQ(hero(m_heroID).levelExperience(), 10 + 100 + 60);  // the wolf, the secret, the errand
      auto smith = game().journal()->GetLocation("level_woods")->GetNPC("npc_smith");
      ASSERT_EQ(smith->tasks.size(), 2u);
      for (auto& [id, task] : smith->tasks) EXPECT_EQ(task->taskState, Journal::Task::TaskState::Closed) << id;
    });
  }

 private:
  // The tests below create Errand as a plain object, so the framework never runs this, but the
  // class would be abstract without it.
  void TestBody() override {}

  // Goes by the master's events, as the sign over the smith and the box do. Of several answers it takes the first.
  void Watch() {
    static const std::regex kNode("(?:node|sender)ID=([^ }]+)");
    for (const std::string& event : party[0].TakeEvents()) {
      std::smatch node;
      std::regex_search(event, node, kNode);
      if (event.starts_with("M2A_DialogAvailable")) m_offered = node[1];
      if (event.starts_with("M2A_DialogNeedTalk")) m_wanted = true;
      if (event.starts_with("M2A_DialogEnd")) m_talking = false;
      // The first line offered is kept and later ones are passed over until it has been sent.
      // Lines with "branch=" are not taken.
      if (event.starts_with("M2A_DialogSetSpeech") && m_line.empty() && event.find("branch=") == event.npos)
        m_line = node[1];
    }
  }

  void OpenTalk() {
    party[0].Do([&] { TQEvents::SendM2M_StartDialog({.heroID = m_heroID, .npcID = "smith", .senderID = m_offered}); });
    m_talking = true;
    m_line = m_offered;
  }

  void DoErrand() {
    // Works from the back of the list: wood, burn, wolf, torch. The wood is thus gone again before
    // the quest closes, and its task has to stay done.
    std::string errand = m_errands.back();
    m_errands.pop_back();
    if (errand == "wolf") Hit(m_heroID, "wolf", 20);
    if (errand == "torch") TQEvents::SendA2M_Interact(m_heroID, "torch");
    // Into the master's backpack, which is the one that counts outside a talk; and used up before the quest is over.
    party[0].Do([&] {
      if (errand == "wood")
        TQEvents::SendM2P_PutToBackpack("ann",
                                        TQEvents::PutToBackpackParams::Create(kMain, Make("item_wood"), 2, false));
      if (errand == "burn")
        TQEvents::SendM2P_TakeFromBackpack("ann", {.type = kMain, .entityID = "item_wood", .amount = 2});
    });
  }

  std::string m_heroID, m_offered, m_line;
  bool m_wanted = false, m_talking = false;
  Lines m_errands{"torch", "wolf", "burn", "wood"};
};

TEST(WholeQuestTest, HasSameEndingAfterSaveAndLoadAtAnyStep) {
  int steps = 0;
  {
    Errand straight;
    while (steps < 50 && straight.Act()) ++steps;
    straight.ExpectTheEnd();
  }
  // Pins the length of the errand, so that the loop below loads after each of 0 to 15 steps.
  ASSERT_EQ(steps, 15);
  for (int before = 0; before <= steps; ++before) {
    SCOPED_TRACE(fmt::format("loaded after {} steps", before));
    Errand errand;
    for (int i = 0; i < before; ++i) errand.Act();
    errand.Restart();
    // The limit is 50 again and not the steps that were left, because a loaded game may repeat
    // part of a talk.
    for (int i = 0; i < 50 && errand.Act();) ++i;
    errand.ExpectTheEnd();
  }
}

TEST(WholeQuestTest, HasSameEndingOnEveryPeer) {
  Errand errand(2);
  for (int i = 0; i < 50 && errand.Act();) ++i;
  errand.ExpectTheEnd();
}

}  // namespace
}  // namespace model_test
