#include "story_test.h"

#include "game/location/location.h"

using rpg::ControlType;
using rt::Vec2;
using rt::Vec3;
using namespace std::string_literals;

namespace {

Vec2 Way(Vec3 from, Vec3 to) {
  return {to.x - from.x, to.z - from.z};
}

}  // namespace

void StoryTest::Gather(Player& player) {
  player.Fight(7);
  player.PickUpAll();
}

void StoryTest::Dig(Player& player, std::string_view loid) {
  player.WalkTo(loid, 0.5f);
  player.Fight(8);
  player.WalkTo(loid, 0.5f);
  player.Tap(ControlType::Dig);
  player.Wait(3.5f);
  player.PickUpAll();
}

void StoryTest::LearnInTheDitch(Player& player) {
  Wait(4);
  if (App::isSingle()) player.PickUp("shovel");
  for (const char* crate : {"crate_north", "crate_south"}) player.Attack(crate);
  Gather(player);
  if (App::isSingle()) player.PickUp("shield");
  player.Attack("spitter");
  Gather(player);
  if (player.Alive("torch")) player.PickUp("torch");
  player.Use("brazier");
  Dig(player, "treasure");
}

void StoryTest::MeetTheCamp(Player& player) {
  player.Talk("npc_smith", {1, 1, 1});
  player.Talk("npc_huckster", {1});
  Wear(player, "hat_hood");
  player.Talk("npc_boiler");
  while (player.Has("item_wood") < 3) {
    player.Attack(player.Nearest("hp_tree"));
    player.PickUpAll();
  }
  player.Talk("npc_boiler", {1});
}

void StoryTest::LightTheBraziers(Player& player) {
  for (const char* thing : {"brazier_west", "brazier_south", "lever", "brazier_north"}) {
    player.WalkTo(thing, 2);
    Gather(player);
    player.Use(thing);
    Wait(1);
  }
}

void StoryTest::FindTheSecretsOfTheWoods(Player& player) {
  player.WalkTo(player.PlaceOf("block") - rt::kRight * 1.8f, 0.3f);
  player.Fight(10);
  player.WalkTo(player.PlaceOf("block") - rt::kRight * 1.8f, 0.15f);
  player.Use("block");
  player.Steer({1, 0});
  player.Until("the plate", [&] { return !player.Alive("lesson_push"); });
  player.Steer({});
  player.Tap(ControlType::Action);
  Wait(1);
  player.Use("chest");
  player.PickUpAll();
  Dig(player, "treasure");
}

void StoryTest::ReachTheYard(Player& player) {
  player.Talk("npc_queuer", {1, 1, 1});
  player.WalkTo("shrine", 2);
  Gather(player);
  if (player.hero().health() < float(player.hero().maxHealth())) player.Use("shrine");
  player.WalkTo("lesson_keg", 1.5f);
}

// Carries a keg to his feet, and runs when he lifts the stamp.
void StoryTest::FightWithKegs(Player& player) {
  auto toKeeper = [&] { return Way(player.position(), player.PlaceOf("keeper")); };
  const auto* keeper = App::game()->location()->GetBehavior<rpg::location::ITarget>("keeper");
  auto beaten = [&] { return !player.Alive("keeper"); };
  auto near = [&](std::string_view loid) { return Distance(player.PlaceOf(loid), player.PlaceOf("keeper")) < 4; };
  for (Player* each : party) each->spared = {"enemy_toll_keeper"}, each->shunned = "keeper";
  for (int rounds = 0; !beaten(); ++rounds) {
    if (rounds == 30) player.GiveUp("the Toll Keeper's end");
    player.Fight(14);
    player.Until("a keg", [&] { return !player.Nearest("inter_powder_keg").empty(); });
    const std::string keg = player.Nearest("inter_powder_keg");
    player.WalkTo(player.PlaceOf(keg), 1.6f);  // it may go up meanwhile
    if (const std::string imp = player.Nearest("enemy_imp");
        !imp.empty() && Distance(player.PlaceOf(imp), player.position()) < 8)
      continue;  // no fencing beside the powder
    if (!beaten() && player.Alive(keg) && !near(keg)) player.Use(keg);
    player.Until("to stand before him", [&] {
      if (!beaten()) player.Steer(toKeeper());
      return beaten() || toKeeper().Length() < 3.2f;
    });
    player.Steer({});
    player.Tap(ControlType::Action);
    player.Until("his blow", [&] { return beaten() || player.Strikes("keeper"); });
    player.Guard("the blast", [&] { return beaten() || !player.Strikes("keeper"); });
    Wait(1);
    if (!beaten() && keeper->health() < 100) player.Attack("keeper");
  }
  player.Fight(20);
  Wait(2);
}

void StoryTest::FetchTheHammer(Player& player) {
  auto chests = App::game()->location()->GetAllLocationObjects();
  auto keyChest = std::ranges::find_if(chests, [](auto* object) { return object->loid().ends_with(":key"); });
  ASSERT_NE(keyChest, chests.end());
  for (const std::string& thing : {(*keyChest)->loid(), player.Nearest("inter_archive_door"), "hammer_chest"s}) {
    player.WalkTo(thing, 2.5f);
    Gather(player);
    player.Use(thing);
    Wait(2);
    EXPECT_EQ(player.Has("item_quest_archive_key"), int(thing.ends_with(":key"))) << "it flies to the hero";
    player.PickUpAll(4);
  }
}

void StoryTest::Wear(Player& player, std::string_view itemID) {
  const auto& slots = player.hero().backpack().slots();
  auto slot = std::ranges::find_if(slots, [&](auto& one) { return !one.empty() && one.item()->itemID() == itemID; });
  if (slot == slots.end()) return;
  player.Tap(ControlType::Inventory);
  PressEach(player, {fmt::format("Carried/Slot{}", slot - slots.begin()), "Equip"});
  player.Tap(ControlType::Cancel);
  Frames(3);
}

void StoryTest::PressEach(Player& player, std::initializer_list<std::string_view> paths) {
  for (std::string_view path : paths) {
    player.Press(path);
    Frames(3);
  }
}
