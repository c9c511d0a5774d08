// Each place of the first evening by itself, with what the whole evening doesn't come across.

#include "data/game_item_manager.h"

#include "game/events/tq_events.h"
#include "game/location/location.h"
#include "levels/level_resource_generator.h"
#include "runtime/audio/audio_source.h"
#include "runtime/scene/world.h"
#include "shell/on_ui_type.h"
#include "story_test.h"
#include "ui/hud/hud.h"

namespace {

using kit::Hands;
using rpg::ControlType;

class Places : public StoryTest {
 protected:
  // As somebody who has come this far.
  Player& Arrive(std::string_view place, int level, std::vector<std::pair<std::string_view, int>> items) {
    Player& player = Play(place);
    party = {&player};
    while (player.hero().level() < level) player.hero().AddExperience(player.hero().GetNextLevelExperience());
    player.hero().SetHealth(float(player.hero().maxHealth()));
    for (auto [itemID, amount] : items)
      App::game()->PutToBackpack(player.heroID(), rpg::gameitem::GameItemManager::CreateGameItem(itemID), amount);
    Frames(4);
    for (auto [itemID, amount] : items)
      if (!itemID.starts_with("item_")) Wear(player, itemID);
    return player;
  }
  Player& ArriveAtTheYard() { return Arrive(kTollYard, 5, {{"weapon_sword", 1}, {"shield_01", 1}, {"hat_hood", 1}}); }
  static bool Plays(std::string_view clip) {
    return std::ranges::any_of(rt::World::current().All<rt::AudioSource>(), [&](rt::AudioSource* source) {
      return source->IsPlaying(rt::Resources::Load<rt::AudioClip>(clip));
    });
  }
  static int Secrets() { return App::game()->gameVariables()->GetLevelFoundSecrets(App::game()->currentLocationID()); }
};

TEST_F(Places, TheDitchTeachesWithTheKeysAndLetsNobodyOnUnarmed) {
  Player& player = Play(kDitch);
  const rt::Vec3 bed = player.position();
  player.Run({1, 0}, 1);
  EXPECT_LT(Distance(player.position(), bed), 0.1f) << "it lies there for a moment";
  Wait(4);
  EXPECT_EQ(player.Read("Card/Keys"), "W A S D");

  player.WalkTo(player.PlaceOf("crate_south") - rt::kRight * 1.5f);
  EXPECT_EQ(player.Read("Card/Keys"), "Space");
  for (float north : {-1, 0, 1}) player.Run({1, north}, 1);
  EXPECT_LT(player.position().x, player.PlaceOf("crate_south").x);
  EXPECT_FALSE(IsOpen(kCamp));

  LearnInTheDitch(player);
  EXPECT_TRUE(player.hero().shield() && IsOpen(kCamp));
  EXPECT_EQ(player.hero().level(), 2);
}

TEST_F(Places, TheDitchShowsAGamepadItsButtons) {
  Player& player = Play(kDitch, Hands::Gamepad);
  Wait(4);
  machine().Picture("walk");
  EXPECT_TRUE(player.Sees("Card/Keys/Key1/Icon"));
  EXPECT_EQ(player.Read("Card/Keys"), "");
}

TEST_F(Places, TheDitchShowsTheKeysThoughAFriendHasAGamepad) {
  Player& first = *PlayOnCouch(kDitch, 2).front();
  Wait(1);
  EXPECT_EQ(first.Read("Card/Keys"), "W A S D");
  EXPECT_FALSE(first.Alive("shovel") || first.Alive("shield"));
}

TEST_F(Places, TheCampGivesEachThingOnceAndWaitsForItsFirewood) {
  Player& player = Arrive(kCamp, 2, {{"weapon_shovel", 1}, {"item_wood", 3}});
  EXPECT_FALSE(IsOpen(kWoods) || player.Alive("shop_smith") || player.Alive("halloween_prize"));
  for (const char* person : {"npc_smith", "npc_worker", "npc_boiler"}) player.Talk(person, {3});
  player.Talk("npc_huckster", {3});
  player.Talk("npc_boiler", {2});
  EXPECT_EQ(player.Has("item_wood"), 3) << "not yet";
  player.Use("storage");
  player.Until("the chest", [] { return App::onUI() != rpg::OnUIType::None; });
  player.Tap(ControlType::Cancel);

  LeaveAndReturn();
  for (int round = 0; round < 2; ++round)
    for (const char* person : {"npc_smith", "npc_huckster", "npc_worker", "npc_boiler"}) player.Talk(person);
  for (auto [itemID, amount] :
       {std::pair{"item_torch", 3}, {"item_bomb", 2}, {"item_skin", 2}, {"item_potion_heal", 2}, {"item_wood", 0}})
    EXPECT_EQ(player.Has(itemID), amount) << itemID;
  EXPECT_TRUE(IsOpen(kWoods) && !IsOpen(kTollYard));

  Dig(player, "savings");
  EXPECT_EQ(Secrets(), 1);
}

TEST_F(Places, TheCampPointsToOdoThenToTheRoadAndWithTheHammerBack) {
  Player& player = Arrive(kCamp, 2, {});
  auto goal = [] { return rt::World::current().All<rpg::ui::HUD>().at(0)->tasks().GetTaskPoint(false, true); };
  EXPECT_EQ(goal(), player.PlaceOf("npc_smith"));
  player.Talk("npc_smith", {3});
  Wait(1);
  EXPECT_EQ(goal(), player.PlaceOf("exit"));
  rpg::game::TQEvents::SendM2A_GiveQuestItem({}, "item_quest_smithhammer");
  Wait(1);
  EXPECT_EQ(goal(), player.PlaceOf("npc_smith"));
}

TEST_F(Places, EachHasItsMusicAndTheTollKeeperHisOwn) {
  Player& player = ArriveAtTheYard();
  EXPECT_FALSE(Plays("Music/boss"));
  player.WalkTo("keeper", 7);
  Wait(3);
  EXPECT_TRUE(Plays("Music/boss"));
  for (auto [place, music] : {std::pair{kCamp, "Music/camp"}, {kWoods, "Music/woods"}, {kArchive, "Music/dungeon"}}) {
    App::LoadLevel(std::string(place));
    UntilShown();
    Wait(3);
    EXPECT_TRUE(Plays(music)) << place;
    machine().Picture(place);
  }
  App::LoadLevel(std::string(kCamp));
  UntilShown();
  player.GoThrough("exit");
  Wait(3);
  EXPECT_TRUE(Plays("Music/map"));
}

TEST_F(Places, TasksAndPickingUpAreHeard) {
  Player& player = Play(kDitch);
  auto hear = [&](std::string_view clip) { player.Until(clip, [&] { return Plays(clip); }); };
  hear("Sounds/UI/notice");
  Wait(3);
  player.PickUp("shovel");
  hear("Sounds/Items/take");
  hear("Sounds/UI/task_done");
  EXPECT_FALSE(Plays("Sounds/UI/notice")) << "one sound for one banner";
}

TEST_F(Places, TheWoodsOpenTheArchiveWithTheLastBrazierAndKeepItOpen) {
  Player& player = Arrive(kWoods, 2, {{"weapon_shovel", 1}, {"item_torch", 2}});
  EXPECT_EQ(rt::World::current().All<rpg::Level_ResourceGenerator>().at(0)->torches().size(), 3u);
  player.PickUp("spare_torch");
  player.WalkTo(player.PlaceOf("gate") - rt::kForward * 1.5f);
  player.Run({0, 1}, 1);
  EXPECT_LT(player.position().z, player.PlaceOf("gate").z);
  player.WalkTo("plate", 0.3f);
  Wait(1);
  EXPECT_TRUE(player.Alive("lesson_push")) << "a hero is too light";

  FindTheSecretsOfTheWoods(player);
  EXPECT_EQ(Secrets(), 2);
  EXPECT_FALSE(IsOpen(kArchive) || player.Alive("stairs"));
  LightTheBraziers(player);
  LeaveAndReturn();
  EXPECT_TRUE(IsOpen(kArchive) && !player.Alive("lid"));
  player.WalkTo("stairs", 2.5f);
  machine().Picture("stairs");
  player.GoThrough("stairs");
  EXPECT_EQ(player.locationID(), kArchive);
}

TEST_F(Places, TheTollKeeperBeatsWhoeverOnlyStrikes) {
  Player& player = ArriveAtTheYard();
  player.WalkTo("keeper", 3);
  player.Until(
      "an end",
      [&] {
        if (!player.hero().alive() || !player.Alive("keeper")) return true;
        const rt::Vec3 way = player.PlaceOf("keeper") - player.position();
        player.Steer(way.Length() > 1.7f ? rt::Vec2{way.x, way.z} : rt::Vec2{});
        player.Hold(ControlType::Action);
        player.Release(ControlType::Action);
        return false;
      },
      120);
  ASSERT_TRUE(player.Alive("keeper"));
  auto* keeper = App::game()->location()->GetBehavior<rpg::location::ITarget>("keeper");
  EXPECT_LT(keeper->health(), 0.8f * keeper->maxHealth()) << "the blows did land";

  player.Rest();
  player.Until("the question", [&] { return player.Sees("_RestartButton"); });
  player.Press("_RestartButton");
  player.Until("another try", [&] { return !player.playing(); });
  UntilShown();
  EXPECT_TRUE(player.hero().alive() && player.Alive("keeper") && player.Alive("lesson_keg"));
  EXPECT_GT(Distance(player.position(), player.PlaceOf("keeper")), 12);
}

TEST_F(Places, TheTollKeeperFallsToHisOwnKegsAndTheGateOpens) {
  Player& player = ArriveAtTheYard();
  player.Attack(player.Nearest("hp_bush"));
  player.Use("takings");
  ReachTheYard(player);
  FightWithKegs(player);
  EXPECT_EQ(Secrets(), 1);
  LeaveAndReturn();
  EXPECT_FALSE(player.Alive("keeper"));
  player.WalkTo("gate", 2);
  Wait(0.5f);
  EXPECT_TRUE(player.Read("Card").find("The tale goes no further") != std::string::npos) << "nobody is left wondering";
  machine().Picture("note");
  player.WalkTo("exit", 3);
  machine().Picture("through");
}

}  // namespace
