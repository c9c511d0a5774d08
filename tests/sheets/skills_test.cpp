/*
 * Tests the hero's sheet, where points raise health, damage, armor and block, and coins or
 * crystals buy levels of skills. Tests act through a player's controls and compare what the sheet
 * shows with what the hero really has. Those that need their own table of skills add the file
 * before Play. Others first bring level, points and coins to known amounts, since later prices and
 * counts are worked out from them.
 */
#include "engine/effects/auto_effect.h"
#include "game/events/heroes.h"
#include "game/events/tq_event_names.h"
#include "game/journal.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/text.h"
#include "sheets_test.h"
#include "shell/settings.h"
#include "ui/hud/items/ui_slot.h"
#include "ui/hud/players/player.h"
#include "ui/hud/sheets/skill_window.h"
#include "ui/hud/sheets/ui_hero_skill_slot.h"
#include "ui/hud/sheets/ui_skills.h"

namespace hud_test {

using enum ControlType;
using SkillType = gameitem::Hero::SkillType;

class SkillSheet : public SheetsTest {
 protected:
  // Of the prices: "sc" is asked for, "(hc)" is dimmed.
  static std::string prices() {
    std::string shown;
    // The name is what follows the last underscore: "item_crystal_gf_red" becomes "red". A name
    // without one stays whole, because npos + 1 wraps to 0. Icons that are switched off are left
    // out.
    for (auto& price : hud()._Skills->_SkillWindow->_Prices)
      if (std::string name = price._Item.substr(price._Item.rfind('_') + 1); price._Icon->object().activeSelf())
        shown += price._Icon->_Color.a == 1 ? name + " " : "(" + name + ") ";
    return shown;
  }
};

TEST_P(SheetsByDevice, LevelUpPointsAreSpentOneByOne) {
  Player& player = Play(Yard(), GetParam());
  gameitem::Hero& hero = player.hero();
  LevelUp(player, 2);
  // Tops up to exactly four points, however many the new level brought: one for each row below.
  hero.AddHeroPoints(4 - hero.unusedPoints());
  const int health = hero.maxHealth(), damage = int(hero.fullDamage()), armor = int(hero.fullArmor());
  const float block = hero.fullBlock();
  OpenSheet(player);
  // While there are points to spend, the sheet opens with the first Spend button selected.
  EXPECT_EQ(ui::UI::selectedOrDealyedGameObject(), UiDriver::Find("_Skills/Health/Spend"));
  EXPECT_FALSE(hero.newLevel);
  EXPECT_EQ(player.Read("_Skills/_ExperienceProgress"), fmt::format("0/{}", hero.GetNextLevelExperience()));

  int left = 4;
  // A point is worth 5 in health and 1 in each of the others. The expected values start from those
  // read before the sheet was opened.
  for (auto [row, value] : {std::pair<std::string, float>{"Health", health + 5},
                            {"Damage", damage + 1},
                            {"Armor", armor + 1},
                            {"Block", block + 1}}) {
    // The number is compared before the press and then lowered, so the sheet must show 4, 3, 2 and
    // 1.
    EXPECT_EQ(player.Read("_PointsLeft"), std::to_string(left--));
    player.Press("_Skills/" + row + "/Spend");
    EXPECT_EQ(player.Read("_Skills/" + row + "/_CurrentValue"), fmt::format("{}", value));
  }
  Frames();
  // The Block row was pressed last, so the description is the one for block and already includes
  // the new point.
  EXPECT_EQ(player.Read("_CharacterParameterDescription"),
            fmt::format(
                "A raised shield stops {} damage of each blow from the front. Every new level brings points to spend.",
                block + 1));
  EXPECT_TRUE(hero.maxHealth() == health + 5 && !player.Sees("_UnusedPoints"));
  EXPECT_FALSE(UiDriver::Find("_Skills/Health/Spend")->Get<rt::Control>()->interactable());

  player.Tap(Cancel);
  OpenSheet(player);
  EXPECT_EQ(hud()._Skills->object().GetInChildren<AutoEffect>(), nullptr) << "it would play again";
  // With no points left, the selection starts at the first skill instead.
  EXPECT_EQ(ui::UI::selectedOrDealyedGameObject(), UiDriver::Find("RoundAttack/Info"));
}

TEST_P(SheetsByDevice, SkillIsBoughtLearnedAndAssignedToButton) {
  Player& player = Play(Yard(), GetParam());
  gameitem::Hero& hero = player.hero();
  LevelUp(player, 2);
  // Sets the purse to exactly 40 coins, whatever the hero started with.
  Give(player, "item_sc", 40 - player.Has("item_sc"));
  OpenSheet(player);
  // At level 2 the hero can buy RoundAttack, while Aura shows the level it still waits for.
  EXPECT_TRUE(player.Sees("RoundAttack/Ready") && !player.Sees("Aura/Ready"));
  EXPECT_EQ(player.Read("RoundAttack") + "|" + player.Read("Aura"), "|Lv.3");

  player.Press("RoundAttack/Info");
  // A price reads as owned/needed: 40 coins of the 30 asked.
  EXPECT_EQ(player.Read("_SkillName") + " " + player.Read("Prices"), "Whirl 40/30");
  player.Press("_SkillWindow/QuickSkill1");
  EXPECT_EQ(machine().Heard(TQEventType::S2S_SetQuickPanelSkill, player.heroID()), 0) << "it isn't learned yet";
  player.Press("_UpgradeButton");
  // 40 - 30 leaves 10, too little for the 120 of the next level, which also asks for one of
  // something the hero lacks. The button must therefore be off.
  EXPECT_TRUE(hero.GetSkill(SkillType::RoundAttack)->hasSkill() && player.Has("item_sc") == 10);
  EXPECT_EQ(player.Read("Prices"), "10/120 0/1");
  EXPECT_FALSE(hud()._Skills->_SkillWindow->_UpgradeButton->interactable());
  Wait(0.6f);
  ExpectToFit("skill");

  player.Tap(Skill2);  // which is also the next tab
  EXPECT_TRUE(hero.GetQuickSkillIndex(SkillType::RoundAttack) == 1 && player.Sees("_SkillName"));
  player.Press("_SkillWindow/QuickSkill2");
  EXPECT_EQ(hero.GetQuickSkillIndex(SkillType::RoundAttack), 2);
  // Pressing the button a skill already has takes it off again, which gives the index -1.
  player.Press("_SkillWindow/QuickSkill2");
  EXPECT_EQ(hero.GetQuickSkillIndex(SkillType::RoundAttack), -1);

  // Cancel closes only the details; the sheet stays open and selects the skill again.
  player.Tap(Cancel);
  EXPECT_TRUE(top() == "_Skills" && !player.Sees("_SkillName") && !player.Sees("RoundAttack/AtHand"));
  EXPECT_EQ(ui::UI::selectedOrDealyedGameObject(), UiDriver::Find("RoundAttack/Info"));
  EXPECT_EQ(player.Read("RoundAttack"), "1");
}

TEST_P(SheetsByDevice, DoublePressLearnsOnlyOneLevelOfSkill) {
  // Four levels at 5 coins each, so that it is never the price or the last level that stops a
  // press.
  AddFile("Core/HeroSkills.json", R"({"skills": {"RoundAttack": {"skillType": "RoundAttack", "levels": [
    {"value": 1, "upgradeCost": {"item_sc": 5}}, {"value": 2, "upgradeCost": {"item_sc": 5}},
    {"value": 3, "upgradeCost": {"item_sc": 5}}, {"value": 4, "upgradeCost": {"item_sc": 5}}]}}})");
  Player& player = Play(Yard(), GetParam());
  Give(player, "item_sc", 90 - player.Has("item_sc"));
  OpenSheet(player);
  player.Press("RoundAttack/Info");
  player.Select("_UpgradeButton");
  Wait(1);
  const bool byMouse = GetParam() == Hands::Mouse;
  // Presses two and four come too soon and must buy nothing: 90 - 5 = 85, still 85, then 80, still
  // 80.
  for (int coins : {85, 85, 80, 80}) {
    if (byMouse) machine().mouse().Click(UiDriver::Find("_UpgradeButton")->Get<rt::Rect>()->screenArea().middle());
    else player.Tap(Submit);
    // The wait must be shorter than the time in which a second press is ignored, while two waits
    // together must be longer. It differs between the mouse and the button.
    Wait(byMouse ? 0.4f : 0.15f);
    EXPECT_EQ(player.Has("item_sc"), coins);
  }
}

TEST_F(SkillSheet, DetailsShowValuesAndPricesOfEachSkill) {
  // The first levels have no price, so each skill can be learned with an empty purse. The values
  // 12.5 and 20.4 test the rounding, to 13 and 20.
  AddFile("Core/HeroSkills.json", R"({"skills": {
    "RoundAttack": {"skillType": "RoundAttack", "levels": [
      {"value": 12.5}, {"value": 20.4, "upgradeCost": {"item_sc": 5, "item_hc": 0}}]},
    "Freeze": {"skillType": "Freeze", "levels": [
      {"value": 9, "value2": 9, "duration": 3}, {"duration": 4, "upgradeCost": {"item_crystal_gf_red": 1}}]},
    "Ghosts": {"skillType": "Ghosts", "levels": [
      {"value": 7, "value2": 2}, {"value": 8, "value2": 3, "upgradeCost": {"item_crystal_gf_blue": 1}}]},
    "Speed": {"skillType": "Speed", "levels": [{"duration": 6}]}}})");
  Player& player = Play(Yard(), Hands::Mouse);
  struct Case {
    SkillType type;
    std::string now, next, prices;
  };
  // With a price in coins the icons not asked for stay visible but dimmed; with a price in
  // crystals only that crystal is shown. Speed has a single level, so it has neither a next level
  // nor a price.
  for (const Case& c :
       {Case{SkillType::RoundAttack, "Strikes all around you for 13 damage.", "Next level: 20 damage",
             "sc (hc) (blue) (green) (yellow) (red) (purple) (purple) "},
        {SkillType::Freeze, "Freezes the foes around you for 3 seconds.", "Next level: 4 seconds", "red "},
        {SkillType::Ghosts, "Calls 2 ghosts that each do 7 damage.", "Next level: 8/3 (damage/ghosts)", "blue "},
        {SkillType::Speed, "You run faster for 6 seconds.", "", ""}}) {
    ASSERT_TRUE(player.hero().UpgradeSkill(c.type));
    player.Tap(Character);
    EXPECT_FALSE(player.Sees("Aura")) << "the hero has no such skill";
    player.Press(rt::EnumName(c.type) + "/Info");
    EXPECT_EQ(player.Read("_SkillParams"), c.now);
    EXPECT_EQ(player.Read("_SkillParamsNext"), c.next);
    EXPECT_EQ(prices(), c.prices);
    player.Tap(Character);  // with its details
  }
}

TEST_F(SkillSheet, DetailsShowHoveredRowRatherThanSelectedOne) {
  Player& player = Play(Yard());
  gameitem::Hero& hero = player.hero();
  hero.AddPowerUp(game::PowerUpType::Damage, "circle", 3);
  player.Tap(Character);
  // fullDamage leaves the power-up out, so its 3 is added to get the number on the sheet.
  EXPECT_EQ(player.Read("_Skills/Damage/_CurrentValue"), std::to_string(int(hero.fullDamage()) + 3));
  EXPECT_EQ(player.Read("_CharacterParameterDescription"), "");

  // Without a point there is no row to select and the description is empty. The sheet is reopened
  // so that the new point brings the Spend buttons.
  hero.AddHeroPoints(1);
  player.Tap(Cancel);
  player.Tap(Character);
  player.Select("_Skills/Health/Spend");
  ASSERT_TRUE(machine().ui().Hover("_Skills/Damage"));
  EXPECT_EQ(player.Read("_CharacterParameterDescription"), Localization::GetUIText("character_param_damage_desc"));
  // This button isn't one of the rows, so the description falls back to the selected one, health.
  ASSERT_TRUE(machine().ui().Hover("_ToggleSkills"));
  Frames();
  EXPECT_EQ(player.Read("_CharacterParameterDescription"), Localization::GetUIText("character_param_health_desc"));
}

// RANDOM_SECONDS=600 for a long run.
TEST_P(SheetsByDevice, RandomPressesLoseNoPointsOrCoins) {
  Player& player = Play(Yard(), GetParam());
  gameitem::Hero& hero = player.hero();
  // Gives the neighbouring windows a person and an item to show, since the random tabs lead there
  // too.
  game().journal()->GetCreateLocation("level_camp")->GetCreateNPC("npc_smith");
  game().AddQuestItem("item_quest_smithhammer");
  LevelUp(player, 4);
  Give(player, "item_sc", 500);
  auto points = [&] {
    // Spending moves a point from the unused ones to one of the four values, so the sum must stay
    // the same in each frame.
    return hero.unusedPoints() + hero.healthPoints() + hero.damagePoints() + hero.armorPoints() + hero.blockPoints();
  };
  const int allPoints = points(), coins = player.Has("item_sc");

  OpenSheet(player);
  player.PressAtRandom(7, {Submit, Submit, Submit, Cancel, TabLeft, TabRight, Up, Down, Left, Right});
  const char* seconds = std::getenv("RANDOM_SECONDS");
  // Turns seconds into frames, 200 seconds if the variable isn't set. A value that isn't a number
  // gives 0 and skips the loop; the check for spent points then fails.
  for (int frame = 0; frame < (seconds ? std::atoi(seconds) : 200) / kFrame; ++frame) {
    if (top() == "_PauseWindow") hud().CloseCurrentWindow();
    if (top().empty() || top() == "_Inventory") hud().SwitchHeroWindow(hud()._Skills);  // coins could be dropped there
    Frames();
    // In a local game the pause and an open window go together, whatever was pressed.
    ASSERT_EQ(paused(), !top().empty());
    ASSERT_EQ(points(), allPoints);
  }
  // The random input has to end before the totals are compared.
  player.Rest();
  Frames(2);
  // Guards against a run that passes because no point was ever spent.
  EXPECT_GT(machine().Heard(TQEventType::S2S_HeroPointUsed, player.heroID()), 0);
  // The first level costs 30 coins. The second also needs something the hero wasn't given, so the
  // level can be taken as 0 or 1 and multiplied by the first price.
  EXPECT_EQ(player.Has("item_sc"), coins - 30 * hero.GetSkill(SkillType::RoundAttack)->skillLevel());
}

TEST_F(SkillSheet, CouchPlayersSpendTheirOwnPoints) {
  auto players = PlayOnCouch(Yard(), 2);
  for (Player* player : players) player->hero().AddHeroPoints(1);
  // Only the second player opens a sheet and presses, so the point must go to that hero although
  // both have one to spend.
  players[1]->Tap(Inventory);
  players[1]->Tap(TabRight);
  players[1]->Press("_Skills/Armor/Spend");
  EXPECT_TRUE(players[0]->hero().armorPoints() == 0 && players[1]->hero().armorPoints() == 1);
}

TEST_F(SkillSheet, OnlinePlayersLearnSkillsWithoutPause) {
  auto players = PlayOnline(Yard(), 2, Hands::Gamepad);
  for (Player* player : players)
    player->Do([&] {
      LevelUp(*player, 2);
      // Exactly 40 coins, so that after the first level, which costs 30, 10 must be left.
      Give(*player, "item_sc", 40 - player->Has("item_sc"));
      OpenSheet(*player);
      for (auto path : {"_Skills/Health/Spend", "RoundAttack/Info", "_UpgradeButton", "_SkillWindow/QuickSkill2"})
        player->Press(path);
      EXPECT_EQ(player->Read("_Skills/Health/_CurrentValue"), std::to_string(player->hero().maxHealth()));
      EXPECT_TRUE(player->hero().GetQuickSkillIndex(SkillType::RoundAttack) == 2 && player->Has("item_sc") == 10);
      player->Tap(Cancel);
      for (auto window : {"_Quests", "_JournalWindow", "_CharactersWindow"}) {
        player->Tap(TabRight);
        // The windows come up in this order to the right of the sheet, and online none of them may
        // stop the game.
        EXPECT_TRUE(top() == window && !paused());
      }
      player->Tap(Cancel);
    });
  // Gives the new maximum health time to reach the other machine.
  Wait(1);
  for (int i : {0, 1})
    EXPECT_EQ(players[i]->Do([] { return hud()._Players[1]->_HealthBar->max(); }), players[1 - i]->hero().maxHealth());
}

TEST_F(SkillSheet, FullSheetFitsInGerman) {
  Player& player = Play(Yard(), Hands::Gamepad);
  App::SetLanguage("de-DE");
  // Comes after the change of language, so the level is built anew with the German texts.
  LeaveAndReturn();
  LevelUp(player, 14);
  for (const char* item : {"hat_horned", "shield_01", "weapon_sword"}) Give(player, item, 1);
  // The numbers are places in the inventory: the hat was given first and the shield second.
  ASSERT_TRUE(player.hero().EquipHat(0) && player.hero().EquipShield(1));
  Give(player, "item_sc", 99999);
  Give(player, "item_crystal_green", 9);
  using enum SkillType;
  // RoundAttack stands twice and reaches its second level; each upgrade must succeed, so the coins
  // and crystals above have to cover the whole list.
  for (SkillType type : {RoundAttack, RoundAttack, Aura, Freeze, LightingAttack, Speed, PoisonAttack, PowerUpArmor})
    ASSERT_TRUE(player.hero().UpgradeSkill(type));
  OpenSheet(player);
  player.Select("_Skills/Block/Spend");
  ui::UISkills& sheet = *hud()._Skills;
  // All three pieces of equipment must show in their slots, and the shield takes the place of the
  // block icon.
  EXPECT_FALSE(sheet._HatSlot->empty() || sheet._ShieldSlot->empty() || sheet._WeaponSlot->empty() ||
               player.Sees("_Skills/_BlockIcon"));
  ExpectToFit("sheet");
  for (auto* slot : hud()._Skills->_Skills->GetAllInChildren<ui::UIHeroSkillSlot>()) {
    SkillType type = slot->_SkillType;
    // Opens the details of each skill slot in turn, learned or not, and closes them again so the
    // next one can be pressed.
    player.Press(rt::EnumName(type) + "/Info");
    Wait(0.2f);
    EXPECT_EQ(kit::LayoutFaults(hud().object()), Lines()) << rt::EnumName(type);
    // Duplicate isn't among the skills learned above, so its details show a skill the hero doesn't
    // have.
    if (type == Duplicate) machine().Picture("skill_locked");
    player.Tap(Cancel);
  }
}

}  // namespace hud_test
