#include "kit/kit.h"
#include "levels/nav_mesh_source.h"
#include "runtime/physics/collider.h"
#include "runtime/render/mesh.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"
#include "stage/terrain_areas.h"

namespace {

using rpg::NavMeshAreas::Area;
using rt::Vec3;
using Shape = rt::NavSource::Shape;

class LevelPartsTest : public kit::PeerTest {
 protected:
  LevelPartsTest() { rpg::NavMeshAreas::Init(); }

  rpg::NavMeshSource::List Sources(Area area) {
    rpg::NavMeshSource::List list;
    source._Area = area;
    bool made = source.CreateNavMeshBuildSource(list);
    EXPECT_EQ(made, !list.empty());
    return list;
  }

  rt::SceneObject& object = rt::World::current().Create("thing");
  rpg::NavMeshSource& source = object.Add<rpg::NavMeshSource>();
};

TEST_F(LevelPartsTest, NavMeshSourceUsesMeshOrElseCollider) {
  EXPECT_TRUE(Sources(Area::Walkable).empty());
  object.transform().SetPosition({5, 0, 0});
  object.Add<rt::BoxCollider>().SetCenter({0, 1, 0});
  rt::Mesh mesh;
  object.Add<rt::MeshRenderer>()._Mesh = &mesh;
  EXPECT_EQ(Sources(Area::Walkable).at(0).buildSource.shape, Shape::Mesh);

  mesh.readable = false;
  EXPECT_EQ(Sources(Area::Wall).at(0).buildSource.shape, Shape::ModifierBox);
  rt::NavSource box = Sources(Area::NotWalkable).at(0).buildSource;
  EXPECT_EQ(box.shape, Shape::Box);
  EXPECT_EQ(box.area, rpg::NavMeshAreas::notWalkable());
  EXPECT_EQ(box.transform.TransformPoint({}), (Vec3{5, 1, 0}));
}

TEST_F(LevelPartsTest, LightAreaConsistsOfTwoRingsOfBoxes) {
  object.Add<rt::SphereCollider>().SetRadius(1.4f);
  EXPECT_EQ(Sources(Area::Walkable).at(0).buildSource.size, (Vec3{1.4f, 0, 0}));
  auto list = Sources(Area::LightArea);
  ASSERT_EQ(list.size(), 32u);
  EXPECT_EQ(list[15].buildSource.size, (Vec3{2, 2, 2}));
  EXPECT_EQ(list[15].buildSource.area, rpg::NavMeshAreas::lightArea());
  EXPECT_EQ(list[15].localRotation, rt::Quat::Euler(0, 75, 0));
  EXPECT_EQ(list[16].buildSource.size, (Vec3{3, 2, 3}));
  EXPECT_EQ(list[16].buildSource.area, rpg::NavMeshAreas::lightAreaExtension());
}

TEST_F(LevelPartsTest, SwampMapUsesTwoBitsPerCell) {
  using enum rpg::TerrainAreas::TerrainType;
  auto& map = object.Add<rpg::TerrainAreas>();
  map.areasMapWidth = 4;
  map.areasMapHeight = 2;
  map.terrainBounds = rt::Bounds::MinMax({0, -1, 0}, {4, 1, 2});
  map.areasMap = {4, 64};
  EXPECT_EQ(map.GetTerrainType({1.5f, 0, 0.5f}), Swamp);
  EXPECT_EQ(map.GetTerrainType({0.5f, 0, 0.5f}), Default);
  EXPECT_EQ(map.GetTerrainType({4, 0, 2}), Swamp);  // the far edges belong to the last cell
  EXPECT_EQ(map.GetTerrainType({1.5f, 2, 0.5f}), Default);
  map.areasMap = {4};
  EXPECT_EQ(map.GetTerrainType({1.5f, 0, 0.5f}), Default);
}

}  // namespace
