#include "engine/graphics_helper.h"
#include "engine/object_helper.h"
#include "engine/physics_helper.h"
#include "engine/random_extension.h"
#include "engine/resource_helper.h"
#include "engine/scene_helper.h"
#include "engine/transform_helper.h"
#include "engine/ui_helper.h"
#include "kit/kit.h"

namespace helpers_test {
class Tag : public rt::Component {
  RT_CLASS(Tag, rt::Component)
};
}  // namespace helpers_test
RT_DESCRIBE(helpers_test::Tag) {}

namespace {

using namespace vald::engine;
using helpers_test::Tag;
using rt::Vec3;
using Lines = std::vector<std::string>;

struct HelpersTest : kit::PeerTest {
  HelpersTest() {
    AddFile("Things/house.object.json",
            R"({"name": "house", "position": [1, 0, 0], "helpers_test.Tag": {}, "children": [
      {"name": "cellar", "active": false, "children": [{"name": "lamp", "helpers_test.Tag": {}}]},
      {"name": "lamp", "helpers_test.Tag": {}}]})");
    house = ResourceHelper::Create("Things/house");
  }
  template <class T>
  static Lines Paths(const std::vector<T*>& objects) {
    Lines paths;
    for (T* object : objects) paths.push_back(EngineTools::GetFullObjectPathName(object));
    return paths;
  }

  rt::World& world = rt::World::current();
  rt::Ref<rt::SceneObject> house;
};

TEST_F(HelpersTest, DestroyingComponentDestroysItsObject) {
  rt::Ref<rt::SceneObject> lamp = house->Find("lamp"), deepLamp = house->Find("cellar/lamp");
  ObjectHelper::Destroy(house->Get<Tag>(), 1);
  ObjectHelper::Destroy(lamp->Get<Tag>(), -1);
  ObjectHelper::DestroyImmediate(deepLamp->Get<Tag>());
  EXPECT_TRUE(lamp && !deepLamp);
  Step();
  EXPECT_TRUE(house && !lamp);
  Step(3, 0.4f);
  EXPECT_FALSE(house);
}

TEST_F(HelpersTest, SearchesGoDepthFirst) {
  rt::Transform* root = &house->transform();
  rt::SceneObject *lamp = house->Find("lamp"), *cellar = house->Find("cellar"), *deepLamp = cellar->Find("lamp");
  EXPECT_EQ(ObjectHelper::GetChildByName("house", house), house.get());
  EXPECT_EQ(ObjectHelper::GetChildByName("lamp", house), lamp);
  EXPECT_EQ(ObjectHelper::GetChildByName("house", root), nullptr);
  EXPECT_EQ(ObjectHelper::GetChildByName("lamp", root), &deepLamp->transform());
  EXPECT_TRUE(ObjectHelper::IsParent(&deepLamp->transform(), root) && ObjectHelper::IsParent(root, root));
  EXPECT_FALSE(ObjectHelper::IsParent(root, &lamp->transform()));
  EXPECT_EQ(ObjectHelper::GetComponentInChildren<Tag>(cellar), deepLamp->Get<Tag>());
  EXPECT_EQ(ObjectHelper::GetComponentInParent<Tag>(&cellar->transform()), house->Get<Tag>());
  EXPECT_EQ(Paths(ObjectHelper::GetComponentsInChildren<Tag>(root)),
            (Lines{"house", "house/cellar/lamp", "house/lamp"}));
  EXPECT_EQ(Paths(ObjectHelper::GetComponentsInChildren<rt::Transform>(
                std::vector<rt::Ref<rt::Transform>>{&lamp->transform(), nullptr, &cellar->transform()})),
            (Lines{"house/lamp", "house/cellar", "house/cellar/lamp"}));

  ObjectHelper::SetActiveWithChildren(house, false);
  EXPECT_FALSE(house->activeSelf() || deepLamp->activeSelf() || lamp->activeSelf());
  ObjectHelper::SetActiveWithChildren(house, true);
  EXPECT_TRUE(deepLamp->activeInHierarchy());
}

TEST_F(HelpersTest, HelpersSkipDestroyedObjects) {
  rt::SceneObject* gone = house.get();  // its memory lasts until the frame ends
  rt::Transform *place = &gone->transform(), *live = &world.Create("live").transform();
  ObjectHelper::DestroyImmediate(gone);
  ObjectHelper::Destroy(gone);
  ObjectHelper::DestroyImmediate(nullptr);
  ObjectHelper::SetActiveWithChildren(house, true);
  TransformHelper::Set(live, place);
  TransformHelper::SetParent(live, place);
  EXPECT_TRUE(live->position() == Vec3() && !live->parent());
  EXPECT_FALSE(ObjectHelper::GetChildByName("house", gone) || ObjectHelper::GetChildByName("lamp", place));
  EXPECT_FALSE(ObjectHelper::IsParent(place, place) || ObjectHelper::GetComponentInParent<Tag>(place));
  EXPECT_FALSE(ObjectHelper::Instantiate(gone, live) || ObjectHelper::Instantiate(&live->object(), place));
  EXPECT_FALSE(ResourceHelper::Create("nowhere", place));
  EXPECT_TRUE(ObjectHelper::GetComponentsInChildren<Tag>(house).empty() && log.lines().empty());
}

TEST_F(HelpersTest, TemplateCopyIsCreatedAtGivenPlace) {
  rt::Quat turned = rt::Quat::Euler(0, 90, 0);
  Tag* placed = ResourceHelper::Create<Tag>("Things/house", {0, 5, 0}, turned);
  Tag* original = ResourceHelper::Load<Tag>("Things/house");
  auto* byType = static_cast<Tag*>(ResourceHelper::Create("Things/house", Tag::StaticType(), {0, 5, 0}, turned));
  for (Tag* copy : {placed, byType, ObjectHelper::Instantiate(original, &placed->transform())}) {
    EXPECT_TRUE(copy != original && copy->isRunning() && !copy->transform().parent());
    EXPECT_TRUE(copy->transform().position() == (Vec3{0, 5, 0}) && copy->transform().rotation() == turned);
  }
  rt::Transform& child = ResourceHelper::Create("Things/house", &placed->transform())->transform();
  EXPECT_TRUE(child.parent() == &placed->transform() && child.localPosition() == (Vec3{1, 0, 0}));

  rt::Ref<Tag> loaded = original;
  ResourceHelper::Unload(loaded);
  EXPECT_TRUE(!loaded && placed->alive());
}

TEST_F(HelpersTest, MissingResourceLogsOneLineUnlessSilent) {
  EXPECT_FALSE(ResourceHelper::Load<Tag>("") || ResourceHelper::Create("") || ResourceHelper::Load<Tag>("a", true));
  EXPECT_FALSE(ResourceHelper::Create<Tag>("b") || ResourceHelper::Create("c", Tag::StaticType()));
  EXPECT_FALSE(ResourceHelper::Load<rt::Mesh>("Things/house"));
  EXPECT_EQ(log.errors(), (Lines{"<0> unable to load resource b", "<0> unable to load resource c",
                                 "<0> unable to load resource Things/house"}));
}

TEST_F(HelpersTest, ListsScenesAndTheirRootObjects) {
  AddFile("scenes.json", R"(["Scenes/Town/level_town.scene.json", "Scenes/", "menu"])");
  EXPECT_EQ(SceneHelper::GetAllScenes(), (Lines{"level_town", "menu"}));

  world.KeepAlive(*ResourceHelper::Create("Things/house"));
  world.Create("deep", &world.Create("plain").transform()).Add<Tag>();
  EXPECT_EQ(Paths(SceneHelper::GetAllRootOjects()), (Lines{"house", "plain"}));
  EXPECT_EQ(Paths(SceneHelper::GetActiveSceneRootObjects<Tag>()), Lines{"house"});
  EXPECT_EQ(Paths(EngineTools::GetAllObjects<Tag>()),
            (Lines{"house", "house/cellar/lamp", "house/lamp", "plain/deep"}));
  AddFile("Texts/hello.txt", "hello");
  EXPECT_EQ(EngineTools::GetFullObjectPathName(ResourceHelper::Load<rt::TextAsset>("Texts/hello")), "hello");
}

TEST_F(HelpersTest, PositionsAreSetInWorldOrParentSpace) {
  rt::Transform* lamp = &house->Find("lamp")->transform();
  house->transform().SetLocalScale({2, 2, 2});
  TransformHelper::SetX(lamp, 3);
  TransformHelper::SetY(lamp, 4);
  TransformHelper::SetZ(lamp, 6);
  EXPECT_TRUE(lamp->localPosition() == (Vec3{1, 2, 3}));
  TransformHelper::SetLocalX(lamp, 4);
  TransformHelper::SetLocalY(lamp, 5);
  TransformHelper::SetLocalZ(lamp, 6);
  EXPECT_TRUE(lamp->position() == (Vec3{9, 10, 12}));

  lamp->SetRotation(rt::Quat::Euler(0, 90, 0));
  Tag& moth = world.Create("moth").Add<Tag>();
  TransformHelper::Set(&moth, lamp);
  TransformHelper::SetParent(&moth, house->Get<Tag>());
  rt::Transform& place = moth.transform();
  EXPECT_EQ(place.parent(), &house->transform());
  EXPECT_TRUE(place.position() == lamp->position() && place.rotation() == lamp->rotation());
  EXPECT_TRUE(place.scale() == rt::kOne);
}

TEST_F(HelpersTest, RandomDirectionsHaveLengthOneOrZero) {
  double draws[] = {0.6875, 0.25, 0.5625, 0.375, 0.625, 0.5, 0.5};
  vald::math::Random::SetDefaultSource([&, next = 0]() mutable { return draws[next++]; });
  vald::math::Random& random = vald::math::Random::Default;
  EXPECT_EQ(RandomExtension::NextDir2(random), (rt::Vec2{0.6f, -0.8f}));
  EXPECT_TRUE(RandomExtension::NextDir3(random) == (Vec3{1, -2, 2} / 3));
  EXPECT_EQ(RandomExtension::NextDir2(random), rt::Vec2());
}

TEST_F(HelpersTest, BodyFallsOnlyWhenNotKinematic) {
  auto& body = house->Add<rt::RigidBody>();
  PhysicsHelper::SetKinematic(true, rt::CollisionMode::Continuous, nullptr);
  PhysicsHelper::SetKinematic(true, rt::CollisionMode::Continuous, &body);
  Step(5);
  EXPECT_EQ(body._CollisionMode, rt::CollisionMode::ContinuousSpeculative);
  EXPECT_EQ(house->transform().position().y, 0);
  PhysicsHelper::SetKinematic(false, rt::CollisionMode::Continuous, &body);
  Step(5);
  EXPECT_EQ(body._CollisionMode, rt::CollisionMode::Continuous);
  EXPECT_LT(house->transform().position().y, 0);
}

TEST_F(HelpersTest, ImageWithoutSpriteIsTransparentButKeepsTint) {
  auto& image = house->Add<rt::Image>();
  image._Color = {1, 0.5f, 0, 0.3f};
  rt::Sprite sprite;
  UIHelper::SetSprite(&image, &sprite);
  EXPECT_TRUE(image._Sprite == &sprite && image._Color == (rt::Color{1, 0.5f, 0, 1}));
  UIHelper::SetSprite(&image, nullptr);
  EXPECT_TRUE(!image._Sprite && image._Color == (rt::Color{1, 0.5f, 0, 0}));
  UIHelper::SetSprite(nullptr, &sprite);
}

TEST_F(HelpersTest, SubmeshBoundsCoverOnlyItsOwnTriangles) {
  rt::Mesh mesh;
  mesh.vertices = {{-9, -9, -9}, {1, 1, 1}, {3, 1, 1}, {1, 5, 1}};
  mesh.submeshes = {{.indices = {1, 2, 3}}, {rt::Mesh::Topology::Lines, {0, 1}}, {}};
  rt::Bounds bounds = MeshHelper::CalculateSubmeshBounds(&mesh, 0);
  EXPECT_TRUE(bounds.center == (Vec3{2, 3, 1}) && bounds.size() == (Vec3{2, 4, 0}));
  for (int index : {-1, 1, 2, 3}) {
    bounds = MeshHelper::CalculateSubmeshBounds(&mesh, index);
    EXPECT_TRUE(bounds.center == Vec3() && bounds.size() == Vec3()) << index;
  }
}

}  // namespace
