/*
 * Tests the windows that list quests, journal entries and people. Some tests play a scripted
 * dialogue, others write straight into the game's journal; then they open the windows with a
 * player's controls and read back texts, rows and the selection. Windows need some frames to build
 * their rows, which is why many checks come after Frames or Wait. The order of the rows matters,
 * since tests reach them by index or by counting moves.
 */
#include "runtime/ui/controls/slider.h"
#include "sheets_test.h"
#include "shell/settings.h"
#include "ui/hud/items/ui_slot.h"
#include "ui/hud/sheets/characters_window.h"
#include "ui/hud/sheets/journal_window.h"
#include "ui/hud/sheets/quests_window.h"

namespace hud_test {

using enum ControlType;
using TaskState = game::Journal::Task::TaskState;

// The tests depend on this wording and order: the second task ends in "filed", the smith's first
// line in "half a ham.", and the rows of the quests window follow the order of the tasks.
constexpr const char* kErrands = R"(
errand:
  talk npc_smith !
    npc: Someone has filed my hammer. Under H, they say, but there is nothing under H but a horseshoe and half a ham.
    hero: That is a pity.
  quest npc_smith
    task "Pull the lever": use lever
    task "Gather four pieces of wood, and mind that none of them has been filed": has item_wood 4
    task "Open the chest": use chest
  talk npc_smith !
    npc: Thank you.
)";

class JournalAndQuests : public SheetsTest {
 protected:
  // So many talks of four lines; each but the first gave a task.
  static void Remember(std::string_view locationID, std::string_view npcID, int talks) {
    auto npc = game().journal()->GetCreateLocation(locationID)->GetCreateNPC(npcID);
    auto texts = std::make_shared<Localization::Texts>();
    for (int i = 0; i < talks; ++i) {
      std::string id = fmt::format("{} {}", npcID, i);
      // Text and key are the same, so a window that shows "npc_smith 2" shows which talk the line
      // came from.
      texts->data[id] = id;
      // The name given to a talk is the hero's: the second talk shows "Ada" as its speaker, the
      // others fall back to "Wanderer".
      auto talk = npc->CreateConversation(i == 1 ? "Ada" : "");
      for (bool hero : {false, true, false, true}) talk->AddSpeech({hero, id});
      // Talk 0 gives no task, so 30 talks make 29 tasks and a single talk makes none.
      if (i > 0) npc->AddTask(id, i, id);
    }
    // The location asked for is ignored; each one gets the same texts.
    Localization::LoadLocationTexts([&](const std::string&) { return texts; });
  }

  static bool InSight(const rt::Ref<rt::ScrollView>& view, rt::Component& row) {
    // A row counts as in sight as soon as a part of it overlaps the view.
    return !row.Get<rt::Rect>()->screenArea().Intersection(view->rect().screenArea()).empty();
  }
};

TEST_P(SheetsByDevice, DialogueUpdatesQuestsJournalAndPeopleWindows) {
  Player& player = Play(Yard(kErrands), GetParam());
  player.Talk("npc_smith");
  player.Use("lever");
  Give(player, "item_wood", 1);
  game().AddQuestItem("item_quest_smithhammer");
  Wait(1);
  LeaveAndReturn();

  hud().UI_OpenQuestsWindow();
  auto lines = Rows<ui::TaskSlot>(hud()._Quests->_TaskSlots);
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_TRUE(lines[0]->_Test->text() == "Pull the lever" && lines[0]->_Check->enabled());
  // One piece of wood of the four wanted makes a progress of 0.25.
  EXPECT_TRUE(lines[1]->_Progress->value() == 0.25f && !lines[1]->_Check->enabled());
  EXPECT_TRUE(player.Read("_Quests/Everywhere").ends_with("filed Open the chest"));
  EXPECT_FALSE(player.Sees("_Quests/_Secrets"));
  ExpectToFit("quests");
  // Only one quest item was added, so the second slot is empty and pressing it must not open any
  // details.
  player.Press("_QuestSlots/Slot1");
  EXPECT_FALSE(player.Sees("_ItemName"));
  player.Press("_QuestSlots/Slot0");
  EXPECT_EQ(player.Read("_ItemName"), Localization::GetSubstitution("item_quest_smithhammer"));
  ExpectToFit("quest_item");
  // Cancel closes the details alone. The window stays on top, and the selection returns to the
  // slot they were opened from.
  player.Tap(Cancel);
  EXPECT_TRUE(top() == "_Quests" && !player.Sees("_ItemName"));
  EXPECT_EQ(ui::UI::selectedOrDealyedGameObject(), UiDriver::Find("_QuestSlots/Slot0"));

  player.Tap(TabRight);
  player.Press("_JournalWindow/Speaker");
  EXPECT_TRUE(player.Read("_ScrollRectDialog").ends_with("half a ham. Wanderer That is a pity."));
  ExpectToFit("journal");

  player.Tap(TabRight);
  EXPECT_EQ(player.Read("_CharacterDescription"), Localization::GetSubstitution("npc_smith_desc"));
  EXPECT_TRUE(player.Sees("npc_smith_full"));
  ExpectToFit("people");
}

TEST_F(JournalAndQuests, JournalStartsWithNewestLocation) {
  Player& player = Play(Yard(), Hands::Gamepad);
  Remember("level_camp", "npc_smith", 30);
  Remember("level_woods", "npc_worker", 2);
  // The newest location, but nobody was met there, so the list still has to begin with Inkwood.
  game().journal()->GetCreateLocation("level_c2_big_gate");
  ui::JournalWindow& window = *hud()._JournalWindow;
  hud().UI_OpenJournalWindow();
  Frames(3);
  EXPECT_TRUE(player.Read("_JournalWindow/Entries").starts_with("Inkwood Tace npc_worker 1 The Camp Odo npc_smith 1"));
  EXPECT_NE(player.Read("_ScrollRectDialog").find("Wanderer npc_worker 0 Tace npc_worker 1 Ada"), std::string::npos);
  // The newer location comes first, so row 0 is the worker's only task and row n is "npc_smith n".
  auto tasks = Rows<ui::JournalTask>(window._QuestsPanel);
  // Rows exist for the whole list, but their texts are filled in only near the visible part.
  EXPECT_EQ(tasks[20]->_TaskSlot->_Test->text(), "") << "out of sight";

  // Counted from the first speaker: one move to the worker's task, one to the smith, and 20 more
  // to "npc_smith 20".
  for (int moves = 0; moves < 22; ++moves) player.Tap(Down);
  Wait(1);
  EXPECT_EQ(tasks[20]->_TaskSlot->_Test->text(), "npc_smith 20");
  EXPECT_EQ(tasks[0]->_TaskSlot->_Test->text(), "");
  auto speeches = Rows<ui::JournalSpeech>(window._DialogPanel);
  // 30 talks of four lines each.
  ASSERT_EQ(speeches.size(), 120u);
  EXPECT_TRUE(InSight(window._ScrollRectDialog, *speeches[80]));
  ExpectToFit("long_journal");
  // 22 moves down and 20 up end on the smith himself, whose dialogue is shown from its start; 1 is
  // the top of the scroll view.
  for (int moves = 0; moves < 20; ++moves) player.Tap(Up);
  Wait(1);
  EXPECT_EQ(window._ScrollRectDialog->position().y, 1);
}

TEST_F(JournalAndQuests, LastJournalTaskIsReachableAfterReopening) {
  Player& player = Play(Yard(), Hands::Gamepad);
  Remember("level_camp", "npc_smith", 5);
  for (int openings = 0; openings < 3; ++openings) {
    hud().UI_OpenJournalWindow();
    Frames(3);
    player.Tap(Up);
    EXPECT_EQ(selected(), "Speaker");
    // More moves than there are rows, so the selection also has to stay on the last row when Down
    // is pressed again.
    for (int moves = 0; moves < 12; ++moves) player.Tap(Down);
    EXPECT_EQ(rt::Focus::selected(), &Rows<ui::JournalTask>(hud()._JournalWindow->_QuestsPanel).back()->object());
    EXPECT_TRUE(player.Read("_ScrollRectDialog").starts_with("Odo npc_smith 0"));
    player.Tap(Cancel);
    // Adds to the journal while the window is closed, so the next opening has to cope with a
    // longer list. The new location goes above the old one, and the last row remains a task of the
    // smith.
    Remember("level_woods", "npc_worker", 2);
  }
}

TEST_F(JournalAndQuests, QuestsListOnlyLocationsWithTasks) {
  Player& player = Play(Yard(), Hands::Gamepad);
  hud().UI_OpenQuestsWindow();
  // Without any task the selection falls on the first slot for quest items.
  EXPECT_EQ(selected(), "Slot0");
  player.Tap(Cancel);

  Remember("level_camp", "npc_smith", 3);
  // One talk gives no task, so this location must be missing from the window.
  Remember("level_woods", "npc_worker", 1);
  game().journal()->SetTaskState("level_camp", "npc_smith", "npc_smith 2", TaskState::Closed);
  hud().UI_OpenQuestsWindow();
  Frames(3);
  EXPECT_EQ(player.Read("_Quests/Everywhere"), "The Camp npc_smith 1 npc_smith 2");
  auto tasks = Rows<ui::JournalTask>(hud()._Quests->_QuestsPanel);
  EXPECT_TRUE(!tasks[0]->_TaskSlot->_Check->enabled() && tasks[1]->_TaskSlot->_Check->enabled());
  // The walk begins at the first task. Slot4 and Slot9 lie above each other because the slots
  // stand in rows of five, and Right leads from them back to the first task.
  for (auto [move, reached] : {std::pair<ControlType, rt::SceneObject*>{Down, &tasks[1]->object()},
                               {Left, UiDriver::Find("_QuestSlots/Slot4")},
                               {Down, UiDriver::Find("_QuestSlots/Slot9")},
                               {Right, &tasks[0]->object()}}) {
    player.Tap(move);
    EXPECT_EQ(rt::Focus::selected(), reached) << rt::EnumName(move);
  }
}

TEST_F(JournalAndQuests, QuestsWindowShowsAtMostFourTasksPlusSecrets) {
  Player& player = Play(Yard(R"(
first:
  quest npc_smith
    task "One": use lever
    task "Two": use chest
    task "Three": use torch

second:
  quest npc_smith
    task "Four": use lever
    task "Five": use chest

found:
  secret

hidden:
  wait used chest
  secret
)"));
  Wait(1);
  player.Tap(Quests);
  ASSERT_EQ(hud().tasks().all().size(), 5u);
  // Five tasks are running, and the window stops at four.
  EXPECT_EQ(Rows<ui::TaskSlot>(hud()._Quests->_TaskSlots).size(), 4u);
  EXPECT_TRUE(player.Sees("_Quests/_Secrets") && !player.Sees("_AllScecretsFound"));
  player.Tap(Quests);
  // One of the two secrets is found from the start; the other waits for the chest. The chest also
  // serves the tasks "Two" and "Five", yet the window must still show four rows.
  player.Use("chest");
  Wait(2);
  player.Tap(Quests);
  EXPECT_EQ(Rows<ui::TaskSlot>(hud()._Quests->_TaskSlots).size(), 4u);
  EXPECT_TRUE(player.Sees("_Quests/_AllScecretsFound"));
  ExpectToFit("crowded");
}

TEST_F(JournalAndQuests, JournalStaysReadableAfterLanguageChange) {
  // The second level is prepared before the game starts and loaded later, so that the journal is
  // read away from where the talk took place.
  std::string elsewhere = Yard({}, "level_woods");
  Player& player = Play(Yard(kErrands, "level_camp"));
  player.Talk("npc_smith");
  App::SetLanguage("de-DE");
  App::LoadLevel(elsewhere);
  Frames(3);
  UntilShown();
  player.Tap(Journal);
  player.Press("_JournalWindow/Speaker");
  auto speeches = Rows<ui::JournalSpeech>(hud()._JournalWindow->_DialogPanel);
  ASSERT_FALSE(speeches.empty());
  // The talk happened before the change of language and in a level since left, so its texts must
  // be loaded anew for that location; otherwise the lines would be blank.
  for (ui::JournalSpeech* speech : speeches) EXPECT_NE(speech->_Text->text(), "");
  EXPECT_TRUE(player.Read("_JournalWindow/Entries").starts_with("Das Lager Odo"));
  ExpectToFit("journal");
  player.Tap(TabRight);
  ExpectToFit("people");
  player.Tap(Quests);
  ExpectToFit("quests");
}

TEST_F(JournalAndQuests, TaskOfCompletedRegionIsShownAsComplete) {
  Play(Yard());
  EXPECT_EQ(ui::JournalWindow::GetTaskProgress("Ndi6vDmqrEGH9gPgychm", TaskState::Active), 0);
  // The state passed in stays Active throughout. Only this variable turns the progress of the
  // first id from 0 to 1, and it has no effect on other ids.
  game().gameVariables()->SetGlobalQuestVariable("swamplands_complete", "true");
  EXPECT_EQ(ui::JournalWindow::GetTaskProgress("Ndi6vDmqrEGH9gPgychm", TaskState::Active), 1);
  EXPECT_EQ(ui::JournalWindow::GetTaskProgress("another", TaskState::Active), 0);
}

TEST_P(SheetsByDevice, PeopleAreListedOnceInOrderOfMeeting) {
  Player& player = Play(Yard(), GetParam());
  // Six meetings make three entries: "npc_undescribed" is left out, the two smiths share the entry
  // "Odo", and "npc_boiler" keeps its first place when met again.
  for (auto [place, npc] : {std::pair{"level_camp", "npc_undescribed"},
                            {"level_camp", "npc_boiler"},
                            {"level_camp", "npc_smith_camp"},
                            {"level_woods", "npc_smith"},
                            {"level_woods", "npc_huckster"},
                            {"level_woods", "npc_boiler"}})
    game().journal()->GetCreateLocation(place)->GetCreateNPC(npc);
  // The people window lies to the left of the inventory, so TabLeft opens it and TabRight leads
  // back.
  player.Tap(Inventory);
  for (int openings = 0; openings < 2; ++openings) {
    player.Tap(TabLeft);
    EXPECT_EQ(player.Read("_CharactersWindow/List"), "Nan Kettle Odo Pim");
    // Pim was chosen in the first round; on the second opening the window must start with the
    // first person again.
    EXPECT_EQ(player.Read("_CharacterName"), "Nan Kettle");
    player.Press("_CharactersWindow/npc_huckster");
    EXPECT_EQ(player.Read("_CharacterDescription"), Localization::GetSubstitution("npc_huckster_desc"));
    EXPECT_TRUE(player.Sees("npc_huckster_full") && !player.Sees("npc_boiler_full"));
    player.Tap(TabRight);
  }
}

}  // namespace hud_test
