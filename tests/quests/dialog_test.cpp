/*
 * Plays dialogues the way the dialogue box would and compares the events that come back. A talk is
 * first offered; Next on its start node shows the first line, and Next on a shown line or answer
 * moves on from it until the talk ends. The tests cover which answers a question offers, what
 * happens when a talk is aborted, saved or displaced by another thread, and how it closes when no
 * line follows. Scripts name nodes with "as"; the others get their thread's name and a running
 * number.
 */
#include "game/events/story.h"
#include "quest_kit.h"
#include "quests/nodes/dialog_nodes.h"

namespace quests {
namespace {

using DialogTest = GraphTest;

// The nodes whose lines are shown.
Texts Speakers(const Texts& events) {
  Texts ids;
  for (const std::string& e : Only("M2A_DialogSetSpeech", events)) {
    // The 9 skips the length of "senderID=". The id ends at a blank or a brace because more fields
    // can follow: "senderID=a.3 branch=true}" gives a.3. This relies on the field being in each
    // speech event.
    std::size_t start = e.find("senderID=") + 9;
    ids.push_back(e.substr(start, e.find_first_of(" }", start) - start));
  }
  return ids;
}

TEST_F(DialogTest, DialogueSendsItsEventsInOrder) {
  EXPECT_EQ(Play(R"(
a:
  talk odo !
    hero: Hello.
    ask: Well?
      answer: Here.
    pay item_wood 2
    gift item_sc 5, item_quest_key
    xp xp_talk
  signal after)"),
            (Texts{"M2A_DialogAvailable odo {nodeID=a.1 available=true}", "M2A_DialogNeedTalk odo true"}));
  // An offered talk does not count as being on dialogue; that starts with its first line.
  EXPECT_FALSE(graph->IsOnDialog());
  EXPECT_EQ(Next("a.1"), Texts{"M2A_DialogSetSpeech odo {actorID=hero text=t.a.2 senderID=a.2}"});
  EXPECT_TRUE(graph->IsOnDialog());
  // The start node has already been passed, so a second Next on it must not show the line twice.
  EXPECT_EQ(Next("a.1"), Texts());
  // A question doesn't wait for a Next of its own: its answers follow in the same step, and only
  // the question carries branch=true.
  EXPECT_EQ(Next("a.2"), (Texts{"M2A_DialogSetSpeech odo {actorID=odo text=t.a.3 senderID=a.3 branch=true}",
                                "M2A_DialogSetSpeech odo {actorID=hero text=t.a.4 senderID=a.4}"}));
  // Paying shows no line, so the talk runs on to the gift and waits there. Each item of the gift
  // sends its own pair of events, and an item without a number counts as 1.
  EXPECT_EQ(Next("a.4"), (Texts{"M2M_DialogTakeItem a.5 {itemID=item_wood amount=2}",
                                "M2M_DialogGiveItem a.6 {itemID=item_sc amount=5}",
                                "M2A_DialogSetGiveItem odo {itemID=item_sc amount=5}",
                                "M2M_DialogGiveItem a.6 {itemID=item_quest_key amount=1}",
                                "M2A_DialogSetGiveItem odo {itemID=item_quest_key amount=1}",
                                "M2A_DialogSetSpeech odo {actorID=odo senderID=a.6}"}));
  EXPECT_EQ(Next("a.6"), (Texts{"M2M_QuestAddExperience odo xp_talk",
                                "M2A_DialogSetSpeech odo {actorID=odo senderID=a.7 experienceID=xp_talk}"}));
  // The end withdraws the offer, seen by the missing available=true, before the thread goes on to
  // its signal.
  EXPECT_EQ(Next("a.7"), (Texts{"M2A_DialogEnd odo a.1.end", "M2A_DialogAvailable odo {nodeID=a.1.end}",
                                "M2A_DecorationEvent - after"}));
  EXPECT_EQ(current(), Texts());
  EXPECT_EQ(log.lines(), Texts());
}

TEST_F(DialogTest, ChoiceOffersRemainingAnswersAndExitLast) {
  for (bool all : {false, true}) {
    Play(fmt::format(R"(
a:
  talk odo as start
    ask {} as ask: Well?
      leave as bye: Bye.
      answer as one: One.
        again
      answer if has item_wood as wood: Wood.
        again
      answer if has item_stone: Stone.
      answer as four: Four.
        again)",
                     all ? "all" : ""));
    // Set after the start of the graph but before the question is asked, so conditions on answers
    // are judged when the question is shown. The stone is never given, so its answer stays hidden.
    items["item_wood"] = 1;
    // The leaving answer is written first but comes last. With "all" it is held back until the
    // other available answers are used up.
    EXPECT_EQ(Speakers(Next("start")),
              all ? (Texts{"ask", "one", "wood", "four"}) : (Texts{"ask", "one", "wood", "four", "bye"}));
    EXPECT_EQ(Speakers(Next("wood")), all ? (Texts{"ask", "one", "four"}) : (Texts{"ask", "one", "four", "bye"}));
    Next("four");
    // Choosing "one" uses up the last open answer, so both variants now offer only the exit.
    EXPECT_EQ(Speakers(Next("one")), (Texts{"ask", "bye"}));
    EXPECT_EQ(Only("M2A_DialogEnd", Next("bye")).size(), 1u);
    EXPECT_EQ(current(), Texts());
  }
  EXPECT_EQ(log.lines(), Texts());
}

TEST_F(DialogTest, ExitAppearsOnlyAfterAnswerWasChosen) {
  // Stored directly to control the ports: "one - - bye two" leaves two of them empty and puts bye
  // before two. Unlike the other answers, bye does not lead back to the question.
  Load({N("StartNode", "s", "", "start"), N("DialogStartNode", "start", "s", "ask", R"("npcID":"odo")"),
        N("DialogBranchNode", "ask", "start", "one - - bye two"),
        N("DialogBranchSpeechNode", "one", "ask", "ask", R"("speechID":"1")"),
        N("DialogBranchSpeechNode", "two", "ask", "ask", R"("speechID":"2")"),
        N("DialogBranchSpeechNode", "bye", "ask", "", R"("speechID":"b")")});
  EXPECT_EQ(Speakers(Next("start")), (Texts{"ask", "one", "two"}));
  // The used answer is gone, and bye is now offered, after two despite its earlier port.
  EXPECT_EQ(Speakers(Next("one")), (Texts{"ask", "two", "bye"}));
}

TEST_F(DialogTest, QuestionAlwaysOffersAnswer) {
  Play(R"(
a:
  talk odo as start
    ask as bill: Your bill.
      answer if has item_sc 50 as pay: Here.
      leave as later: Later.
        goto a)");
  // Without the items only the leaving answer remains. It has to come back on the second visit
  // although it was chosen on the first, or the question would have no answer at all.
  for (int visit = 0; visit < 2; ++visit) {
    EXPECT_EQ(Speakers(Next("start")), (Texts{"bill", "later"}));
    Next("later");
  }
  items["item_sc"] = 50;
  EXPECT_EQ(Speakers(Next("start")), (Texts{"bill", "pay", "later"}));

  Play(R"(
a:
  talk odo as start
    ask wary as sure: Leave it?
      answer as yes: Yes.
      leave as no: No.
        goto a)");
  // With "wary" the leaving answer is shown from the start and ahead of the others, and it too
  // survives being chosen.
  for (int visit = 0; visit < 2; ++visit) {
    EXPECT_EQ(Speakers(Next("start")), (Texts{"sure", "no", "yes"}));
    Next("no");
  }

  // Its answers are used up when it is asked the third time.
  Play(R"(
a:
  talk odo as start
    ask as which: Which?
      answer as left: Left.
      answer as right: Right.
      answer if has item_wood: Wood.
  goto a)");
  for (std::string answer : {"right", "left"}) {
    Next("start");
    Next(answer);
  }
  // Left and right are both used, and there is no wood for the third answer. A used answer is
  // brought back so that the question can be answered: right, not left.
  EXPECT_EQ(Speakers(Next("start")), (Texts{"which", "right"}));
}

TEST_F(DialogTest, AnswerOfAbandonedDialogueIsOfferedAgain) {
  Play(R"(
a:
  talk odo as start
    ask as bill: Your bill.
      answer as what: What for?
        goto a
      answer as pay: Here.
        npc: Thanks.
      leave as later: Later.
        goto a)");
  Next("start");
  // This answer runs to the end of its talk through the goto, so it counts as used on later
  // visits.
  Next("what");
  Next("start");
  Next("pay");
  // The talk is broken off while the line after "pay" is shown. That answer must be offered again,
  // while "what" stays used.
  TQEvents::SendM2A_DialogEnd({}, "odo");
  Settle();
  EXPECT_EQ(Speakers(Next("start")), (Texts{"bill", "pay", "later"}));
}

TEST_F(DialogTest, TwoQuestionsCanShareSameAnswer) {
  Play(R"(
a:
  talk odo as start
    ask as first: Well?
      answer as cheese: Cheese?
        goto cheese_thread
      answer as no: No.
    if has item_wood
      npc: Wood!
    else if has item_stone
      npc as stone: Stone!
    else
      npc: Nothing!
    ask as second: Sure?
      same cheese
      answer as sure: Sure.
  signal never
later cheese_thread:
  signal cheese)");
  // Makes the else-if branch the one taken between the two questions.
  items["item_stone"] = 1;
  EXPECT_EQ(Speakers(Next("start")), (Texts{"first", "cheese", "no"}));
  EXPECT_EQ(Speakers(Next("no")), Texts{"stone"});
  // "same cheese" reuses the node of the first question instead of making a copy, so the answer
  // appears under the same id.
  EXPECT_EQ(Speakers(Next("stone")), (Texts{"second", "cheese", "sure"}));
  // The shared answer leaves the talk for cheese_thread from the second question too, so "signal
  // never" is not reached.
  EXPECT_EQ(Next("cheese"),
            (Texts{"M2A_DialogEnd odo a.4", "M2A_DialogAvailable odo {nodeID=a.4}", "M2A_DecorationEvent - cheese"}));
}

TEST_F(DialogTest, NpcRepeatsSameLineUntilNewDialogueIsReady) {
  Play("a:\n  say odo: Once.\n  mutter odo hero: Again.\n  wait has item_wood\n  talk odo\n    npc: News.");
  EXPECT_EQ(Next("a.1"), Texts{"M2A_DialogSetSpeech odo {actorID=odo text=t.a.1 senderID=a.1}"});
  EXPECT_EQ(Next("a.1"), (Texts{"M2A_DialogEnd odo a.1", "M2A_DialogAvailable odo {nodeID=a.1 available=true}",
                                "M2A_DialogAvailable odo {nodeID=a.2 available=true}"}));
  // Each round shows the line and closes it, and closing offers the same node again.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Next("a.2"), Texts{"M2A_DialogSetSpeech odo {actorID=hero text=t.a.2 senderID=a.2}"});
    EXPECT_EQ(Next("a.2"), (Texts{"M2A_DialogEnd odo a.2", "M2A_DialogAvailable odo {nodeID=a.2 available=true}"}));
  }

  // The news comes while the box is open.
  Next("a.2");
  items["item_wood"] = 1;
  Settle();
  EXPECT_EQ(current(), Texts{"a.4"});
  // The muttered line is no longer current, but its box is still open and has to be closed. This
  // time no new offer of a.2 follows.
  EXPECT_EQ(Next("a.2"), Texts{"M2A_DialogEnd odo a.2"});
  EXPECT_EQ(Speakers(Next("a.4")), Texts{"a.5"});
}

TEST_F(DialogTest, DialogueThatCutsOffOtherQuestThreadIsLogged) {
  Play(
      "a:\n  talk odo\n    npc: A.\nb:\n  mutter pim: B.\n  sleep 1\n  talk odo\n    npc: B.\n  talk pim\n    npc: B.");
  EXPECT_EQ(log.lines(), Texts());
  // One second ends the sleep at b.2, and thread b then claims odo while thread a is still waiting
  // on him.
  graph->Update(1);
  EXPECT_EQ(current(), (Texts{"b.1", "b.3"}));
  EXPECT_TRUE(log.Has("quest line a.1 is interrupted and its thread ends: odo says line b.3 instead"));
  // Cleared so that the last check sees only what happens when b.5 replaces the muttered line b.1.
  log.Clear();
  for (const char* line : {"b.3", "b.4"}) Next(line);
  EXPECT_EQ(current(), Texts{"b.5"});
  EXPECT_EQ(log.lines(), Texts()) << "nothing waited for the line that pim repeated";
}

// The end drops nodes below the walk, above it, and the one that it stands on.
TEST_F(DialogTest, OtherQuestThreadsStillUpdateWhenDialogueEnds) {
  int asked = 0;
  // Counts the question and answers 0, so both waits for wood stay unfulfilled.
  callbacks->getItemAmount = [&](auto) { return ++asked, 0; };
  Play(R"(
a:
  wait has item_wood
b:
  talk odo as start
    ask: Well?
      answer: One.
      answer as two: Two.
      answer: Three.
    start c
later c:
  wait has item_wood
d:
  talk pim
    npc: Mine stays.)");
  Next("start");
  // Passes the answer directly instead of through an event, so the cleanup of the talk falls into
  // the single Update below.
  node<Node>("two").PassNode();
  asked = 0;
  graph->Update(0);
  // One question each from a.1 and c.1: neither wait is skipped or asked twice while nodes are
  // dropped and added around them.
  EXPECT_EQ(asked, 2);
  EXPECT_EQ(current(), (Texts{"a.1", "d.1", "c.1"}));
}

TEST_F(DialogTest, DialogueClosesWhenNoLineFollows) {
  // The graph up to the chosen answer. "yes" leads to a node called tail, which each case
  // supplies.
  const Texts kHead{N("StartNode", "s", "", "start"), N("DialogStartNode", "start", "s", "ask", R"("npcID":"odo")"),
                    N("DialogBranchNode", "ask", "start", "yes no", R"("speechID":"q")"),
                    N("DialogBranchSpeechNode", "yes", "ask", "tail", R"("speechID":"y")"),
                    N("DialogBranchSpeechNode", "no", "ask", "", R"("speechID":"n")")};
  const Texts kClosed{"M2A_DialogEnd odo yes", "M2A_DialogAvailable odo {nodeID=yes}"};
  // A speech without text and an experience node without data show nothing, so the talk closes as
  // if "yes" were its last line. A question without answers is still shown, then closes in the
  // same step. A second start makes its own offer and stays current.
  struct {
    std::string tail;
    Texts sent, left;
  } cases[] = {
      {N("DialogSpeechNode", "tail", "yes", ""), kClosed, {}},
      {N("DialogExperienceNode", "tail", "yes", ""), kClosed, {}},
      {N("DialogBranchNode", "tail", "yes", ""),
       {"M2A_DialogSetSpeech odo {actorID=odo senderID=tail branch=true}", kClosed[0], kClosed[1]},
       {}},
      {N("DialogStartNode", "tail", "yes", "", R"("npcID":"odo")"),
       {"M2A_DialogAvailable odo {nodeID=tail available=true}", kClosed[0]},
       {"tail"}},
  };
  for (auto& [tail, sent, left] : cases) {
    Texts nodes = kHead;
    nodes.push_back(tail);
    Load(nodes);
    Next("start");
    EXPECT_EQ(Next("yes"), sent) << tail;
    EXPECT_EQ(current(), left) << tail;
  }
}

TEST_F(DialogTest, SavedOrAbandonedDialogueRestarts) {
  Play("a:\n  run sub\nsubquest sub:\n  b:\n    talk odo\n      npc: One.\n      secret\n      npc: Two.");
  const Texts kOffered{"M2A_DialogAvailable odo {nodeID=b.1 available=true}"};
  Next("b.1");
  Next("b.2");
  // The talk runs inside the subquest, yet the outer graph reports it.
  EXPECT_TRUE(graph->IsOnDialog());
  // Saved at the second line b.4, the talk goes back to its start b.1 and is offered again.
  EXPECT_EQ(Reload(), kOffered);
  EXPECT_EQ(log.errors().size(), 1u);
  EXPECT_TRUE(log.Has("detected save on dialog") && log.Has("preplacing node b.4 with b.1"));

  Next("b.1");
  TQEvents::SendM2A_DialogEnd({}, "odo");
  EXPECT_EQ(Only("M2A_DialogAvailable", Settle()), kOffered);
  EXPECT_FALSE(graph->IsOnDialog());
  // After the abort the talk starts over with its first line, not with the one that was open.
  EXPECT_EQ(Speakers(Next("b.1")), Texts{"b.2"});
}

TEST_F(DialogTest, RepeatedlyAbortedDialogueGivesEachRewardOnce) {
  Play(R"(
a:
  talk odo as start
    gift item_sc 5 as coins
    xp xp_talk as praise
    npc as end: Go.)");
  // Each visit is aborted and then reloaded. The gift and the experience are skipped once they
  // have been shown, so that memory must be part of the saved state; the plain last line simply
  // repeats.
  for (const Texts& shown : {Texts{"coins"}, Texts{"praise"}, Texts{"end"}, Texts{"end"}}) {
    EXPECT_EQ(Speakers(Next("start")), shown);
    TQEvents::SendM2A_DialogEnd({}, "odo");
    Settle();
    Reload();
  }
}

TEST_F(DialogTest, DialogueSavedMidwayRepeatsAnswersButNoGift) {
  Play(R"(
a:
  talk odo as start
    gift item_sc 5 as coins
    ask as ask: Well?
      answer as yes: Yes.
        npc as thanks: Thanks.
      answer as no: No.)");
  for (int i = 0; i < 2; ++i) {
    // The second visit goes straight to the question because the gift has been given. "yes" is
    // offered again since its talk was never finished.
    EXPECT_EQ(Speakers(Next("start")), i == 0 ? Texts{"coins"} : (Texts{"ask", "yes", "no"}));
    if (i == 0) Next("coins");
    EXPECT_EQ(Speakers(Next("yes")), Texts{"thanks"});
    Reload();
  }
}

TEST_F(DialogTest, SavedDialogueWithTwoStartsContinuesAtItsLine) {
  // Both starts lead to the saved line, so there is no single start to go back to. The line is
  // kept as the current node and the problem is logged.
  Load({N("DialogStartNode", "a", "", "join"), N("DialogStartNode", "b", "", "join"),
        N("DialogSwitchNode", "join", "a b line", "line"),
        N("DialogSpeechNode", "line", "join", "join", R"("speechID":"text")")},
       R"({"currentNodes":["line"]})");
  EXPECT_EQ(current(), Texts{"line"});
  EXPECT_TRUE(log.Has("unable to fix saved dialog. found 2 start nodes. current node line"));
}

TEST_F(DialogTest, DialogueWithoutNpcLinesIsHeroMonologue) {
  for (std::string speaker : {"hero", "npc"}) {
    // "again" makes a loop that the search for NPC lines has to get out of. The line of the well
    // after the talk must not count as part of it.
    Play(fmt::format(R"(
a:
  talk well
    ask hero: Hm.
      answer: Drink?
        {}: No.
        again
      leave: Go.
  say well: Blub.)",
                     speaker));
    EXPECT_EQ(node<DialogStartNode>("a.1").IsHeroMonolog(), speaker == "hero");
  }
}

}  // namespace
}  // namespace quests
