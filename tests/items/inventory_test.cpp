#include "items/items_test.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/rect.h"

namespace items_test {

using enum ControlType;

using InventoryByDevice = WithEachDevice;
INSTANTIATE_TEST_SUITE_P(, InventoryByDevice, kEachDevice, kit::NameOfHands);

TEST_P(InventoryByDevice, ItemsCanBeEquippedDroppedAndSorted) {
  Player& player = PlayWith({{"weapon_club", 1}, {"item_wood", 9}, {"hat_hood", 1}, {"item_stone", 1}}, GetParam());
  player.Tap(Inventory);
  EXPECT_FALSE(player.hero().betterItem);
  EXPECT_EQ(player.Read("Carried/Slots"), "+3 9 +2") << "against what is worn; one of a kind has no number";

  Press(player, {"Carried/Slot0", "Equip", "Carried/Slot2", "Equip"});
  EXPECT_EQ(Wearing(player), "hat_hood - weapon_club");
  EXPECT_EQ(Carried(player), "- wood*9 - stone");
  EXPECT_EQ(player.Read("_Inventory/Figures"), "Health 100 Damage 13 Armour 2 Block 1");

  Press(player, {"_WeaponSlot", "Unequip", "_WeaponSlot"});
  EXPECT_EQ(player.Read("Details/Buttons"), "") << "the last weapon stays in the hand";
  player.Tap(Cancel);
  Press(player, {"_HatSlot", "Drop", "Carried/Slot3", "Drop", "Carried/Slot1", "Drop"});
  EXPECT_EQ(player.Read("DropAmount/_Amount"), "9");
  for (int i = 0; i < 2; ++i) player.Tap(Left), Frames();
  Press(player, {"Confirm"});
  EXPECT_EQ(Wearing(player), "- - weapon_shovel");
  EXPECT_EQ(Carried(player), "weapon_club wood*2");
  EXPECT_EQ(OnTheGround(), "hat_hood*1 item_stone*1 item_wood*7 ");

  Press(player, {"Carried/Sort"});
  EXPECT_EQ(Carried(player), "wood*2 weapon_club");
  player.Tap(UIAction2);
  EXPECT_EQ(Carried(player), "weapon_club wood*2");
  player.Tap(Cancel);
  EXPECT_FALSE(paused());
}

TEST_P(InventoryByDevice, ItemAssignedToQuickSlotCanBeUsedDuringPlay) {
  Player& player = PlayWith({{"item_apple", 2}}, GetParam());
  player.usesPotions = false;
  player.Tap(Inventory);
  Press(player, {"Carried/Slot0"});
  rt::SceneObject* selected = rt::Focus::selected();
  for (auto [key, expected] : {std::pair{QuickPanel3, "- - apple*2"}, {QuickPanel3, ""}, {QuickPanel2, "- apple*2"}}) {
    player.Tap(key);
    Frames();
    EXPECT_EQ(Shown("Details/_QuickPanel"), expected);
    EXPECT_EQ(rt::Focus::selected(), selected) << "the D-pad sets slots here, and moves nothing";
  }
  if (GetParam() != Hands::Gamepad) Press(player, {"Details/QuickItem3", "Details/QuickItem1"});
  player.Tap(Cancel);
  player.Tap(Cancel);
  EXPECT_EQ(Shown("_DefaultGameHUD/QuickPanel"), "- apple*2");

  player.hero().SetHealth(10);
  for (int i = 0; i < 3; ++i) {
    if (GetParam() == Hands::Mouse) player.Press("QuickPanel/QuickItem1");
    else player.Tap(QuickPanel2);
    Wait(0.2f);
  }
  EXPECT_EQ(player.hero().uiHealth(), 40);
  EXPECT_EQ(Shown("_DefaultGameHUD/QuickPanel"), "- apple*0");
}

using Inventories = ItemsTest;

TEST_F(Inventories, DraggingLosesAndDuplicatesNothing) {
  Player& player =
      PlayWith({{"item_wood", 2}, {"weapon_club", 1}, {"item_wood", 3}, {"shield_01", 1}, {"item_apple", 1}});
  player.Tap(Inventory);
  struct Step {
    const char *from, *to, *carried, *worn;
  };
  for (const Step& step : std::initializer_list<Step>{
           {"Carried/Slot0", "Carried/Slot2", "- weapon_club wood*5 shield_01 apple", "- - weapon_shovel"},
           {"Carried/Slot4", "Carried/Slot2", "- weapon_club apple shield_01 wood*5", "- - weapon_shovel"},
           {"Carried/Slot3", "_HatSlot", "- weapon_club apple shield_01 wood*5", "- - weapon_shovel"},
           {"Carried/Slot3", "Carried/Sort", "- weapon_club apple shield_01 wood*5", "- - weapon_shovel"},
           {"_WeaponSlot", "Carried/Slot0", "- weapon_club apple shield_01 wood*5", "- - weapon_shovel"},
           {"Carried/Slot3", "_ShieldSlot", "- weapon_club apple - wood*5", "- shield_01 weapon_shovel"},
           {"Carried/Slot1", "_WeaponSlot", "- - apple - wood*5", "- shield_01 weapon_club"},
           {"_ShieldSlot", "Carried/Slot2", "- - apple - wood*5", "- shield_01 weapon_club"},  // the model refuses
           {"_ShieldSlot", "Carried/Slot5", "- - apple - wood*5 shield_01", "- - weapon_club"}}) {
    SCOPED_TRACE(fmt::format("{} to {}", step.from, step.to));
    Drag(step.from, step.to);
    EXPECT_EQ(Carried(player), step.carried);
    EXPECT_EQ(Wearing(player), step.worn);
  }

  player.Tap(UIAction2);
  EXPECT_EQ(Carried(player), "apple wood*5 shield_01") << "gaps are closed first";

  // Closed in the middle of a drag
  rt::Vec2 at = UiDriver::Find("Carried/Slot0")->Get<rt::Button>()->rect().screenArea().middle();
  machine().mouse().Move(at), machine().mouse().Press(), Frames();
  machine().mouse().Move(at + rt::Vec2{90, -90}), Frames();
  ASSERT_EQ(Shown("Carried/Slots"), "- wood*5 shield_01");
  machine().Picture("dragging");
  player.Tap(Inventory);
  machine().mouse().Release();
  player.Tap(Inventory);
  EXPECT_EQ(Carried(player), "apple wood*5 shield_01");
}

TEST_F(Inventories, BackpackClosesAfterUsingBombButNotFood) {
  Player& player = PlayWith({{"item_apple", 2}, {"item_potion_attack", 1}, {"item_bomb", 2}, {"item_wood", 1}});
  player.usesPotions = false;
  player.hero().SetHealth(50);
  player.Tap(Inventory);
  Press(player, {"Carried/Slot3"});
  EXPECT_TRUE(player.Read("Details/Buttons") == "Drop" && !player.Sees("Details/_QuickPanel"));
  Press(player, {"Details/Dismiss", "Carried/Slot0", "Use"});
  EXPECT_EQ(player.Read("Details/_HealthBar"), "65");
  EXPECT_TRUE(player.Sees("HealEffect"));
  Press(player, {"Use"});
  EXPECT_TRUE(top() == "_Inventory" && !player.Sees("Details/Panel"));
  EXPECT_EQ(Carried(player), "- potion_attack bomb*2 wood");

  Press(player, {"Carried/Slot1", "Use"});
  EXPECT_FALSE(paused());
  player.Until("the potion to be drunk", [&] { return player.Has("item_potion_attack") == 0; });
  Wait(2);
  player.Tap(Inventory);
  EXPECT_EQ(player.Read("_Inventory/Damage"), "Damage 18");
  Press(player, {"Carried/Slot2", "Use"});
  EXPECT_FALSE(paused());
}

TEST_F(Inventories, DoubleClickInDetailsCountsOnce) {
  Amounts things{{"item_apple", 1}};
  things.resize(16, {"weapon_club", 1});  // so that one lies below the button that drops another
  Player& player = PlayWith(things);
  player.Tap(Inventory);
  auto doubleClick = [&](std::string_view path) {
    Wait(1);
    const rt::Vec2 at = UiDriver::Find(path)->Get<rt::Rect>()->screenArea().middle();
    for (int click = 0; click < 2; ++click) machine().mouse().Click(at), Wait(0.4f);
  };
  Press(player, {"Carried/Slot0"});
  doubleClick("Details/QuickItem2");
  EXPECT_EQ(Shown("Details/_QuickPanel"), "- - apple");
  Press(player, {"Details/Dismiss", "Carried/Slot1"});
  doubleClick("Details/Buttons/Drop");
  EXPECT_EQ(OnTheGround(), "weapon_club*1 ");
  EXPECT_FALSE(player.Sees("Details/Panel")) << "of the next club";
}

TEST_F(Inventories, CouchPlayersSeeTheirOwnBackpack) {
  auto players = PlayOnCouch(Market(), 4);
  Pack(*players[0], {{"item_apple", 3}});
  Pack(*players[1], {{"hat_hood", 1}, {"item_bomb", 12}});
  Hero& first = players[0]->hero();
  ASSERT_TRUE(first.SetUpgradeIndex("Backpack", 2));
  first.UpdateAfterUpgrade();
  first.SetQuickPanelItem(0, "item_apple");
  players[1]->hero().SetQuickPanelItem(3, "item_bomb");
  Frames(2);
  EXPECT_EQ(Shown("Couch1") + ", " + Shown("Couch2"), "apple*3, - - - bomb*12");
  ExpectToFit("couch");

  for (Player* player : {players[0], players[1]}) {
    player->Tap(Inventory);
    EXPECT_EQ(Carried(*player), Held(player->hero()));
    EXPECT_EQ(int(UiDriver::Find("Carried/Slots")->transform().childCount()), player->hero().backpack().slotCount());
    if (player == players[1]) Press(*player, {"Carried/Slot0", "Equip"});
    player->Tap(Cancel);
  }
  EXPECT_TRUE(players[1]->hero().hat() && !first.hat());
}

TEST_F(Inventories, SkillButtonUsesSkillAndWaitsForCooldown) {
  Player& player = PlayWith({});
  Hero& hero = player.hero();
  constexpr auto kSkill = Hero::SkillType::RoundAttack;
  while (hero.level() < hero.GetSkill(kSkill)->heroLevel()) hero.AddExperience(hero.GetNextLevelExperience());
  ASSERT_TRUE(hero.UpgradeSkill(kSkill) && hero.SetQuickSkill(kSkill, 1));
  Frames(2);
  EXPECT_TRUE(player.Sees("QuickSkill1/_SkillIcon") && !player.Sees("QuickSkill0/_SkillIcon"));
  player.Press("QuickSkill1");
  player.Until("the skill to cool down", [&] { return player.Sees("QuickSkill1/_CooldownIndicator"); });
  auto* button = UiDriver::Find("QuickSkill1")->Get<rt::Button>();
  EXPECT_TRUE(hero.GetSkill(kSkill)->onCooldown() && !button->interactable());
  Wait(1);
  machine().Picture("cooldown");
  player.Until("the cooldown to end", [&] { return !hero.GetSkill(kSkill)->onCooldown(); });
  Frames();
  EXPECT_TRUE(button->interactable() && !player.Sees("QuickSkill1/_CooldownIndicator"));
}

TEST_F(Inventories, GiftIconsFlyToPortraitUnlessWindowOpens) {
  Player& player = PlayWith({});
  auto give = [&](int amount, bool byInteraction) {
    game().PutToBackpack(player.heroID(), gameitem::GameItemManager::CreateGameItem("item_apple"), amount, -1,
                         byInteraction);
    Frames(2);
    return Flying();
  };
  EXPECT_EQ(give(4, false), 0);
  EXPECT_EQ(give(4, true), 7);
  Wait(0.7f);
  machine().Picture("flying");
  player.Until(
      "the flying icons to arrive", [] { return Flying() == 0; }, 4);
  EXPECT_EQ(give(3, true), 3);
  player.Tap(Inventory);
  EXPECT_EQ(Flying(), 0);
}

using ChestByDevice = WithEachDevice;
INSTANTIATE_TEST_SUITE_P(, ChestByDevice, kEachDevice, kit::NameOfHands);

TEST_P(ChestByDevice, ItemsCanBeStoredTakenAndStacked) {
  Player& player = PlayWith({{"item_wood", 2}, {"weapon_club", 1}, {"item_wood", 3}, {"item_stone", 4}}, GetParam());
  Open(player, "storage");
  Press(player, {"Carried/Slot1"});
  EXPECT_EQ(player.Read("Details/Buttons"), "Store Drop");
  Press(player, {"ToChest", "Carried/Slot0", "ToChest"});
  if (GetParam() == Hands::Mouse) {
    Drag("Carried/Slot2", "Stored/Slot1");
  } else {
    player.Select("Carried/Slot2");
    player.Hold(MoveToChestBackpack), Frames(5), player.Release(MoveToChestBackpack);
  }
  EXPECT_EQ(Stored(player) + ", " + Carried(player), "weapon_club wood*5, - - - stone*4");

  Press(player, {"Stored/Sort", "Carried/Sort"});
  EXPECT_EQ(Stored(player) + ", " + Carried(player), "wood*5 weapon_club, stone*4");
  Press(player, {"Stored/Slot1", "ToBackpack", "Stored/Slot0", "Drop"});
  player.Tap(Left);
  Press(player, {"Confirm"});
  EXPECT_EQ(Stored(player) + ", " + Carried(player), "wood, stone*4 weapon_club");
  EXPECT_EQ(OnTheGround(), "item_wood*4 ");

  player.Tap(Cancel);
  while (player.hero().backpack().HasEmptySlot()) Give(player, "hat_hood", 1);
  Wait(2);
  Open(player, "storage");
  Press(player, {"Stored/Slot0"});
  EXPECT_EQ(player.Read("Details/Buttons"), "Drop") << "there is no room for it";
}

// The game is paused below the window, so the slots can change before the hero drinks.
TEST_F(Inventories, HeroDrinksChosenPotionThoughItIsMoved) {
  Player& player = PlayWith({{"item_potion_attack", 1}, {"item_potion_defence", 1}}, Hands::Mouse);
  player.hero().SetQuickPanelItem(0, "item_potion_attack");
  player.Tap(QuickPanel1);
  player.Tap(Inventory);
  Frames(3);
  Drag("_Inventory/Slot1", "_Inventory/Slot0");
  player.Tap(Cancel);
  player.Until("the potion to be drunk", [&] { return player.Has("item_potion_attack") == 0; });
  EXPECT_EQ(Held(player.hero()), "potion_defence");

  Give(player, "item_potion_attack", 1);
  Open(player, "storage");
  Press(player, {"Carried/Slot0", "Use"});
  player.Tap(Cancel);
  Drag("Carried/Slot1", "Carried/Slot0");
  Press(player, {"Carried/Slot0", "Use"});
  while (!top().empty()) player.Tap(Cancel), Frames(3);
  player.Until(
      "both to be drunk", [&] { return Held(player.hero()).empty(); }, 5);
}

// The chest stays open, and the game below it is paused.
TEST_F(Inventories, HeroDrinksOneOfEachPotionChosenInChest) {
  Player& player =
      PlayWith({{"item_potion_attack", 2}, {"item_potion_defence", 3}, {"item_potion_speed", 2}}, Hands::Mouse);
  Open(player, "storage");
  for (const char* slot : {"Carried/Slot0", "Carried/Slot1", "Carried/Slot1", "Carried/Slot2"}) {
    Press(player, {slot, "Use"});
    player.Tap(Cancel);
  }
  while (!top().empty()) player.Tap(Cancel), Frames(3);
  Wait(4);
  EXPECT_EQ(Held(player.hero()), "potion_attack potion_defence*2 potion_speed");
}

TEST_F(Inventories, ChosenPotionIsDrunkOnlyIfHeroStillHasIt) {
  Player& player = PlayWith({{"item_potion_attack", 1}, {"item_potion_defence", 1}}, Hands::Mouse);
  player.hero().SetQuickPanelItem(0, "item_potion_attack");
  player.Tap(QuickPanel1);
  player.Tap(Inventory);
  Frames(3);
  Press(player, {"Carried/Slot0", "Drop"});
  player.Tap(Cancel);
  Wait(1);
  EXPECT_EQ(Held(player.hero()) + ", " + OnTheGround(), "- potion_defence, item_potion_attack*1 ");
  EXPECT_FALSE(player.hero().HasPowerUp(rpg::game::PowerUpType::Damage));

  Open(player, "storage");
  Press(player, {"Carried/Slot1", "ToChest", "Stored/Slot0", "Use"});
  player.Tap(Cancel);
  Press(player, {"Stored/Slot0", "ToBackpack"});
  EXPECT_EQ(Stored(player) + ", " + Carried(player), ", potion_defence");
  while (!top().empty()) player.Tap(Cancel), Frames(3);
  Wait(1);
  EXPECT_EQ(Held(player.hero()), "") << "he still has it, in the backpack";
}

// Online, the game goes on below the window.
TEST_F(Inventories, DetailsCloseWhenAnotherItemComesIntoSlot) {
  Player& player = *PlayOnline(Market(), 1)[0];
  for (const char* open : {"Drop", "Confirm"}) {
    Pack(player, {{"item_wood", 2}});
    player.Tap(Inventory);
    Press(player, {"Carried/Slot0"});
    if (open == std::string_view("Confirm")) Press(player, {"Drop"});
    ASSERT_TRUE(player.Sees(open));
    player.hero().TakeFromBackpack(BackpackType::Backpack, "item_wood", 2);
    Give(player, "item_stone", 2);
    Frames(3);
    EXPECT_EQ(Carried(player), "stone*2");
    EXPECT_FALSE(player.Sees(open)) << "it would drop the stones";
    player.Tap(Cancel);
    Frames(3);
  }
}

TEST_F(Inventories, ChestKeysActOnItemUnderMouse) {
  Player& player = PlayWith({{"item_wood", 2}, {"weapon_club", 1}, {"item_stone", 4}}, Hands::Mouse);
  Open(player, "storage");
  for (const char* slot : {"Carried/Slot2", "Carried/Slot1"}) {
    player.Select(slot);
    player.Tap(MoveToChestBackpack);
    Frames(3);
  }
  EXPECT_EQ(Stored(player) + ", " + Carried(player), "stone*4 weapon_club, wood*2");
  player.Select("Stored/Slot1");
  Frames(2);
  EXPECT_EQ(player.Read("Stored/Sort") + ", " + player.Read("Carried/Sort"), "Sort R, Sort");
  for (int order = 0; order < 2; ++order) player.Tap(UIAction2), Frames(3);
  EXPECT_EQ(Stored(player), "weapon_club stone*4");
}

}  // namespace items_test
