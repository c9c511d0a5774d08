#include <random>

#include "game/events/items.h"
#include "game/events/tq_event_names.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "items/items_test.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/rect.h"
#include "services/shop.h"
#include "shell/settings.h"
#include "ui/hud/items/ui_skill_slot.h"

namespace items_test {

using enum ControlType;
using AllWindows = ItemsTest;

TEST_F(AllWindows, FitEveryScreenEmptyAndFullInGerman) {
  Player& player = PlayWith({}, Hands::Gamepad);
  App::SetLanguage("de-DE");
  LeaveAndReturn();
  auto look = [&](std::string name, std::string_view loid) {
    if (loid.empty()) player.Tap(Inventory);
    else Open(player, loid);
    ExpectToFit(name);
  };
  auto close = [&] {
    while (paused()) player.Tap(Cancel);
  };
  look("inventory_empty", ""), close();
  look("chest_empty", "storage"), close();
  look("shop_poor", "smith");
  player.Tap(TabRight);
  ExpectToFit("sell_empty"), close();

  Hero& hero = player.hero();
  hero.AddExperience(9000);
  ASSERT_TRUE(hero.SetUpgradeIndex("Backpack", 4) && hero.SetUpgradeIndex("CampChest", 3));
  hero.UpdateAfterUpgrade();
  Pack(player, {{"item_potion_heal", 12},
                {"weapon_thornblade", 1},
                {"item_sc", 123456},
                {"hat_horned", 1},
                {"shield_02", 1},
                {"weapon_sword", 1},
                {"hat_hood", 1},
                {"shield_03", 1}});
  hero.GetFromBackpack<gameitem::Weapon>(5)->SetUpgradeIndex(gameitem::Weapon::UPGRADE_PARAMETER_NAME, 3);
  hero.EquipHat(3), hero.EquipShield(4), hero.EquipWeapon(5);
  for (int amount = 0; auto& good : gameitem::GameItemManager::GetAllGameItems()) {
    if (!good->asItem()) continue;
    hero.PutToBackpack(BackpackType::Backpack, good, amount += 7);
    hero.PutToBackpack(BackpackType::CampChest, good, amount);
  }
  hero.SetQuickPanelItem(0, "item_potion_heal");
  hero.SetHealth(70);
  player.usesPotions = false;

  look("inventory", "");
  Press(player, {"Carried/Slot0"}), ExpectToFit("details_potion"), player.Tap(Cancel);
  Press(player, {"Carried/Slot1"}), ExpectToFit("details_weapon"), player.Tap(Cancel);
  Press(player, {"Carried/Slot2", "Drop"}), ExpectToFit("drop"), close();
  look("chest", "storage");
  Press(player, {"Carried/Slot0"}), ExpectToFit("details_in_chest"), close();
  Open(player, "smith");
  ExpectToFit("sell");
  player.Tap(TabRight), ExpectToFit("upgrade");
  player.Tap(TabRight), ExpectToFit("buy");
  Press(player, {"item_metal/Buy"}), ExpectToFit("amount"), close();

  for (auto& [name, number] : rt::TypeOf<Hero::SkillType>().enumerators)
    EXPECT_TRUE(number == 0 || ui::UISkillSlot::LoadIcon(Hero::SkillType(number))) << name;
}

// Nothing can be used up here, so all that there was is carried, worn, stored or on the ground.
// RANDOM_STEPS=6000 for a long run.
TEST_F(AllWindows, RandomInputNeverLosesOrDuplicatesItems) {
  Player& player = PlayWith({{"item_wood", 400},
                             {"weapon_club", 1},
                             {"item_wood", 300},
                             {"shield_01", 1},
                             {"hat_hood", 1},
                             {"hat_helmet", 1},
                             {"item_stone", 500},
                             {"weapon_sword", 1}});
  Hero& hero = player.hero();
  auto everything = [&] {
    std::map<std::string, int> sums;
    auto add = [&](const auto& item, int amount) {
      if (item) sums[item->instanceID()] += amount;
    };
    for (BackpackType type : {BackpackType::Backpack, BackpackType::CampChest})
      for (auto& slot : hero.GetBackpack(type)->slots()) add(slot.item(), slot.amount());
    add(hero.hat(), 1), add(hero.shield(), 1), add(hero.equippedWeapon(), 1);
    game().location()->ForEach([&](location::ILocationObject& object) {
      if (auto* drop = object.behaviorAs<location::Drop>()) add(drop->dropItem, drop->dropAmount);
    });
    return sums;
  };
  const auto before = everything();

  std::mt19937 random(7);
  auto somewhere = [&] {
    auto controls = hud().topWindow()->object().GetAllInChildren<rt::Control>(false);
    std::erase_if(controls, [&](rt::Control* control) {  // mostly where something happens
      auto* slot = control->Get<ui::UISlot>();
      return control->name() == "Close" || ((slot ? slot->empty() : control->name() == "Drop") && random() % 8 != 0);
    });
    return controls[random() % controls.size()]->rect().screenArea().middle();
  };
  constexpr ControlType kKeys[] = {Up, Down, Left, Right, Submit, Cancel, UIAction2, MoveToChestBackpack};
  const char* steps = std::getenv("RANDOM_STEPS");
  kit::Mouse& mouse = machine().mouse();
  for (int step = 0; step < (steps ? std::atoi(steps) : 300); ++step) {
    bool chest = step / 50 % 2;
    if (top() != (chest ? "_ChestWindow" : "_Inventory")) {
      hud().CloseCurrentWindow();
      hud().OpenWindow(hud().object().Find(chest ? "_ChestWindow" : "_Inventory")->Get<ui::Window>(), player.heroID());
      Frames();
    }
    if (int kind = int(random() % 3); kind == 0) {
      player.Tap(kKeys[random() % std::size(kKeys)]);
    } else {
      mouse.Move(somewhere()), mouse.Press(), Frames();
      if (kind == 1) mouse.Move(somewhere()), Frames();
      mouse.Release();
    }
    Frames(2);
    ASSERT_EQ(everything(), before) << "at step " << step;
    if (top().empty()) continue;
    ASSERT_EQ(Carried(player), Held(hero)) << "at step " << step;
    ASSERT_EQ(chest ? Stored(player) : Wearing(player), chest ? Held(hero, BackpackType::CampChest) : Worn(hero));
  }
  EXPECT_GT(machine().Heard(TQEventType::S2S_ItemEquipped), 2);
  EXPECT_GT(machine().Heard(TQEventType::S2S_TakenFromBackpack), 2);
}

TEST_F(AllWindows, RandomKeysInShopNeverLoseSelection) {
  Player& player = PlayWith({{"item_sc", 50000},
                             {"weapon_club", 1},
                             {"item_wood", 90},
                             {"item_skin", 9},
                             {"item_wood", 4},
                             {"item_stone", 20}},
                            Hands::Gamepad);
  Open(player, "smith");
  player.Tap(TabLeft);
  std::mt19937 random(7);
  constexpr ControlType kKeys[] = {Up, Down, Down, Left, Right, Submit, Submit, TabLeft, TabRight, SellAll};
  const char* steps = std::getenv("RANDOM_STEPS");
  for (int step = 0; step < (steps ? std::atoi(steps) : 300); ++step) {
    player.Tap(kKeys[random() % std::size(kKeys)]);
    Frames();
    rt::SceneObject* selected = rt::Focus::selected();
    ASSERT_TRUE(player.Sees("_NoRows") || (selected && selected->activeInHierarchy())) << step << UiDriver::Dump();
  }
  for (auto type : {TQEventType::S2S_ItemBought, TQEventType::S2S_ItemSold, TQEventType::A2A_ItemUpgraded})
    EXPECT_GT(machine().Heard(type), 0) << rt::EnumName(type);
}

}  // namespace items_test
