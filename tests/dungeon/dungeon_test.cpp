#include "runtime/dungeon/dungeon.h"

#include <set>

#include "kit/kit.h"
#include "runtime/dungeon/dungeon_room.h"
#include "runtime/dungeon/dungeon_settings.h"
#include "runtime/scene/world.h"
#include "sample_dungeon.h"

namespace dungeon_test {

std::vector<std::string> told;

class Gate : public rt::Component, public rt::DungeonLock {
  RT_CLASS(Gate, rt::Component)
 public:
  std::string key;
  void OnKeyAssigned(const std::string& name) override { told.push_back("lock " + (key = name)); }
};

class Chest : public rt::Component, public rt::DungeonKeyPlace {
  RT_CLASS(Chest, rt::Component)
 public:
  std::string key;
  void SpawnKey(const std::string& name) override {
    if (name == "cursed") throw std::runtime_error("a cursed key");
    told.push_back("key " + (key = name));
  }
};

class Waker : public rt::Component {
  RT_CLASS(Waker, rt::Component)
 public:
  void OnCreate() override { told.push_back(fmt::format("{} at {}", name(), transform().position().z)); }
};

}  // namespace dungeon_test

RT_DESCRIBE(dungeon_test::Gate) {}
RT_DESCRIBE(dungeon_test::Chest) {}
RT_DESCRIBE(dungeon_test::Waker) {}

namespace dungeon_test {
namespace {

using rt::Dungeon;
using Texts = std::vector<std::string>;

// What a player would find, read off the scene alone.
struct Survey {
  struct Way {
    std::size_t from, to;
    std::string lock;
  };

  explicit Survey(const Dungeon& made) : dungeon(made) {
    std::vector<std::pair<std::size_t, rt::Doorway*>> open;
    for (std::size_t i = 0; i < dungeon.tiles.size(); ++i)
      for (rt::Doorway* doorway : dungeon.tiles[i].object->GetAllInChildren<rt::Doorway>()) {
        EXPECT_NE(doorway->_Open->activeSelf(), doorway->_Shut->activeSelf());
        if (doorway->_Open->activeSelf()) open.emplace_back(i, doorway);
      }
    auto lockOf = [](rt::Doorway* doorway) { return doorway->object().GetInChildren<Gate>()->key; };
    for (auto [from, exit] : open)
      for (auto [to, entry] : open)
        if (from != to && rt::Distance(exit->transform().position(), entry->transform().position()) < 0.01f)
          ways.push_back({from, to, lockOf(exit) + lockOf(entry)});
    EXPECT_EQ(ways.size(), open.size()) << "a doorway opens into the rock";
  }

  std::set<std::size_t> Reach(const std::set<std::string>& keys) const {
    std::set<std::size_t> reached{0};
    for (bool grown = true; std::exchange(grown, false);)
      for (const Way& way : ways)
        if (reached.contains(way.from) && (way.lock.empty() || keys.contains(way.lock)))
          grown |= reached.insert(way.to).second;
    return reached;
  }

  std::size_t RoomOfKey(std::string_view key) const {
    return std::ranges::find_if(dungeon.tiles,
                                [&](const Dungeon::Tile& tile) {
                                  Chest* chest = tile.object->GetInChildren<Chest>();
                                  return chest && chest->key == key;
                                }) -
           dungeon.tiles.begin();
  }

  std::size_t loops() const { return ways.size() / 2 + 1 - dungeon.tiles.size(); }

  const Dungeon& dungeon;
  std::vector<Way> ways;  // each in both directions
};

int CountOn(const rt::SceneObject& root, std::string_view group) {
  return int(std::ranges::count_if(root.GetAllInChildren<rt::DungeonProp>(),
                                   [&](auto* prop) { return prop->_Group == group && prop->isRunning(); }));
}

// Rooms in their order, with all that chance decides about them.
std::string Describe(const Dungeon& dungeon) {
  std::string text;
  for (const auto& [object, bounds] : dungeon.tiles) {
    text += fmt::format("{} {},{}", object->name(), bounds.min().x, bounds.min().z);
    for (rt::Doorway* doorway : object->GetAllInChildren<rt::Doorway>())
      if (doorway->_Open->activeSelf()) text += " " + doorway->name() + doorway->object().GetInChildren<Gate>()->key;
    if (Chest* chest = object->GetInChildren<Chest>(); chest && !chest->key.empty()) text += " " + chest->key;
    text += " ";
    for (auto* prop : object->GetAllInChildren<rt::DungeonProp>()) text += prop->isRunning() ? '+' : '-';
    text += "; ";
  }
  return text;
}

class DungeonTest : public kit::PeerTest {
 protected:
  DungeonTest() { told.clear(); }
  static rt::DungeonFlow& Sample() { return *sample::AddFlow("dungeon_test.Gate", "dungeon_test.Chest"); }

  void ExpectSound(int seeds) {
    rt::DungeonFlow& flow = Sample();
    std::set<std::string> layouts;
    int withLoops = 0;
    for (int seed = 0; seed < seeds && !HasFailure(); ++seed) {
      SCOPED_TRACE(seed);
      Dungeon dungeon = Dungeon::Generate(flow, seed);
      Survey survey(dungeon);
      ExpectRoomsApart(dungeon);
      ExpectPathAndKeys(survey);
      ExpectProps(dungeon);
      withLoops += survey.loops() > 0;
      std::string layout;
      for (auto& tile : dungeon.tiles) layout += fmt::format("{},{};", tile.bounds.center.x, tile.bounds.center.z);
      layouts.insert(layout);
      rt::Destroy(dungeon.root.get());
      Step();
    }
    EXPECT_EQ(std::ssize(layouts), seeds);
    EXPECT_GT(withLoops, seeds / 2);
    EXPECT_EQ(log.errors(), Texts{});
  }

  static void ExpectRoomsApart(const Dungeon& dungeon) {
    rt::Bounds whole = dungeon.tiles[0].bounds;
    for (const Dungeon::Tile& tile : dungeon.tiles) {
      auto& room = *tile.object->Get<rt::DungeonRoom>();
      rt::Bounds real{room.transform().ToWorld(room._Min), {}};
      real.Add(room.transform().ToWorld(room._Max));
      EXPECT_LT(rt::Distance(real.min(), tile.bounds.min()) + rt::Distance(real.max(), tile.bounds.max()), 0.001f);
      rt::Bounds inside{real.center, real.extents - rt::kOne * 0.1f};
      EXPECT_EQ(std::ranges::count_if(dungeon.tiles, [&](auto& other) { return other.bounds.Intersects(inside); }), 1);
      whole.Add(tile.bounds);
    }
    EXPECT_TRUE(whole.min() == dungeon.bounds.min() && whole.max() == dungeon.bounds.max());
    EXPECT_LE(std::max(whole.size().x, whole.size().z), 150);
  }

  static void ExpectPathAndKeys(const Survey& survey) {
    auto path = survey.dungeon.mainPath();
    EXPECT_EQ(path.front().object->name(), "stairs");
    EXPECT_EQ(path.back().object->name(), "vault");
    for (std::size_t i = 1; i < path.size(); ++i)
      EXPECT_TRUE(std::ranges::any_of(survey.ways, [&](auto& way) { return way.from == i - 1 && way.to == i; }));

    std::size_t brass = survey.RoomOfKey("brass"), iron = survey.RoomOfKey("iron"), goal = path.size() - 1;
    EXPECT_TRUE(survey.Reach({}).contains(brass));
    EXPECT_FALSE(survey.Reach({}).contains(iron));
    EXPECT_TRUE(survey.Reach({"brass"}).contains(iron));
    EXPECT_FALSE(survey.Reach({"brass"}).contains(goal));
    EXPECT_FALSE(survey.Reach({"iron"}).contains(goal));
    EXPECT_EQ(survey.Reach({"brass", "iron"}).size(), survey.dungeon.tiles.size());
    EXPECT_GT(std::min(brass, iron), goal) << "a key lies on the main path";

    // No walk is in vain.
    int nooks = 0;
    for (std::size_t i = goal + 1; i < survey.dungeon.tiles.size(); ++i) {
      const std::string& name = survey.dungeon.tiles[i].object->name();
      bool nook = name == "closet" || name == "crypt";
      EXPECT_EQ(std::ranges::count(survey.ways, i, &Survey::Way::from) == 1, nook) << name;
      nooks += nook;
    }
    EXPECT_TRUE(nooks >= 4 && nooks <= 6) << nooks;
  }

  static void ExpectProps(const Dungeon& dungeon) {
    EXPECT_EQ(dungeon.root->GetAllInChildren<rt::DungeonProp>().size(), dungeon.tiles.size() * 3);
    int shrines = CountOn(*dungeon.root, "shrine");
    EXPECT_TRUE(shrines == 2 || shrines == 3) << shrines;
    for (const Dungeon::Tile& tile : dungeon.tiles) EXPECT_LE(CountOn(*tile.object, "rubble"), 1);
  }

  // Rooms "a" and "b" of 4 by 4 metres with these children, and a flow over them.
  static rt::DungeonFlow& Small(std::string_view a, std::string_view b, std::string_view flow, bool turns = true) {
    static int count = 0;
    std::string folder = fmt::format("Small{}", ++count);
    for (auto [name, children] : {std::pair("a", a), std::pair("b", b)})
      AddFile(fmt::format("{}/{}.object.json", folder, name),
              fmt::format(R"({{"name": "{}", "DungeonRoom": {{"_Min": [-2, 0, -2], "_Max": [2, 3, 2], "_Turns": {}}},
                              "dungeon_test.Waker": {{}}, "children": [{}]}})",
                          name, turns, children));
    AddFile(
        folder + "/flow.asset.json",
        fmt::format(R"({{"class": "rt.DungeonFlow", "sets": {{"a": ["{0}/a"], "b": ["{0}/b"]}}, {1}}})", folder, flow));
    return *rt::Resources::Load<rt::DungeonFlow>(folder + "/flow");
  }
};

const std::string kNorth = R"({"name": "North", "position": [0, 0, 2], "Doorway": {}})";
const std::string kGate = R"({"name": "South", "position": [0, 0, -2], "Doorway": {}, "dungeon_test.Gate": {}})";
const std::string kChest = R"({"name": "Chest", "dungeon_test.Chest": {}})";
const std::string kPlain = R"("stretches": [{"rooms": "a"}, {"rooms": "b"}])";
const std::string kLocked = R"("stretches": [{"rooms": "a"}, {"rooms": "b", "lock": "brass"}])";

TEST_F(DungeonTest, EverySeedGivesClearableDungeon) {
  ExpectSound(40);
}

// By hand, with --gtest_also_run_disabled_tests.
TEST_F(DungeonTest, DISABLED_ThousandSeedsGiveClearableDungeons) {
  ExpectSound(1000);
}

// Saves name objects by the number of their room: when this fails, mend the generator.
TEST_F(DungeonTest, SeedAlwaysGivesSameDungeon) {
  rt::DungeonFlow& flow = Sample();
  Dungeon::Generate(flow, 1);  // what came before doesn't count
  EXPECT_EQ(Describe(Dungeon::Generate(flow, 20240607)),
            "stairs 0,0 E4 ---; long 12,6 N1 S1 +--; stacks 24,6 N1 N10 E1 +--; fork 30,30 N1 S1 E4 ---; "
            "hall 36,30 N4 S4 W4 ---; court 30,48 N4 W1 +--; well 12,54 N7 E1 W4 -+-; short 6,60 N1 S1 +--; "
            "study -6,54 S4 W4brass -+-; gallery -24,42 S4 W10 -+-; stacks -48,42 N10 E1 W4 -+-; "
            "bend -54,48 S1 E1 +--; gallery -72,36 S4iron E7 W10 ---; vault -96,30 S4 --+; short 18,24 N1 S1 -++; "
            "crypt 6,18 S4 -+-; closet 36,24 S1 -+-; fork 24,42 S1 E4 ---; hall 6,36 N4 E4 W4 +--; "
            "closet 0,42 S1 brass ---; crypt -60,24 S4 --+; bend -48,36 S1 E1 ---; closet -42,30 S1 iron +--; ");
}

TEST_F(DungeonTest, RoomsAreCreatedBeforeLocksAndKeysAreAssigned) {
  std::string unused = R"({"name": "Unused", "DungeonProp": {"_Group": "none"}, "dungeon_test.Waker": {}})";
  Dungeon::Generate(Small(kNorth + "," + kChest + "," + unused, kGate,
                          kLocked + R"(, "props": [{"group": "none", "count": [0, 0]}])"),
                    5);
  EXPECT_EQ(told, (Texts{"a at 0", "b at 4", "lock brass", "key brass"}));
}

TEST_F(DungeonTest, PropInsideHiddenPropDoesNotCountTowardsLimit) {
  std::string shrine = R"({"name": "Shrine", "DungeonProp": {"_Group": "shrine"}})";
  std::string alcove = R"({"name": "Alcove", "DungeonProp": {"_Group": "alcove"}, "children": [)" + shrine + "]}";
  std::string unnamed = R"({"name": "Rug", "DungeonProp": {"_Group": "rug"}})";
  auto& flow = Small(kNorth + "," + alcove + "," + unnamed, kGate + "," + shrine,
                     kPlain + R"(, "props": [{"group": "alcove", "count": [0, 0]}, {"group": "shrine"}])");
  for (int seed = 0; seed < 10; ++seed) {
    Dungeon dungeon = Dungeon::Generate(flow, seed);
    EXPECT_EQ(CountOn(*dungeon.root, "shrine"), 1);
    EXPECT_EQ(CountOn(*dungeon.root, "rug"), 1);
  }
}

TEST_F(DungeonTest, DoorwayMayBeMisplacedWithinTolerance) {
  auto& flow = Small(R"({"position": [0.1, 0, 1.9], "Doorway": {}})", kGate, kPlain);
  EXPECT_THROW(Dungeon::Generate(flow, 0), std::runtime_error);
  rt::dungeonSettings->doorwayTolerance = 0.2f;
  EXPECT_EQ(Dungeon::Generate(flow, 0).tiles[1].bounds.center, (rt::Vec3{0, 1.5f, 4}));
}

TEST_F(DungeonTest, InvalidDungeonIsRejectedWithReason) {
  std::string chestInProp = R"({"DungeonProp": {}, "children": [)" + kChest + "]}";
  const struct {
    std::string a, b, flow, why;
    bool turns = true;
  } cases[] = {
      {kNorth, kGate, R"("stretches": [])", "needs a start"},
      {kNorth, kGate, R"("stretches": [{"rooms": "a", "lock": "brass"}])", "needs a start"},
      {kNorth, kGate, R"("stretches": [{"rooms": "c"}])", "set 'c'"},
      {kNorth, kGate, R"("stretches": [{"rooms": "a", "branches": [0, 1]}])", "set ''"},
      {kNorth, kGate, R"("stretches": [{"rooms": "a", "count": [3, 2]}])", "[3, 2] is no range"},
      {kNorth, "", kPlain, "room b: it has 0 doorways"},
      {kNorth, R"({"name": "In", "position": [0, 0, 1], "Doorway": {}})", kPlain, "b/In: not on a side"},
      {kNorth, R"({"position": [0, 0, 2], "Doorway": {"_Width": 4}})", kPlain, "don't fit"},
      {kNorth, kNorth, kPlain, "don't fit", false},
      {kNorth, kGate, kPlain + R"(, "span": 7)", "don't fit"},
      {kNorth + "," + kChest, kNorth, kLocked, "don't fit"},      // no lock
      {kNorth, kGate + "," + kChest, kLocked, "don't fit"},       // the key would lie behind it
      {kNorth + "," + chestInProp, kGate, kLocked, "don't fit"},  // or might be switched off
      {kNorth + "," + kChest, kGate, R"("stretches": [{"rooms": "a"}, {"rooms": "b", "lock": "cursed"}])", "cursed"},
  };
  for (const auto& [a, b, flow, why, turns] : cases) {
    log.Clear();
    rt::DungeonFlow& made = Small(a, b, flow, turns);
    rt::CatchAndLog("Dungeon", [&] { Dungeon::Generate(made, 0); });
    EXPECT_TRUE(log.Has(why)) << a << b << flow << testing::PrintToString(log.lines());
    EXPECT_TRUE(rt::World::current().All<rt::DungeonRoom>(true).empty());
  }
}

}  // namespace
}  // namespace dungeon_test
