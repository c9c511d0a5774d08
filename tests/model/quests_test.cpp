/*
 * Feeds quest scripts and dialogue events to games of two peers and checks that both come to the
 * same variables, journal, gifts and experience. Play translates a script and saves its graphs
 * before the peers enter "level_woods", because the level is loaded with the graphs saved by then.
 * The tests then cause game events, let them run and compare the outcome. The dialogue tests use
 * no script and send the events of a talk themselves.
 */
#include "game/events/heroes.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/hero/promised_item.h"
#include "game/journal.h"
#include "model_kit.h"
#include "quests/script/script.h"

namespace model_test {
namespace {

struct QuestsTest : CoopTest {
  // Both peers come to "level_woods", which has this script.
  void Play(std::string_view text) {
    auto script = rpg::questsystem::Script::Translate("level_woods", text);
    ASSERT_TRUE(script.mistakes.empty());
    // The main graph has an empty id and is saved as "level_woods"; the subquest "inner" becomes
    // "level_woods.inner". A failed ASSERT here leaves only Play, and the test that called it goes
    // on.
    for (auto& [id, graph] : script.graphs)
      ASSERT_TRUE(quests->Save(id.empty() ? "level_woods" : "level_woods." + id, graph));
    OnEach([&] {
      game().EnterLocation("level_woods");
      game().LoadCurrentLocation();
    });
    Wait(1);
  }
  std::string Variable(std::string_view name) { return game().gameVariables()->GetGlobalQuestVariable(name); }
};

TEST_F(QuestsTest, QuestConditionsReactToGameEvents) {
  // The graph waits for these in order, so no action may fulfil a later condition ahead of time.
  // That is why the box enters the zone before the hero does.
  const std::pair<std::string_view, std::function<void()>> steps[] = {
      {"has item_wood 2", [&] { Give("item_wood", 2); }},
      {"has item_quest_ring", [] { TQEvents::SendM2A_GiveQuestItem("smith", "item_quest_ring"); }},
      {"wears hat_cap", [&] { hero("bob").EquipCoop("hat_cap"); }},
      {"not wears hat_hair", [&] { hero().EquipCoop("hat_pot"); }},
      {"dead wolf", [&] { Hit("ann", "wolf", 20); }},
      {"dead tree", [&] { Hit("ann", "tree", 30); }},
      {"used torch", [] { TQEvents::SendA2M_Interact("ann", "torch"); }},
      {"state door = open", [] { TQEvents::SendA2M_Interact("ann", "door"); }},
      {"inside zone box",
       [] {
         TQEvents::SendM2A_OnTriggerEnter("zone", {"box", "inter_box"});
       }},
      {"inside zone hero",
       [] {
         TQEvents::SendM2A_OnTriggerEnter("zone", {"bob", "hero_one"});
       }},
      {"holds zone hp_tree",
       [] {
         TQEvents::SendM2A_OnTriggerEnter("zone", {"log", "hp_tree"});
       }},
      {R"(matches zone "^keg")",
       [] {
         TQEvents::SendM2A_OnTriggerEnter("zone", {"keg2", "inter_bomb"});
       }},
      {"var mood = fine",
       [] {
         TQEvents::SendM2M_SetQuestVariable({"mood", "fine"});
       }},
  };
  std::string script = "main:\n  wait mode Coop\n  run inner\nsubquest inner:\n  steps:\n";
  for (int i = 0; auto& [condition, act] : steps)
    script += fmt::format("    wait {}\n    set step = {}\n", condition, ++i);
  Play(script);
  for (int i = 0; auto& [condition, act] : steps) {
    // Checks both sides of each wait. The dead wolf is the fifth condition: "step" must not be 5
    // before the blow and must be 5 a second after it, so a wait that passes too early fails too.
    EXPECT_NE(Variable("step"), std::to_string(++i)) << condition;
    act();
    Wait(1);
    EXPECT_EQ(Variable("step"), std::to_string(i)) << condition;
  }
}

TEST_F(QuestsTest, TasksAndSecretsAreRecordedOnEveryPeer) {
  Play(R"(main:
  quest smith
    task "Light it" as light: used torch
  secret
  wait dead wolf
  close smith
hidden:
  quest priest unlisted
    task "Never": dead tree
  secret
)");
  using enum Journal::Task::TaskState;
  auto expectTask = [&](Journal::Task::TaskState state) {
    Wait(1);
    OnEach([&] {
      auto page = game().journal()->GetLocation("level_woods");
      // One NPC on the page means that the unlisted priest is left out, though his graph runs and
      // its secret counts among the two.
      ASSERT_TRUE(page && page->npcs.size() == 1 && page->GetNPC("npc_smith"));
      EXPECT_EQ(page->GetNPC("npc_smith")->tasks.begin()->second->taskState, state);
    });
  };
  expectTask(Active);
  TQEvents::SendA2M_Interact("ann", "torch");
  expectTask(Complete);
  OnEach([&] {
    EXPECT_EQ(game().gameVariables()->GetLevelFoundSecrets("level_woods"), 1);
    EXPECT_EQ(hero("bob").levelExperience(), 100);
  });
  Travel("level_woods");  // the graph goes on where it was saved
  EXPECT_EQ(Game::CalculateFoundSecrets(game().questSystem()), 1);
  EXPECT_EQ(Game::CalculateSecretCount(game().questSystem()), 2);
  Hit("ann", "wolf", 20);
  expectTask(Closed);
}

TEST_F(CoopTest, EveryHeroGetsGiftsFromOneHerosDialogue) {
  On(1);
  Give("item_wood", 3);
  On(0);
  TQEvents::SendM2M_DialogGiveItem("early", {"item_skin", 1});
  // Bob's talk is running when ann's is asked for, so her start and her "first" are ignored, and
  // the master announces only his.
  TQEvents::SendM2M_StartDialog({.heroID = "bob", .npcID = "smith", .senderID = "second"});
  TQEvents::SendM2M_StartDialog({.heroID = "ann", .npcID = "priest", .senderID = "first"});
  TQEvents::SendA2M_NextDialog("first", "ann");
  TQEvents::SendM2M_DialogTakeItem("node", {"item_wood", 2});
  TQEvents::SendM2M_DialogGiveItem("node", {"item_sc", 2});
  TQEvents::SendM2M_DialogGiveItem("node", {"item_quest_ring", 1});
  On(1);
  // The wood has to be offered before the talk goes on to the node that takes it. Bob pays 2 of
  // his 3, while both heroes get the 2 sc.
  rpg::gameitem::PromisedItem::Offer("bob", "item_wood", 2);
  TQEvents::SendA2M_NextDialog("second", "bob");
  Settle();
  EXPECT_EQ(Carried("bob"), "wood sc*2");
  EXPECT_TRUE(game().HasQuestItem("item_quest_ring"));
  On(0);
  EXPECT_EQ(Sent({"M2A_Dialog"}),
            (Lines{"M2A_DialogStart - {heroID=bob npcID=smith senderID=second}", "M2A_DialogNext second"}));
  EXPECT_EQ(Carried(), "sc*2");

  TQEvents::SendM2A_DialogEnd("node", "smith");
  TQEvents::SendM2A_GiveQuestItem("smith", "item_quest_ring");  // a second one
  Settle();
  EXPECT_FALSE(game().onDialog());
  OnEach([&] { EXPECT_EQ(PlaceOf(DropLoids().at(0)).x, 15); });
}

TEST_F(CoopTest, DialogueEndsWhenHeroLeavesOrPartyTravels) {
  TQEvents::SendM2M_StartDialog({.heroID = "bob", .npcID = "smith"});
  Sent();
  game().RemoveHero(game().GetHero("bob"));
  // Bob is gone, so his start is ignored. Ann's is accepted, which needs his earlier talk to have
  // ended with his leaving.
  TQEvents::SendM2M_StartDialog({.heroID = "bob", .npcID = "smith"});
  TQEvents::SendM2M_StartDialog({.heroID = "ann", .npcID = "smith"});
  EXPECT_EQ(Sent({"M2A_Dialog"}), (Lines{"M2A_DialogEnd smith", "M2A_DialogStart - {heroID=ann npcID=smith}"}));
  game().EnterLocation("level_map");
  EXPECT_FALSE(game().onDialog());
}

TEST_F(CoopTest, ExperienceAndLevelProgressReachEveryPeer) {
  OnEach([&] { Travel("level_survival_1"); });
  TQEvents::SendM2M_QuestAddExperience("", "xp_small");
  // Neither the unknown name nor the negative amount may change the 60 from "xp_small", which both
  // heroes get.
  TQEvents::SendM2M_QuestAddExperience("", "xp_unknown");
  TQEvents::SendM2A_AddExperience("bob", -5);
  TQEvents::SendM2M_SetQuestVariable({"gf_animal_head", "true"});
  TQEvents::SendM2A_LocationCompleted("level_camp");
  Settle();
  OnEach([&] {
    EXPECT_EQ(hero().levelExperience(), 60);
    EXPECT_EQ(game().GetHeroScore("bob"), 60);
    EXPECT_EQ(game().heroHeadIndex(), 1);
    EXPECT_TRUE(game().gameVariables()->IsLevelCompleted("level_camp"));
  });
  Travel("level_survival_1");
  EXPECT_EQ(game().GetHeroScore("bob"), 0);
}

}  // namespace
}  // namespace model_test
