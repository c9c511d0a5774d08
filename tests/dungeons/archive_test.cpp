// The buried archive, as it is shipped.

#include "data/localization.h"
#include "dungeons_kit.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "levels/dungeon/level_dungeon.h"
#include "levels/plans/masonry.h"
#include "runtime/dungeon/dungeon_flow.h"
#include "runtime/dungeon/dungeon_layout.h"
#include "runtime/dungeon/dungeon_room.h"
#include "runtime/nav/nav_obstacle.h"
#include "runtime/nav/navigation.h"
#include "runtime/physics/collider.h"

namespace dungeons_test {

class BuriedArchive : public LevelTest {
 protected:
  static constexpr std::string_view kArchive = "level_random_dungeon", kKey = "item_quest_archive_key";

  // What the rooms hold in the scene: loid -> item, the name of its slot, and where it stands if it can't walk.
  static std::map<std::string, std::string> Inventory() {
    std::map<std::string, std::string> things;
    for (GameItemObject* gio : rt::World::current().All<GameItemObject>()) {
      auto* enemy = dynamic_cast<location::Enemy*>(gio->behavior());
      const bool inSlot = Level_Dungeon::GetDGIUID(gio->transform());
      if ((!inSlot && gio->loid().find(':') == std::string::npos) || (enemy && !enemy->alive())) continue;
      std::string thing = fmt::format("{} in {}", gio->itemID(), gio->object().parent()->path());
      const Vec3 at = gio->transform().position();
      if ((!enemy || enemy->stationary()) && gio->itemID() != "inter_bomb")
        thing += fmt::format(" at {} {}", std::lround(at.x * 10), std::lround(at.z * 10));
      EXPECT_TRUE(things.emplace(gio->loid(), thing).second) << gio->loid() << " is there twice";
    }
    return things;
  }
  static std::string Rooms(bool onlyVisited = false) {
    std::string rooms;
    for (auto& tile : The<Level_Dungeon>().allTiles())
      if (!onlyVisited || The<Level_Dungeon>().IsTileVisited(tile))
        rooms += fmt::format("{} {},{}; ", tile.id(), tile.bounds.center.x, tile.bounds.center.z);
    return rooms;
  }
  static std::string KeyChest() {
    for (const std::string& loid : All("inter_chest"))
      if (loid.ends_with(":key")) return loid;
    return {};
  }
  // From room to room, since a walk has its time.
  static void Travel(Player& player, const std::string& loid) {
    for (int rooms = 0; rooms < 40; ++rooms) {
      rt::NavPath way;
      ASSERT_TRUE(rt::Navigation::FindPath(player.position(), player.PlaceOf(loid), ~0u, way));
      if (way.Length() < 16) return;
      auto next = std::ranges::find_if(way.corners(), [&](Vec3 at) { return Distance(at, player.position()) > 9; });
      if (next == way.corners().end()) return;
      player.WalkTo(*next, 1.5f);
      player.machine().Picture(fmt::format("way_{}", player.machine().eventCount()));
    }
  }
};

TEST_F(BuriedArchive, CanBeClearedWithSaveInBetween) {
  Player& player = Play(kArchive);
  Outfit(player, 3, "weapon_club");
  EXPECT_LT(Distance(player.position(), The<Level_Dungeon>().dungeonStartPoints.at(0)->position()), 0.2f);
  player.Wait(0.5f);
  machine().Picture("entrance");
  const auto untouched = Inventory();

  const std::string chest = KeyChest(), door = All("inter_archive_door").at(0);
  Travel(player, chest);
  player.Use(chest);
  player.Wait(1.5f);
  machine().Picture("key");
  player.PickUpAll(4);
  ASSERT_EQ(player.Has(kKey), 1);
  player.Fight();
  player.Wait(1);

  const auto things = Inventory();
  const std::string rooms = Rooms(), visited = Rooms(true);
  const Vec3 place = player.position();
  ASSERT_LT(things.size(), untouched.size()) << "some have fallen on the way";
  ASSERT_NE(visited, rooms);
  App::SaveGame();
  Restart(machine());
  Play({});
  EXPECT_EQ(Rooms(), rooms);
  EXPECT_EQ(Rooms(true), visited);
  EXPECT_EQ(Inventory(), things);
  EXPECT_LT(Distance(player.position(), place), 0.5f);
  EXPECT_TRUE(location().GetBehavior<location::Interactable>(chest)->interacted());
  player.Tap(ControlType::Map);
  player.Wait(1);
  machine().Picture("map");
  player.Tap(ControlType::Map);

  Travel(player, door);
  player.Use(door);
  player.Wait(1);
  EXPECT_EQ(player.Has(kKey), 0);
  machine().Picture("door");
  player.Use("hammer_chest");
  player.Wait(1);
  machine().Picture("vault");
  EXPECT_EQ(player.Has("item_quest_smithhammer"), 1);

  // It is made anew for the next visit, but there is only one hammer.
  TQEvents::SendM2A_TakeQuestItem({}, "item_quest_smithhammer");
  player.GoThrough("exit");
  EXPECT_TRUE(App::game()->gameVariables()->IsLevelCompleted(kArchive));
  App::LoadLevel(std::string(kArchive));
  UntilShown();
  EXPECT_NE(Rooms(), rooms);
  TQEvents::SendM2M_InteractQuest({}, "hammer_chest");
  Wait(2);
  EXPECT_TRUE(location().GetBehavior<location::Interactable>("hammer_chest")->interacted());
  EXPECT_EQ(player.Has("item_quest_smithhammer"), 0);
}

TEST_F(BuriedArchive, EntranceWarnsThatRoomsWillBeLost) {
  Player& player = Play(kArchive);
  player.Use(All("inter_stairs").at(0));
  EXPECT_EQ(player.Read("_NextLocationText"), Localization::GetUIText("exit_dungeon"));
}

TEST_F(BuriedArchive, IsAlikeOnEveryPeer) {
  auto players = PlayOnline("level_camp", 2);
  App::LoadLevel(std::string(kArchive));
  UntilShown();
  ASSERT_EQ(players[1]->locationID(), kArchive);
  EXPECT_EQ(players[1]->Do([] { return Rooms(); }), Rooms());
  EXPECT_EQ(players[1]->Do(Inventory), Inventory());

  Wait(1);
  Slay(All("enemy_nest"));
  Slay(All("hp_"));
  Wait(1);
  Player& late = Join();
  Until("the late guest to join", [&] { return late.isPlaying(); });
  EXPECT_EQ(late.Do(Inventory), Inventory());
  EXPECT_EQ(late.Do([] { return Count("enemy_nest") + Count("hp_"); }), 0);
}

// Saves hang on what a seed gives: see dungeon_flow.h before changing the golden text.
TEST_F(BuriedArchive, LayoutForGivenSeedNeverChanges) {
  Launch();
  const auto& flow = *rt::Resources::Load<rt::DungeonFlow>("Dungeons/archive");
  auto layOut = [&](int number) {
    rt::DungeonRandom chance(number);
    std::string text;
    for (auto& room : rt::DungeonLayout(flow, chance).rooms)
      text += fmt::format("{} {},{},{}; ", room.shape->source->name(), room.at.x, room.at.z, room.quarterTurns);
    return text;
  };
  std::set<std::string> layouts;
  for (int number = 0; number < 1000; ++number) layouts.insert(layOut(number));
  EXPECT_EQ(layouts.size(), 1000u);
  EXPECT_EQ(
      layOut(7),
      "entrance 0,0,0; reading_room 0,-18,0; fountain 0,0,2; corridor -12,0,0; gallery -6,12,3; passage -18,24,3; "
      "crossing -24,36,2; spiked_corridor -48,24,3; shredder -60,18,3; anteroom -66,42,3; vault -78,60,0; corner "
      "30,0,2; catalogue 18,0,0; bend 36,12,1; strongroom 48,6,2; chasm 0,-18,1; island 18,-36,2; study -36,36,0; ");
}

// Navigation would lead past it, through a gap that is too narrow for a hero.
TEST_F(BuriedArchive, NothingBlocksDoorways) {
  Launch();
  int doorways = 0;
  for (auto& [set, rooms] : rt::Resources::Load<rt::DungeonFlow>("Dungeons/archive")->sets)
    for (auto& room : rooms)
      for (rt::Doorway* doorway : room->GetAllInChildren<rt::Doorway>()) {
        ++doorways;
        const Vec3 before = doorway->transform().position() - doorway->transform().forward() * 3;
        for (auto* thing : room->GetAllInChildren<GameItemObject>())
          EXPECT_FALSE(thing->Get<rt::NavObstacle>() && Distance(thing->transform().position(), before) < 1)
              << thing->object().path();
      }
  EXPECT_GT(doorways, 50);
}

// The imps that climb out of a nest run into a hero, and push him a metre away.
TEST_F(BuriedArchive, NoRoomHasBothNestAndPit) {
  Launch();
  int nests = 0;
  for (auto& [set, rooms] : rt::Resources::Load<rt::DungeonFlow>("Dungeons/archive")->sets)
    for (auto& room : rooms) {
      if (std::ranges::none_of(room->GetAllInChildren<GameItemObject>(),
                               [](auto* thing) { return thing->itemID() == "enemy_nest"; }))
        continue;
      ++nests;
      const plans::Land& land = room->GetInChildren<plans::Masonry>()->_Land;
      EXPECT_TRUE(std::ranges::none_of(land.cells, [&](int ground) {
        return land.grounds[std::size_t(ground)].kind == plans::Ground::Kind::Pit;
      })) << room->name();
    }
  EXPECT_GT(nests, 1);
}

TEST_F(BuriedArchive, ClickBesideStairsLeadsRoundThem) {
  Player& player = Play(kArchive, kit::Hands::Mouse);
  GameItemObject& stairs = *GameItemObject::GetByLOID(All("inter_stairs").at(0));
  stairs.Get<rt::Collider>()->SetEnabled(false);  // so that they don't ask whether to leave
  const Vec3 goal = stairs.transform().ToWorld({1.6f, 0, 0});
  GameItemObject::GetByLOID(player.heroID())->transform().SetPosition(stairs.transform().ToWorld({-1.6f, 0, 0}));
  player.Wait(0.5f);
  player.Click(goal);
  player.Wait(2.5f);
  EXPECT_LT(Distance(player.position(), goal), 0.5f);
}

// A room whose rows cut a doorway or a chest off would strand a party.
TEST_F(BuriedArchive, EverythingInsideIsReachable) {
  Player& player = Play(kArchive);
  std::set<std::string> seen;
  for (int visit = 0; visit < 6; ++visit) {
    TQEvents::SendM2M_SMSetState(All("inter_archive_door").at(0), "open");
    Wait(1);
    for (auto& tile : The<Level_Dungeon>().allTiles()) seen.insert(tile.object()->name());
    for (auto& [loid, thing] : Inventory()) {
      rt::NavPath way;
      rt::Navigation::FindPath(player.position(), player.PlaceOf(loid), ~0u, way);
      EXPECT_TRUE(!way.corners().empty() && Distance(way.corners().back(), player.PlaceOf(loid)) < 1.4f) << thing;
    }
    const rt::Transform& chest = GameItemObject::GetByLOID(KeyChest())->transform();
    rt::NavHit behind;
    EXPECT_FALSE(rt::Navigation::FindGround(chest.position() - chest.forward() * 0.7f, 0.25f, ~0u, behind))
        << "the key could fall behind " << chest.object().path();
    LeaveAndReturn();
  }
  EXPECT_GE(seen.size(), 22u);
}

}  // namespace dungeons_test
