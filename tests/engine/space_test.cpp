#include "engine/load_balancing.h"
#include "engine/space/game_object_nav_mesh_area_mask.h"
#include "engine/space/layers.h"
#include "engine/space/nav_mesh_areas.h"
#include "engine/space/nav_mesh_helpers.h"
#include "nav/ground_test.h"

namespace {

using namespace rpg;
using namespace test;
using SpaceTest = kit::PeerTest;

TEST_F(SpaceTest, UnknownLayerNameMapsToLastBit) {
  AddFile("layers.json", R"({"layers": ["Default", "Hero", "Drop", "", "", "", "", "", "Terrain"],
                             "collisions": {"Hero": ["Terrain"], "Drop": ["Hero"]}})");
  EXPECT_EQ(Layers::groundMask(), 0u);
  Layers::Init();
  EXPECT_EQ(Layers::groundMask(), 0x101u);
  EXPECT_EQ(Layers::terrainMask(), 0x100u);
  EXPECT_EQ(Layers::enemy(), -1);
  EXPECT_EQ(Layers::enemyMask(), 0x80000000u);
  EXPECT_EQ(Layers::ToMask({33, Layers::drop()}), 6u);
  EXPECT_EQ(Layers::CalculateLayerCollisionMask(Layers::hero()), 0x104u);
}

TEST_F(SpaceTest, EveryLayerAndNavAreaExistsInShippedContent) {
  using namespace Layers;
  Layers::Init();
  EXPECT_EQ(
      ToMask(
          {hero(),     heroMeleeTrigger(),    gameItem(),         drop(),           hp(),           wall(),
           enemy(),    enemyAttackTrigger(),  triggerLightArea(), triggerTargets(), pet(),          petAttackTrigger(),
           terrain(),  mapRender(),           fogOfWarRender(),   Layers::ui(),     touchRaycast(), decorationPhysics(),
           _default(), triggerHeroDetection()}),
      0xfffffu);

  using namespace NavMeshAreas;
  NavMeshAreas::Init();
  EXPECT_EQ((std::vector{heroWalkableMask(), enemyWalkableMask(), enemyFleeMask(), enemyTargetMask(), petWalkableMask(),
                         lightAreasMask(), allLightAreasMask(), enemyWalkableMaskNoLight()}),
            (std::vector<Mask>{0xf9, 0xe1, 0xf9, 0xf1, 0xf9, 0x8, 0x18, 0xf9}));
  EXPECT_EQ(ToAreaIndex(Area(2)), 1);
}

TEST_F(SpaceTest, LoadBalancedTaskRunsEveryFifthFrame) {
  LoadBalancing::Init();
  std::vector<LoadBalancing::Instance> clients;
  std::set<int> slots;
  while (clients.size() < 50) slots.insert(clients.emplace_back(LoadBalancing::enemySetDestination()).id);
  EXPECT_EQ(slots, (std::set{0, 1, 2, 3, 4}));

  auto client = LoadBalancing::enemySetDestination().CreateInstance();
  client.id = 3;
  std::vector<int> runs;
  for (int frame = 1; frame <= 9; ++frame) {
    Step();
    LoadBalancing::Update();
    if (frame == 5) client.ForceRunThisFrame();
    for (int asked = 0; asked < 2; ++asked)
      if (client.needRunThisFrame()) runs.push_back(frame);
  }
  EXPECT_EQ(runs, (std::vector{3, 3, 5, 8, 8}));
}

struct NavHelpersTest : GroundTest {
  NavHelpersTest() {
    NavMeshAreas::Init();
    NavMeshHelpers::Init();
  }
  static NavSource Light(Vec3 at, Vec3 size) { return Source(Shape::Box, at - Vec3{0, 0.5f, 0}, size, kLight); }
  static constexpr std::uint32_t kAll = rt::kAllNavAreas;
};

TEST_F(NavHelpersTest, CreaturesCrossLitAreasOnlyWhenFleeing) {
  Bake({Floor(), Light({}, {4, 1, 8})});
  Navigation::FindPath({-5, 0, 0}, {5, 0, 0}, NavMeshHelpers::enemyFleeQueryFilter(), path);
  EXPECT_GT(NavMeshHelpers::GetPathLength(path), 13);

  Bake({Floor(), Light({}, {4, 1, 30})});
  Navigation::FindPath({-5, 0, 0}, {5, 0, 0}, NavMeshHelpers::enemyFleeQueryFilter(), path);
  EXPECT_EQ(path.status(), Status::Complete);
  Navigation::FindPath({-5, 0, 0}, {5, 0, 0}, NavMeshHelpers::enemyWalkQueryFilter(), path);
  EXPECT_EQ(path.status(), Status::Partial);

  EXPECT_FALSE(NavMeshHelpers::IsPathExist({-5, 0, 0}, {5, 0, 0}, NavMeshAreas::enemyWalkableMask(), 0));
  for (auto [limit, exists] : {std::pair{0.0f, true}, {10.5f, true}, {9.9f, false}})
    EXPECT_EQ(NavMeshHelpers::IsPathExist({-5, 0, 0}, {5, 0, 0}, kAll, limit), exists) << limit;
}

TEST_F(NavHelpersTest, PointSearchTriesLeftFirstIfDirectionIsBlocked) {
  Bake({Source(Shape::Box, {0, 4.5f, 0}, {30, 1, 30}), Source(Shape::Box, {0, 6, 4}, {2, 4, 2}, kHole)});
  NavMeshHelpers::SeekParams seek{{0, 5, -8}, {0, 5, 0}, 3.7f, 4.3f, {0, 7, 2}, kAll};
  Vec3 point;
  ASSERT_TRUE(NavMeshHelpers::FindReachablePoint(seek, point));
  EXPECT_TRUE(Near(point, {-2.83f, 5, 2.83f}, 0.2f));

  seek.seekPoint = {50, 5, 0};
  EXPECT_FALSE(NavMeshHelpers::FindReachablePoint(seek, point));
  EXPECT_EQ(point, seek.fromPoint);
}

TEST_F(NavHelpersTest, PointMustBeReachableButPathMayBePartial) {
  Bake({Floor(), Wall(-20, 20)});
  NavMeshHelpers::SeekParams seek{{-5, 0, 0}, {6, 0, 0}, 1, 3, {1, 0, 0}, kAll};
  Vec3 point;
  EXPECT_FALSE(NavMeshHelpers::FindReachablePoint(seek, point));
  EXPECT_TRUE(NavMeshHelpers::FindPath(seek, path));
  EXPECT_EQ(path.status(), Status::Partial);
  seek.mask = Bit(kLight);
  EXPECT_FALSE(NavMeshHelpers::FindPath(seek, path));
  EXPECT_EQ(path.status(), Status::Invalid);
}

TEST_F(NavHelpersTest, AreaUnderObjectIsSampledOncePerFrame) {
  using Cache = GameObjectNavMeshAreaMask;
  Bake({Floor(), Light({}, {4, 1, 4})});
  std::optional<Vec3> place;
  Cache::SetLocator([&](const std::string& loid) { return loid == "hero" ? place : std::nullopt; });
  EXPECT_EQ(Cache::GetMask("hero"), 0u);
  place = Vec3{};
  EXPECT_TRUE(Cache::CheckMask("hero", NavMeshAreas::allLightAreasMask())) << "not being there isn't remembered";
  place = Vec3{8, 0, 0};
  EXPECT_EQ(Cache::GetMask("hero"), Bit(kLight));
  Step();
  EXPECT_EQ(Cache::GetMask("hero"), Bit(kWalkable));
  place = Vec3{8, 1, 0};
  Cache::Remove("hero");
  EXPECT_EQ(Cache::GetMask("hero"), 0u) << "in the air";
}

}  // namespace
