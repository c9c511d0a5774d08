#include "data/localization.h"
#include "game/location/interactable.h"
#include "game/location/location.h"
#include "levels/level_resource_generator.h"
#include "runtime/scene/world.h"
#include "visit.h"

namespace story {
namespace {

void LightTheBraziers(Party& party) {
  Player& player = party.leader();
  for (const char* thing : {"brazier_west", "brazier_south", "lever", "brazier_north"}) {
    player.WalkTo(thing, 2);
    party.Gather();
    // A click that was meant for a creature may have lit it.
    if (!App::game()->location()->GetBehavior<rpg::location::Interactable>(thing)->interacted()) player.Use(thing);
    party.Wait(1);
    if (thing == std::string_view("lever")) party.WorstMoment();  // while the gate swings
  }
}

void FindTheSecretsOfTheWoods(Party& party) {
  Player& player = party.leader();
  player.WalkTo(player.PlaceOf("block") - rt::kRight * 1.8f, 0.3f);
  player.Fight(10);
  player.WalkTo(player.PlaceOf("block") - rt::kRight * 1.8f, 0.15f);
  player.Use("block");
  player.Until("the block to reach the plate", [&] {
    player.Steer({1, 0});
    return !player.Alive("lesson_push");
  });
  player.Steer({});
  player.Tap(ControlType::Action);
  party.Wait(1);
  player.Use("chest");
  player.PickUpAll();
  party.Dig("treasure");
}

void Walk(Party& party) {
  LightTheBraziers(party);
  if (App::isSingle()) FindTheSecretsOfTheWoods(party);
  party.GoThrough("stairs");
  EXPECT_EQ(party.leader().locationID(), kArchive.place);
}

}  // namespace

const Visit kWoods{"level_woods",
                   {.level = 2, .items = {{"shield_01"}, {"hat_hood"}, {"item_torch", 3}, {"item_potion_heal", 2}}},
                   Walk};

using Woods = Party;
VISIT_TESTS(Woods, kWoods)

TEST_F(Woods, ArchiveStaysOpenAfterLastBrazierIsLit) {
  Player& player = Arrive({kWoods.place, {2, {{"item_torch", 2}}}});
  EXPECT_EQ(rt::World::current().All<rpg::Level_ResourceGenerator>().at(0)->torches().size(), 3u);
  EXPECT_NE(player.Nearest("enemy_wolf"), "");
  player.PickUp("spare_torch");
  player.WalkTo(player.PlaceOf("gate") - rt::kForward * 1.5f);
  player.Run({0, 1}, 1);
  EXPECT_LT(player.position().z, player.PlaceOf("gate").z);
  player.WalkTo("plate", 0.3f);
  Wait(1);
  EXPECT_TRUE(player.Alive("lesson_push")) << "a hero is too light";

  FindTheSecretsOfTheWoods(*this);
  EXPECT_EQ(Secrets(player.locationID()), 2);
  EXPECT_FALSE(IsOpen(kArchive.place) || player.Alive("stairs"));
  LightTheBraziers(*this);
  LeaveAndReturn();
  EXPECT_TRUE(IsOpen(kArchive.place) && !player.Alive("lid"));
  player.WalkTo("stairs", 2.5f);
  machine().Picture("stairs");
  player.GoThrough("stairs");
  EXPECT_EQ(player.locationID(), kArchive.place);
}

TEST_F(Woods, WarnHeroBeforeHeEntersInk) {
  Player& player = Arrive(kWoods);
  player.alert = true;
  for (rt::Vec3 shore : {rt::Vec3{18, 0, 10.6f}, rt::Vec3{49.5f, 0, 18}}) {
    player.WalkTo(shore);
    EXPECT_EQ(player.Read("Card/Words"), rpg::Localization::GetUIText("lesson_mud"));
    machine().Picture("ink");
  }
}

}  // namespace story
