#include "data/localization.h"
#include "foundation/record_json.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/journal.h"
#include "game/location/location.h"
#include "hud_test.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"

namespace hud_test {

using enum ControlType;

constexpr const char* kErrand = R"(
errand:
  talk npc_smith !
    npc: Someone has filed my hammer. Under H, they say, but there is nothing under H but a horseshoe and half a ham.
    hero: That is a pity.
    ask: Will you pull the lever?
      answer: Why?
        npc: Because.
        again
      leave: I will, though I have never in my life been sure what levers are for, or who puts them there.
    gift item_apple 3, item_wood
    xp xp_talk
  quest npc_smith
    task "Pull the lever": use lever
  talk npc_smith !
    npc: Thank you.
)";

class Dialogue : public HudTest {
 protected:
  static Lines journal() {
    Lines lines;
    auto place = game().journal()->GetLocation(game().currentLocationID());
    if (auto npc = place ? place->GetNPC("npc_smith") : nullptr)
      for (auto& conversation : npc->conversations)
        for (auto& speech : conversation->speeches)
          lines.push_back((speech.hero ? "hero " : "") + Localization::GetLocationText(speech.speech).substr(0, 6));
    return lines;
  }
  static bool Shows(std::string_view path, std::string_view text) {
    return UiDriver::Read(path).find(text) != text.npos;
  }
  void Click(std::string_view path, rt::Vec2 offset = {}) {
    rt::SceneObject* target = UiDriver::Find(path);
    ASSERT_TRUE(target) << path;
    machine().mouse().Click(target->Get<rt::Rect>()->screenArea().middle() + offset);
    Wait(0.1f);
  }
};

class DialogueByDevice : public Dialogue, public testing::WithParamInterface<Hands> {};

TEST_P(DialogueByDevice, EachSpeechIsShownAndKeptInJournal) {
  Player& player = Play(Yard(kErrand), GetParam());
  auto goOn = [&](std::string_view button) {
    player.Press(button);
    Frames(4);
  };
  player.Use("npc_smith");
  EXPECT_TRUE(paused() && App::onUI() == OnUIType::OnDialog && Shows("_NPCDialog", "filed my hammer"));
  ExpectToFit("line");
  player.Tap(Map);
  player.Tap(Cancel);
  EXPECT_EQ(top(), "");
  EXPECT_FALSE(player.Sees("OpenPause"));
  goOn("_ButtonNext");
  EXPECT_TRUE(Shows("_HeroDialog", "Wanderer That is a pity.") && !player.Sees("_NPCDialog"));
  goOn("_ButtonNext");
  EXPECT_TRUE(Shows("_AnswerText1", "Why?") && Shows("_AnswerText2", "I will") && !player.Sees("_AnswerText3"));
  ExpectToFit("question");
  goOn("_AnswerText1");
  goOn("_ButtonNext");
  EXPECT_TRUE(Shows("_AnswerText2", "I will") && !player.Sees("_AnswerText1")) << "it keeps its number";
  goOn("_AnswerText2");
  EXPECT_EQ(player.Read("_GotItemWindow/_Slots"), "3");
  EXPECT_EQ(UiDriver::Find("_GotItemWindow/_Slots")->transform().childCount(), 2u);
  ExpectToFit("gifts");
  goOn("_ButtonNext");
  EXPECT_EQ(player.Read("_ExperienceDialog/_Text"), "10");
  ExpectToFit("experience");
  goOn("_ButtonNext");

  EXPECT_TRUE(!paused() && App::onUI() == OnUIType::None && !player.Sees("_ExperienceDialog"));
  EXPECT_TRUE(player.Sees("OpenPause"));
  EXPECT_TRUE(player.Has("item_apple") == 3 && player.hero().levelExperience() == 10);
  EXPECT_EQ(journal(), (Lines{"Someon", "hero That i", "Will y", "hero Why?", "Becaus", "Will y", "hero I will"}));
}
INSTANTIATE_TEST_SUITE_P(, DialogueByDevice, testing::Values(Hands::Keyboard, Hands::Mouse, Hands::Gamepad),
                         kit::NameOfHands);

TEST_F(Dialogue, HastyPressesAdvanceDialogueOnlyOnce) {
  Player& player = Play(Yard(kErrand));
  player.Use("npc_smith");
  for (int i = 0; i < 2; ++i) rt::Focus::Click(*UiDriver::Find("_ButtonNext"));
  Frames(4);
  EXPECT_TRUE(player.Sees("_HeroDialog"));
  player.Press("_ButtonNext");
  Frames(4);

  player.Tap(DialogAnswer3);
  Wait(0.5f);
  EXPECT_TRUE(player.Sees("_AnswerText2")) << "there is no third answer";
  player.Tap(DialogAnswer1);
  player.Tap(DialogAnswer2);
  Wait(1);
  EXPECT_TRUE(Shows("_NPCDialog", "Because."));
  EXPECT_EQ(journal().size(), 5u);
}

TEST_F(Dialogue, QuestionStaysUntilReplyComesAndIsAnsweredOnce) {
  Player& player = Play(Yard(kErrand));
  player.Use("npc_smith");
  for (int line = 0; line < 2; ++line) player.Press("_ButtonNext"), Frames(4);
  rt::SceneObject* answers[] = {UiDriver::Find("_AnswerText1"), UiDriver::Find("_AnswerText2")};
  for (rt::SceneObject* answer : answers) rt::Focus::Click(*answer);
  EXPECT_TRUE(player.Sees("_AnswerText1") && player.Sees("_AnswerText2"));
  Frames(4);
  EXPECT_TRUE(Shows("_NPCDialog", "Because."));
  EXPECT_EQ(journal().size(), 5u);
}

TEST_F(Dialogue, PressingSubmitRepeatedlyAsksEachQuestionOnce) {
  Player& player = Play(Yard(R"(
chat:
  talk npc_smith !
    ask: Well?
      answer: Who?
        again
      answer: Where?
        again
      answer: When?
        again
      leave: I see.
)"));
  player.Use("npc_smith");
  for (int taps = 0; taps < 4; ++taps) {
    Wait(0.6f);
    player.Tap(Submit);
  }
  Wait(0.6f);
  EXPECT_EQ(journal(),
            (Lines{"Well?", "hero Who?", "Well?", "hero Where?", "Well?", "hero When?", "Well?", "hero I see."}));
}

TEST_F(Dialogue, SecondTapNeitherSkipsPageNorRestartsDialogue) {
  Player& player = Play(Yard("chat:\n  mutter npc_smith: Fine weather.\n"));
  player.Approach("npc_smith");
  auto tapTwice = [&] {
    for (int tap = 0; tap < 2; ++tap) player.Tap(Action), Wait(0.1f);
    Wait(0.5f);
  };
  tapTwice();
  EXPECT_TRUE(Shows("_NPCDialog", "Fine weather."));
  tapTwice();
  EXPECT_EQ(App::onUI(), OnUIType::None);
  EXPECT_EQ(machine().Heard(TQEventType::M2A_DialogStart), 1);
  EXPECT_TRUE(player.Sees("TalkSign")) << "the next press talks again";
  tapTwice();
  EXPECT_EQ(App::onUI(), OnUIType::OnDialog);
}

TEST_P(DialogueByDevice, DoublePressTurnsOnePage) {
  Player& player = Play(Yard(kErrand), GetParam());
  player.Use("npc_smith");
  Wait(0.6f);
  const rt::Vec2 arrow = UiDriver::Find("_ButtonNext")->Get<rt::Rect>()->screenArea().middle();
  for (int press = 0; press < 2; ++press) {
    if (GetParam() == Hands::Mouse) machine().mouse().Click(arrow), Frames(2);
    else player.Tap(Submit);
    Wait(0.05f);
  }
  Wait(0.3f);
  EXPECT_TRUE(Shows("_HeroDialog", "That is a pity."));
}

TEST_F(Dialogue, ClickAnywhereOnSpeechGoesOnButNotOnQuestion) {
  Player& player = Play(Yard(kErrand), Hands::Mouse);
  player.Use("npc_smith");
  auto click = [&](std::string_view path, rt::Vec2 offset = {}) {
    Wait(0.6f);
    Click(path, offset);
  };
  click("_NPCDialog", {0, 400});
  EXPECT_TRUE(Shows("_NPCDialog", "filed my hammer")) << "the click was beside it";
  click("_NPCDialog/_Text");
  EXPECT_TRUE(Shows("_HeroDialog", "That is a pity."));
  click("_HeroDialog/Face");
  EXPECT_TRUE(Shows("_AnswerText2", "I will"));
  click("_NPCDialogAnswer/Speaker");
  EXPECT_TRUE(player.Sees("_NPCDialogAnswer"));
  click("_AnswerText2");
  click("_GotItemWindow/_Slots/Slot0");
  EXPECT_TRUE(player.Sees("_ExperienceDialog"));
  click("_ExperienceDialog/Speaker");
  Wait(0.5f);
  EXPECT_EQ(App::onUI(), OnUIType::None) << UiDriver::Dump();
}

TEST_F(Dialogue, DoubleClickOnLastSpeechSendsHeroNowhere) {
  Player& player = Play(Yard("chat:\n  mutter npc_smith: Fine weather.\n"), Hands::Mouse);
  for (int gap = 1; gap < 8; ++gap) {
    player.Use("npc_smith");
    Wait(1);
    const rt::Vec3 place = player.position();
    const rt::Vec2 text = UiDriver::Find("_NPCDialog/_Text")->Get<rt::Rect>()->screenArea().middle();
    for (int click = 0; click < 2; ++click) machine().mouse().Click(text), Frames(gap);
    Wait(1);
    EXPECT_EQ(App::onUI(), OnUIType::None);
    EXPECT_LT(Distance(player.position(), place), 0.1f) << gap << " frames";
  }
}

// The pointer is over the text of each speech, and then over an answer.
TEST_F(Dialogue, ClickingFastSkipsNoFirstSpeechAndChoosesNoAnswer) {
  Player& player = Play(Yard(kErrand), Hands::Mouse);
  player.Use("npc_smith");
  const rt::Vec2 text = UiDriver::Find("_NPCDialog/_Text")->Get<rt::Rect>()->screenArea().middle();
  auto clickFast = [&](float seconds) {
    for (float t = 0; t < seconds; t += 0.2f) {
      machine().mouse().Click(text + rt::Vec2{int(t * 5) % 2 ? 4.0f : -4.0f, 0});
      Wait(0.2f);
    }
  };
  clickFast(0.4f);
  EXPECT_TRUE(Shows("_NPCDialog", "filed my hammer"));
  clickFast(0.6f);
  EXPECT_TRUE(Shows("_HeroDialog", "That is a pity.")) << "and nobody has to stop clicking to go on";
  clickFast(3);
  EXPECT_TRUE(player.Sees("_NPCDialogAnswer") && Shows("_AnswerText1", "Why?"));
  EXPECT_EQ(journal(), (Lines{"Someon", "hero That i", "Will y"}));
  for (int slowClicks = 0; slowClicks < 2; ++slowClicks) machine().mouse().Click(text), Wait(0.45f);
  EXPECT_FALSE(player.Sees("_NPCDialogAnswer")) << "slower clicks choose";
}

TEST_F(Dialogue, NoticeDuringDialogueAppearsOnlyAfterItEnds) {
  Player& player = Play(Yard("chat:\n  mutter npc_smith: Fine weather.\n"));
  player.Use("npc_smith");
  ClientEvents::SendEvent("notification", "Later");
  TQEvents::SendM2A_DialogEnd({}, "somebody_else");
  Wait(1);
  EXPECT_TRUE(player.Sees("_NPCDialog") && !player.Sees("Banner"));
  TQEvents::SendM2A_DialogEnd({}, "npc_smith");
  Wait(0.5f);
  EXPECT_TRUE(!player.Sees("_NPCDialog") && !paused() && player.Read("Banner") == "Later");
  EXPECT_EQ(journal(), Lines()) << "small talk is not kept";
}

TEST_F(Dialogue, ClosingAnotherWindowKeepsGamePaused) {
  Player& player = Play(Yard(kErrand), Hands::Gamepad);
  player.Use("npc_smith");
  hud().OpenWindow(hud()._DialogExitWindow, player.heroID());
  ExpectToFit("leave");
  player.Tap(Cancel);
  Frames(3);
  EXPECT_TRUE(top().empty() && paused() && App::onUI() == OnUIType::OnDialog);
  player.Tap(Submit);
  Frames(3);
  EXPECT_TRUE(player.Sees("_HeroDialog"));
}

TEST_F(Dialogue, DialogueContinuesAfterCancelledQuit) {
  Player& player = Play(Yard(kErrand), Hands::Mouse);
  Wait(6);  // or there would be nothing to lose
  player.Use("npc_smith");
  for (const char* click : {"the first", "the second of a double click"})
    EXPECT_FALSE(hud().MayClose()) << click, Frames(3);
  ExpectToFit("close");
  player.Press("_LeaveWindow/No");
  Frames(3);
  EXPECT_EQ(top(), "_PauseWindow");
  player.Tap(Cancel);
  Frames(3);
  EXPECT_TRUE(top().empty() && paused() && App::onUI() == OnUIType::OnDialog);
  player.Press("_ButtonNext");
  Frames(4);
  EXPECT_TRUE(player.Sees("_HeroDialog"));
}

TEST_F(Dialogue, QuestPointerIsRestoredFromSaveWithoutTaskList) {
  Player& player = Play(Yard(kErrand));
  for (const char* text :
       {R"({"taskPointerObjectID": "lever"})", R"({"tasks": null, "taskPointerObjectID": "lever"})"}) {
    App::LoadMap();
    UntilShown();
    auto saved = vald::FromJSON<HUD::HUDState>(text);
    game().gameVariables()->GetLevelVariables(kPlace)->SetVariable("hud", saved);
    App::LoadLevel(std::string(kPlace));
    UntilShown();
    EXPECT_TRUE(hud().tasks().all().empty());
    EXPECT_EQ(hud().tasks().GetTaskPoint(false, true), player.PlaceOf("lever"));
  }
}

TEST_F(Dialogue, QuestPointerLeadsToTaskThenBackToGiver) {
  Player& player = Play(Yard(kErrand));
  auto goal = [] { return hud().tasks().GetTaskPoint(false, true); };
  EXPECT_FALSE(goal() || player.Sees("Pointer"));
  player.Talk("npc_smith", {2});
  Wait(0.5f);
  EXPECT_EQ(player.Read("Banner"), "Pull the lever");

  LeaveAndReturn();
  ASSERT_EQ(hud().tasks().all().size(), 1u);
  EXPECT_EQ(goal(), player.PlaceOf("lever"));
  rt::SceneObject& pointer = *UiDriver::Find("Pointer");
  EXPECT_GT(pointer.transform().up().x, 0.9f) << "the lever is to the east";
  float fromAfar = pointer.Get<rt::Image>()->_Color.a;
  machine().Picture("pointer");
  player.Use("lever");
  EXPECT_GT(fromAfar, 0.5f);
  EXPECT_EQ(goal(), player.PlaceOf("npc_smith"));
  player.Approach("npc_smith");
  EXPECT_LT(pointer.Get<rt::Image>()->_Color.a, 0.1f);

  player.Talk("npc_smith");
  EXPECT_TRUE(hud().tasks().all().empty() && !player.Sees("Pointer"));
  TQEvents::SendM2A_TaskSetPointer("chest");
  Frames(2);
  LeaveAndReturn();
  EXPECT_EQ(goal(), player.PlaceOf("chest"));

  game().SetDifficulty(game::GameDifficulty::Hard);  // as the pause window does
  player.Tap(Pause);
  player.Tap(Pause);
  EXPECT_EQ(player.Sees("Pointer"), game().difficultyParams().showGuidePointer);
  hud().UI_OpenQuestsWindow();
  EXPECT_EQ(player.Read("_NoTasks"), "Nothing to tick off here just now. Look around.");
}

TEST_F(Dialogue, TaskClosesOnCompletionIfQuestGiverIsGone) {
  Player& player = Play(Yard(kErrand));
  player.Talk("npc_smith", {2});
  TQEvents::SendM2A_Activate("npc_smith", false);
  Wait(0.5f);
  ASSERT_EQ(hud().tasks().all().size(), 1u);
  std::string taskID = hud().tasks().all()[0].taskID();
  player.Use("lever");
  Frames(3);
  EXPECT_TRUE(hud().tasks().all().empty());
  EXPECT_EQ(game().journal()->GetLocation(kPlace)->GetNPC("npc_smith")->GetTask(taskID)->taskState,
            game::Journal::Task::TaskState::Closed);
}

}  // namespace hud_test
