#include "data/game_item_manager.h"
#include "engine/space/nav_mesh_areas.h"
#include "foundation/record_json.h"
#include "game/identifiers.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "game/location/state_machines.h"
#include "game/location/triggers.h"
#include "kit/kit.h"
#include "levels/nav_mesh_source.h"
#include "levels/plans/landscape.h"
#include "levels/plans/undergrowth.h"
#include "runtime/dungeon/dungeon.h"
#include "runtime/dungeon/dungeon_flow.h"
#include "runtime/nav/navigation.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/physics.h"
#include "runtime/physics/shape.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"
#include "stage/game_item_components.h"
#include "stage/game_item_object.h"
#include "stage/scene_uid.h"
#include "stage/terrain_areas.h"

namespace plans_test {
class Slot : public rt::Component {
  RT_CLASS(Slot, rt::Component)
 public:
  std::string m_id;
};
}  // namespace plans_test
RT_DESCRIBE(plans_test::Slot) {
  RT_EDITOR(m_id);
}

namespace {

using namespace rpg::location;
using namespace rpg::plans;
using rt::Resources;
using rt::Vec3;
using Lines = std::vector<std::string>;

class PlansTest : public kit::PeerTest {
 protected:
  PlansTest() { rpg::gameitem::GameItemManager::Init(&rpg::game::UniqueIDGenerator::GenerateID); }

  // In `members` ' stands for a quote.
  static void Write(const std::string& path, std::string members) {
    std::ranges::replace(members, '\'', '"');
    AddFile(path + ".plan.json", "{" + members + "}");
  }
  static rt::SceneObject& Build(const std::string& path) {
    auto* scene = Resources::Load<rt::SceneAsset>(path);
    if (!scene) throw std::runtime_error("no scene " + path);
    return *rt::World::current().Copy(scene->root());
  }
  static std::shared_ptr<Location> Record(const std::string& path) {
    auto* text = Resources::Load<rt::TextAsset>(path + ".location");
    auto record = text ? vald::FromJSON<Location>(text->text()) : nullptr;
    if (!record) throw std::runtime_error("no record " + path);
    return record;
  }
  static Lines LayersAt(rt::SceneObject& scene, Vec3 point) {
    Lines layers;
    for (rt::Collider* box : scene.Find("Boxes")->GetAllInChildren<rt::Collider>())
      if (box->bounds().Contains(point))
        layers.push_back(box->object().layer() == rt::World::LayerNumber("Terrain") ? "floor" : "wall");
    return layers;
  }
};

TEST_F(PlansTest, LocationRecordMatchesPlan) {
  AddFile("shed.object.json", R"({"children": [{"position": [0, 0, 1], "rpg.SceneUID": {"m_sceneUID": "inner"},
                                               "rpg.gameobject.GameItemObject": {"_ItemID": "hp_barrel"}}]})");
  Write("p", R"('theme': 'Themes/wood', 'level': {'rpg.Level': {'_DeathOnFall': true}},
    'rows': ['########',
             '#w,T,Gc#',
             '#@.s~..E',
             '########'],
    'legend': {'w': {'spawn': 'spawn_wolf', 'special': true}, 's': {'id': 'shovel', 'lies': 'weapon_shovel'},
               'G': {'item': 'inter_gate', 'state': 'open', 'active': false},
               'c': {'id': 'chest', 'item': 'inter_chest', 'drop': 'drop_chest', 'position': [0.5, 0, 0]},
               'E': {'id': 'exit', 'item': 'inter_exit', 'location': 'level_camp', 'enter': 'door', 'complete': true}},
    'objects': [{'template': 'shed', 'position': [10, 0, 3], 'rotation': [0, 90, 0]}])");
  auto record = Record("p");
  Lines loids;
  for (auto& [loid, object] : record->objects) loids.push_back(loid);
  ASSERT_EQ(loids, (Lines{"locobj_spawn_1_2", "hp_tree_3_2", "inter_gate_5_2", "chest", "shovel", "exit", "inner"}));
  auto at = [&](const char* loid) { return record->GetObject(loid)->transform().position.asVector(); };
  EXPECT_EQ(at("chest"), (Vec3{13.5f, 0, 5}));
  EXPECT_EQ(at("inner"), (Vec3{11, 0, 3}));
  EXPECT_EQ(record->GetObject("chest")->behavior()->drop, "drop_chest");
  EXPECT_EQ(record->GetBehavior<Spawn>("locobj_spawn_1_2")->spawnID, "spawn_wolf");
  EXPECT_EQ(record->GetBehavior<Spawn>("locobj_spawn_1_2")->spawnType, Spawn::SpawnType::Special);
  EXPECT_FALSE(record->GetObject("inter_gate_5_2")->active());
  EXPECT_EQ(record->GetBehavior<Interactable_Gate>("inter_gate_5_2")->state(), "open");
  auto& exit = *record->GetBehavior<Interactable_Exit>("exit");
  EXPECT_EQ(std::tie(exit.location, exit.enter, exit.locationComplete), std::tuple("level_camp", "door", true));
  auto& shovel = *record->GetBehavior<Drop>("shovel")->dropItem;
  EXPECT_EQ(shovel.gameItemType(), rpg::gameitem::GameItem::Type::Weapon);
  EXPECT_FALSE(shovel.instanceID().empty());
  EXPECT_EQ(record->startPosition->position.asVector(), (Vec3{3, 0, 3}));
  EXPECT_EQ(record->startPositions.size(), 4u);
  EXPECT_TRUE(record->deathOnFall);

  auto placed = Build("p").GetAllInChildren<rpg::SceneUID>();
  EXPECT_EQ(placed.size(), loids.size());
  for (rpg::SceneUID* one : placed) EXPECT_EQ(one->transform().position(), at(one->sceneUID().c_str()));

  record->Init("p", nullptr);
  EXPECT_TRUE(record->GetState(Record("p").get())->objects.empty());  // nothing to save before anything has happened
  EXPECT_EQ(log.lines(), Lines());
}

TEST_F(PlansTest, LocationWithoutQuestScriptIsValid) {
  for (const char* place : {"new", "old"}) Write(place, "'theme': 'Themes/wood', 'rows': ['@.']");
  AddFile("old.script", "hunt:\n  secret\n");
  auto read = [](const char* file) { return Resources::ReadJson(file).Write(); };
  EXPECT_EQ(read("new.quest.json") + read("new.info.json"), "{}{}");
  EXPECT_EQ(read("old.info.json"), R"({"secretCount":1})");
  EXPECT_EQ(log.lines(), Lines());
}

TEST_F(PlansTest, PlanCellsAreMergedIntoFewCollisionBoxes) {
  Write("p", R"('theme': 'Themes/wood', 'rows': ['#####,',
                                                 '#~~, ,',
                                                 '#~~,@,',
                                                 '==,,,,'])");
  rt::SceneObject& scene = Build("p");
  auto under = [&](Cell cell) { return LayersAt(scene, cell.center() - rt::kUp * 0.01f); };
  EXPECT_EQ(under({1, 1}), Lines{"floor"});
  EXPECT_EQ(under({4, 2}), Lines{});
  for (Cell closed : {Cell{0, 2}, {4, 3}, {1, 0}, {6, 1}, {5, 4}, {3, -1}})
    EXPECT_EQ(LayersAt(scene, closed.center() + rt::kUp), Lines{"wall"}) << closed.x << "," << closed.z;
  EXPECT_EQ(LayersAt(scene, Cell{5, 3}.center() + rt::kUp * 0.01f), Lines{});
  EXPECT_LE(scene.Find("Boxes")->transform().childCount(), 12u);
  EXPECT_EQ(scene.Find("Level/_MapRenderBound")->Get<rt::Collider>()->bounds().max(), (Vec3{12, 4, 8}));

  auto& map = *scene.GetInChildren<rpg::TerrainAreas>();
  using enum rpg::TerrainAreas::TerrainType;
  EXPECT_EQ(map.GetTerrainType({4, 0, 4}), Swamp);
  EXPECT_EQ(map.GetTerrainType({9, 0, 3}), Default);
  EXPECT_EQ(map.GetTerrainType({4, 0, 0.1f}), Default);
}

TEST_F(PlansTest, ObjectsOnMasonryStandOnTop) {
  Write("p", R"('theme': 'Themes/labyrinth', 'rows': ['=L=', '=@=', '==='])");
  EXPECT_FLOAT_EQ(Build("p").Find("lamp_1_2")->transform().position().y, 1.45f);
}

TEST_F(PlansTest, FordHasNoDryEdgeTowardsDeepWater) {
  Write("p", "'theme': 'Themes/wood', 'rows': [',,,', '=~=', '=~=', '=~=', '=~=', '=~=', '=~=', ',@,']");
  auto& map = *Build("p").GetInChildren<rpg::TerrainAreas>();
  for (float z = 4.25f; z < 12; z += 0.5f)
    for (float x : {2.25f, 3.75f})
      EXPECT_EQ(map.GetTerrainType({x, 0, z}), rpg::TerrainAreas::TerrainType::Swamp) << x << ", " << z;
}

TEST_F(PlansTest, DeepWaterBesideFordHasRoundCorners) {
  Write("p", "'theme': 'Themes/wood', 'rows': ['~~~~~~', '~====~', '~====~', '~====~', '~====~', '~~~~~~', ',,@,,,']");
  const Land& land = Build("p").GetInChildren<Landscape>()->_Land;
  constexpr float kShallow = -0.31f, kIn = 0.35f;
  for (float x : {2 + kIn, 10 - kIn})
    for (float z : {4 + kIn, 12 - kIn}) EXPECT_GT(land.HeightAt({x, 0, z}), kShallow) << x << ", " << z;
  EXPECT_LT(land.HeightAt({6, 0, 8}), 2 * kShallow);
}

TEST_F(PlansTest, MistakesAreReportedWithRowAndColumn) {
  auto with = [](std::string entry) { return "'rows': ['@,,', ',,x'], 'legend': {'x': " + entry + "}"; };
  const std::pair<std::string, std::string> cases[] = {
      {"'rows': ['@,,', ',?,']", "row 2, column 2: the legend has no '?'"},
      {"'rows': ['@,,', ',,']", "row 2, column 3: this row has 2 signs, the first has 3"},
      {"'rows': []", "a plan has 1 to 256 rows and columns"},
      {"'rows': [',,']", "there is no start"},
      {"'rows': '@'", "\"rows\" must be a list of texts"},
      {"'row': []", "there is no key \"row\""},
      {"'like': 'nothing'", "there is no nothing.plan.json"},
      {"'rows': ['@'], 'grounds': {'path': {'colour': 1}}", "grounds.path.colour: unknown member"},
      {"'rows': ['@'], 'objects': [{'position': 'here'}]", "object 2: position"},
      {"'rows': ['@xx'], 'legend': {'x': {'id': 'twin'}}", "row 1, column 3: the id twin is taken"},
      {with("{'ground': 'lava'}"), "row 2, column 3: there is no ground \"lava\""},
      {with("{'item': 'hp_nothing'}"), "row 2, column 3: hp_nothing is nothing that stands"},
      {with("{'item': 'weapon_shovel'}"), "row 2, column 3: weapon_shovel is nothing that stands"},
      {with("{'template': 'Scenery/nothing'}"), "row 2, column 3: nothing_2_0: there is no template"},
      {with("{'item': 'inter_chest', 'dorp': 'drop_chest'}"), "row 2, column 3: inter_chest_2_0.dorp: there is no"},
      {with("{'item': 'inter_chest', 'drop': 'drop_all'}"), "row 2, column 3: there is no drop group drop_all"},
      {with("{'item': 'inter_chest', 'complete': true}"), "row 2, column 3: it is no exit"},
      {with("{'item': 'inter_lever', 'state': '7'}"), "row 2, column 3: it has no state 7"},
      {with("{'spawn': 'spawn_geese'}"), "row 2, column 3: there is no spawn spawn_geese"},
      {with("{'lies': 'item_moon'}"), "row 2, column 3: there is no item \"item_moon\""},
  };
  AddFile("sunny.json", R"({"like": "Themes/outdoors", "objects": [{"name": "Sun"}]})");
  int number = 0;
  for (auto& [members, told] : cases) {
    std::string path = fmt::format("p{}", ++number);
    Write(path, "'theme': 'sunny', " + members);
    log.Clear();
    EXPECT_FALSE(Resources::Load<rt::SceneAsset>(path)) << members;
    EXPECT_FALSE(Resources::Load<rt::TextAsset>(path + ".location")) << members;
    EXPECT_TRUE(log.Has(path + ".plan.json: " + told)) << told << "\n" << testing::PrintToString(log.lines());
  }
  Write("circle", "'like': 'circle'");
  EXPECT_FALSE(Resources::Load<rt::SceneAsset>("circle"));
  EXPECT_TRUE(log.Has("circle.plan.json is like itself"));
}

TEST_F(PlansTest, PlanExtendedNorthAndEastKeepsItsObjects) {
  Write("small", "'theme': 'Themes/wood', 'seed': 5, 'rows': [',,,,', ',T,,', '@,,,']");
  Write("grown", "'like': 'small', 'rows': [',,,,,T', ',,,,,,', ',T,,,,', '@,,,,,']");
  Write("other", "'like': 'small', 'seed': 6");
  auto tree = [](const char* path) { return Record(path)->GetObject("hp_tree_1_1")->transform().position.asVector(); };
  EXPECT_EQ(tree("small"), tree("grown"));
  EXPECT_FALSE(tree("small") == tree("other"));

  auto strewn = [](const char* path) {
    std::vector<Vec3> places;
    for (auto* tile : Build(path).GetAllInChildren<Undergrowth>())
      for (const Undergrowth::Plant& plant : tile->plants())
        if (rt::Bounds{{3, 0, 3}, {2.5f, 1, 2.5f}}.Contains(plant.bounds.center)) places.push_back(plant.bounds.center);
    return places;
  };
  EXPECT_FALSE(strewn("small").empty());
  EXPECT_TRUE(strewn("small") == strewn("grown"));
}

TEST_F(PlansTest, GroundIsDarkerUnderPlantsButNotOnMap) {
  Write("p", "'theme': 'Themes/wood', 'rows': [',,,,', ',,,,', '@,,,']");
  auto& landscape = *Build("p").GetInChildren<Landscape>();
  const auto& ground = *landscape.object().Find("Ground")->Get<rt::MeshRenderer>()->_Materials[0];
  const rt::Texture &map = *ground.mainTexture(), &seen = *ground.texture("_Shaded");
  const float margin = float(landscape._Margin) * kCellSize, scale = float(map.width()) / (4 * kCellSize + 2 * margin);
  int tall = 0, darker = 0;
  for (auto* tile : landscape.object().GetAllInChildren<Undergrowth>())
    for (const Undergrowth::Plant& plant : tile->plants()) {
      if (plant.bounds.size().y < 0.7f) continue;
      const int x = int((plant.bounds.center.x + margin) * scale), z = int((plant.bounds.center.z + margin) * scale);
      ++tall;
      darker += seen.Pixel(x, z).g < map.Pixel(x, z).g * 0.95f;
    }
  EXPECT_GT(tall, 0);
  EXPECT_EQ(darker, tall);
}

TEST_F(PlansTest, GroundEdgeIsUnevenAlongRowOfCells) {
  Write("p", "'theme': 'Themes/wood', 'rows': [',,,,,,,,,,,,', ',,,,,,,,,,,@', '............', '............']");
  const Land& land = Build("p").GetInChildren<Landscape>()->_Land;
  std::vector<float> edge;
  for (float x = 1; x < 23; x += 0.5f) {
    float z = 1;
    while (land.ColorAt({x, 0, z}).a > 0.5f) z += 0.05f;
    edge.push_back(z);
  }
  auto [least, most] = std::ranges::minmax(edge);
  EXPECT_GT(most - least, 0.5f);
  EXPECT_GT(least, 3);
  EXPECT_LT(most, 5);
}

TEST_F(PlansTest, DungeonRoomsJoinAtTheirDoorways) {
  AddFile("cellar.json", R"({"room": "plans_test.Slot", "material": "Materials/land_slate",
    "grounds": {"floor": {"scatter": [{"of": ["Scenery/pebbles"], "count": 2}]}, "wall": {"kind": "Wall"}},
    "legend": {".": {}, "#": {"ground": "wall"}, "D": {"Doorway": {}}, "c": {"item": "inter_chest", "drop": "drop_chest"},
               "w": {"spawn": "spawn_wolf"}, "?": {"template": "nothing"}}})");
  Write("hall", "'theme': 'cellar', 'rows': ['###', '#.D', '###']");
  Write("vault", "'theme': 'cellar', 'rows': ['#c#', '#.#', '#D#']");
  AddFile("flow.asset.json", R"({"class": "rt.DungeonFlow", "sets": {"a": ["hall"], "b": ["vault"]},
                                 "stretches": [{"rooms": "a"}, {"rooms": "b"}]})");
  auto* flow = Resources::Load<rt::DungeonFlow>("flow");
  ASSERT_TRUE(flow) << testing::PrintToString(log.lines());
  rt::Dungeon dungeon = rt::Dungeon::Generate(*flow, 1);
  ASSERT_EQ(dungeon.tiles.size(), 2u);
  rt::SceneObject &hall = *dungeon.tiles[0].object, &vault = *dungeon.tiles[1].object;
  for (Vec3 way : {Vec3{5.5f, 1, 3}, {6.5f, 1, 3}})
    EXPECT_TRUE(LayersAt(hall, way).empty() && LayersAt(vault, way).empty());
  for (auto* shown : vault.Find("Landscape")->GetAllInChildren<rt::MeshRenderer>())
    EXPECT_TRUE(dungeon.tiles[1].bounds.Intersects(shown->bounds())) << shown->name();

  auto& chest = *vault.GetInChildren<rpg::gameobject::GameItemObject>();
  EXPECT_LT(Distance(chest.transform().position(), {11, 0, 3}), 0.001f);
  EXPECT_EQ(chest.object().parent()->Get<plans_test::Slot>()->m_id, "inter_chest_1_2");
  LocationObjectParams params;
  rpg::gameobject::GameItemLocationParams::ApplyGameInstanceParams(chest.object().parent(), &params);
  EXPECT_EQ(params.Get<std::string>("drop"), "drop_chest");
  EXPECT_EQ(log.lines(), Lines());

  Write("wrong", "'theme': 'cellar', 'rows': ['D##', '#w#', '###']");
  Write("broken", "'theme': 'cellar', 'rows': ['#?#']");
  EXPECT_FALSE(Resources::Load<rt::SceneObject>("wrong") || Resources::Load<rt::SceneObject>("broken"));
  EXPECT_TRUE(log.Has("row 1, column 1: a doorway must lie on one side"));
  EXPECT_TRUE(log.Has("row 2, column 2: a room can't have \"spawn\""));
  EXPECT_TRUE(log.Has("broken.plan.json: row 1, column 2: "));
}

class ShippedPlanTest : public PlansTest, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(, ShippedPlanTest, testing::Values("level_tutorial_v2", "level_camp", "level_woods"),
                         [](const auto& row) { return std::string(row.param); });

TEST_P(ShippedPlanTest, HeroCanReachEveryObjectFromStart) {
  std::string path = std::string("Locations/") + GetParam();
  rpg::NavMeshAreas::Init();
  rt::SceneObject& scene = Build(path);
  rpg::NavMeshSource::List made;
  for (auto* source : scene.GetAllInChildren<rpg::NavMeshSource>()) source->CreateNavMeshBuildSource(made);
  std::vector<rt::NavSource> sources;
  for (auto& one : made) sources.push_back(one.buildSource);
  rt::NavMesh mesh;
  rt::NavMesh::SetWaitForBakes(true);
  rt::Bounds bounds = scene.GetInChildren<rpg::TerrainAreas>()->terrainBounds;
  mesh.Bake(sources, rt::Navigation::Settings(0), bounds);
  Step();
  rt::Navigation::SetMesh(0, &mesh);

  auto record = Record(path);
  for (auto& [loid, object] : record->objects) {
    if (loid == "overcast" || loid == "sunshine") continue;  // the weather has no place
    rt::NavPath way;
    Vec3 goal = object->transform().position.asVector();
    ASSERT_TRUE(rt::Navigation::FindPath(record->startPosition->position.asVector(), goal, ~0u, way)) << loid;
    EXPECT_LT(Distance(way.corners().back(), goal), 0.5f) << loid;
  }

  const Land& land = scene.GetInChildren<Landscape>()->_Land;
  for (float z = 0.2f; z < bounds.max().z; z += 0.5f)
    for (float x = 0.2f; x < bounds.max().x; x += 0.5f) {
      rt::NavHit hit;
      bool isWalkable = land.GroundOf(Cell::At({x, 0, z})).isWalkable();
      ASSERT_TRUE(isWalkable ? land.HeightAt({x, 0, z}) <= 0
                             : !rt::Navigation::FindGround({x, 0, z}, 0.1f, ~0u, hit) ||
                                   land.DistanceToWalkable({x, 0, z}) < 0.4f)
          << x << "," << z;
    }
  EXPECT_EQ(log.lines(), Lines());
}

// A hero who runs past a thing can be squeezed into a gap slightly narrower than himself, and may not get out again.
TEST_F(PlansTest, NoObjectLeavesGapThatTrapsHero) {
  // metres: the grid's step, the radius of a squeezed hero, and that of a hero
  constexpr float kStep = 0.02f, kSqueezed = 0.27f, kHero = 0.34f;
  constexpr int kSide = 160;  // grid points along each side of a square around the thing
  rt::LayerMask solid = 0;
  for (const char* layer : {"Default", "Wall", "MapRender", "GameItem"}) solid |= 1u << rt::World::LayerNumber(layer);
  std::vector<rt::Collider*> hits;

  // whether a body of that radius fits there, and can get there from the edge of the square
  enum Point : char { Blocked, CutOff, Reached };
  auto pointsAround = [&](Vec3 thing, float radius) {
    std::vector<Point> points(kSide * kSide);
    std::vector<std::size_t> next;
    for (std::size_t i = 0; i < points.size(); ++i) {
      const int x = int(i) % kSide, z = int(i) / kSide;
      const Vec3 feet = thing + Vec3{float(x - kSide / 2), 0, float(z - kSide / 2)} * kStep;
      const auto body = rt::Shape::Capsule(feet + rt::kUp * 0.36f, feet + rt::kUp * 0.95f, radius);
      if (!rt::Physics::Overlap(body, hits, solid, rt::Triggers::Ignore).empty()) continue;
      const bool atEdge = x % (kSide - 1) == 0 || z % (kSide - 1) == 0;
      points[i] = atEdge ? Reached : CutOff;
      if (atEdge) next.push_back(i);
    }
    while (!next.empty()) {
      const std::size_t from = next.back();
      next.pop_back();
      for (std::size_t to : {from - 1, from + 1, from - kSide, from + kSide}) {
        if (to >= points.size() || points[to] != CutOff) continue;
        points[to] = Reached;
        next.push_back(to);
      }
    }
    return points;
  };

  int things = 0;
  for (std::string_view file : Resources::ListFiles()) {
    const bool isRoom = file.starts_with("Dungeons/");
    if (!file.ends_with(".plan.json") || !(isRoom || file.starts_with("Locations/"))) continue;
    const std::string path(file.substr(0, file.find('.')));
    rt::World& world = rt::World::current();
    rt::SceneObject& place = isRoom ? *world.Copy(*Resources::Load<rt::SceneObject>(path)) : Build(path);
    Step();
    for (auto* thing : place.GetAllInChildren<rpg::gameobject::GameItemObject>()) {
      auto isSolid = [](rt::Collider* part) { return !part->isTrigger(); };
      if (std::ranges::none_of(thing->object().GetAllInChildren<rt::Collider>(), isSolid)) continue;
      ++things;
      const Vec3 at = thing->transform().position();
      const std::vector<Point> hero = pointsAround(at, kHero);
      if (!std::ranges::count(hero, CutOff)) continue;
      const std::vector<Point> squeezed = pointsAround(at, kSqueezed);
      for (std::size_t i = 0; i < hero.size(); ++i)
        if (hero[i] == CutOff && squeezed[i] == Reached) {
          ADD_FAILURE() << path << ": " << thing->object().path() << " at " << at.x << ", " << at.z;
          break;
        }
    }
    world.DestroyImmediate(&place);
  }
  EXPECT_GT(things, 100);
}

}  // namespace
