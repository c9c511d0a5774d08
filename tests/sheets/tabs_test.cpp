/*
 * Plays the tabbed hero windows through a simulated player and checks which window is on top,
 * whether the game is paused and which signs are visible. The first test runs once with a mouse
 * and once with a gamepad, as both must lead through the tabs in the same order. The others cover
 * a window lying above the tabs and the signs for news.
 */
#include "sheets_test.h"
#include "ui/hud/sheets/hero_tabs_window.h"

namespace hud_test {

using enum ControlType;
using SheetTabs = SheetsTest;

INSTANTIATE_TEST_SUITE_P(, SheetsByDevice, testing::Values(Hands::Mouse, Hands::Gamepad), kit::NameOfHands);

TEST_P(SheetsByDevice, TabsCycleThroughAllFiveWindowsWhilePaused) {
  Player& player = Play(Yard(), GetParam());
  player.Tap(Inventory);
  for (auto [toggle, window] : {std::pair{"_ToggleSkills", "_Skills"},
                                {"_ToggleQuests", "_Quests"},
                                {"_ToggleJournal", "_JournalWindow"},
                                {"_ToggleCharacters", "_CharactersWindow"},
                                {"_ToggleInventory", "_Inventory"}}) {
    // The gamepad can only step right, so the list above must follow the tab order. It starts
    // after the opened Inventory and wraps round to it.
    if (GetParam() == Hands::Mouse) player.Press(toggle);
    else player.Tap(TabRight);
    EXPECT_EQ(top(), window);
    EXPECT_TRUE(paused());
    ExpectToFit(std::string("empty") + window);
  }
  // The loop ended on _Inventory, so one step left gives the entry before it.
  player.Tap(TabLeft);
  EXPECT_EQ(top(), "_CharactersWindow");
  player.Tap(Cancel);
  EXPECT_TRUE(top().empty() && !paused() && !player.Sees("_ToggleSkills"));
}

TEST_F(SheetTabs, TabsIgnoreInputWhileAnotherWindowIsOnTop) {
  Player& player = Play(Yard());
  int switches = 0;
  // Nothing below may raise onTab: neither the shortcuts, nor the toggle of Journal pressed after
  // its shortcut, nor TabRight under the pause window.
  hud()._HeroTabsWindow->onTab.Add(&hud(), [&](auto, bool) { ++switches; });
  player.Tap(Character);
  player.Tap(Journal);
  ASSERT_TRUE(machine().ui().Press("_ToggleJournal"));
  EXPECT_EQ(hud()._HeroTabsWindow->currentTab(), ui::HeroTabsWindow::Tab::Journal);

  hud().UI_OpenPauselWindow();
  player.Tap(TabRight);
  EXPECT_EQ(top(), "_PauseWindow");
  EXPECT_EQ(switches, 0);
}

TEST_F(SheetTabs, ShowNewLevelSignUntilSkillsAreOpened) {
  Player& player = Play(Yard());
  LevelUp(player, 2);
  player.hero().betterItem = true;
  Frames(2);
  player.Tap(Journal);
  EXPECT_TRUE(player.Sees("_ObjectNewLevel") && player.Sees("_ObjectBetterItem"));
  ExpectToFit("news");
  player.Tap(Character);
  // Opening the skills clears the level sign at once, while the item sign stays until the windows
  // are closed and opened again.
  EXPECT_TRUE(!player.Sees("_ObjectNewLevel") && player.Sees("_ObjectBetterItem"));
  player.Tap(Cancel);
  player.Tap(Journal);
  EXPECT_FALSE(player.Sees("_ObjectNewLevel") || player.Sees("_ObjectBetterItem"));
}

}  // namespace hud_test
