#include "engine/components/random_force.h"
#include "engine/components/runtime_prefab_instance.h"
#include "engine/components/trigger_actions.h"
#include "engine/components/visibility.h"
#include "engine/objects_pool.h"
#include "kit/allocations.h"
#include "runtime/physics/collider.h"
#include "template_test.h"

RT_DESCRIBE(test::Diary) {
  RT_CALL(Note);
  type.call("OnAnimationEvent", &Diary::Note);
}

namespace {

using namespace vald::engine;
using rt::Vec3;
using test::Diary;

struct TriggerTest : test::TemplateTest {
  void MakeTrigger(const std::string& members) {
    trigger = &Make<TriggerDetector>(R"({"test.Diary": {}, "BoxCollider": {"_Size": 4, "_IsTrigger": true},
      "vald.engine.TriggerDetector": {"_OnEnter": [{"method": "Note", "argument": "in"}],
                                      "_OnExit": [{"method": "Note", "argument": "out"}], )" +
                                     members + "}}");
    diary = trigger->Get<Diary>();
    trigger->onEnterActions.Add(diary, [this](rt::Collider& other) { diary->Note(other.name()); });
    trigger->onExitActions.Add(diary, [this](rt::Collider& other) { diary->Note(other.name()); });
  }
  // What the trigger says to it.
  std::string Move(const std::string& name, float x) {
    rt::SceneObject* guest = world.Find(name);
    if (!guest) guest = &Make(R"({"RigidBody": {"_IsKinematic": true}, "SphereCollider": {}})");
    guest->SetName(name);
    guest->transform().SetPosition({x, 0, 0});
    Step(2);
    return diary->Read();
  }
  std::string Enter(const std::string& name) { return Move(name, 0); }
  std::string Leave(const std::string& name) { return Move(name, 20); }

  TriggerDetector* trigger = nullptr;
  Diary* diary = nullptr;
};

TEST_F(TriggerTest, EventsFireOnlyForObjectsMatchingRule) {
  MakeTrigger(R"("_TriggerRuleType": "Regex", "_TriggerRuleValue": "^hero")");
  EXPECT_EQ(Enter("hero_1"), "hero_1 in");
  EXPECT_EQ(Enter("antihero"), "");
  EXPECT_EQ(Enter("hero_2"), "hero_2 in");
  EXPECT_EQ(trigger->triggedGameObjectCount(), 3);
  EXPECT_EQ(Leave("hero_1"), "hero_1 out");
  world.DestroyImmediate(world.Find("antihero"));
  ASSERT_EQ(trigger->triggedGameObjectCount(), 1);
  EXPECT_EQ(trigger->triggedGameObjects()[0]->name(), "hero_2");
  world.Find("hero_2")->Get<rt::Collider>()->SetTrigger(true);  // so that nothing tells of its exit
  EXPECT_EQ(Leave("hero_2"), "");
  EXPECT_EQ(trigger->triggedGameObjectCount(), 0);
}

TEST_F(TriggerTest, EmptyOrBrokenRuleMatchesNothing) {
  for (std::string rule : {"", "("}) {
    MakeTrigger(R"("_TriggerRuleType": "Regex", "_TriggerRuleValue": ")" + rule + '"');
    EXPECT_EQ(Enter("("), "");
    EXPECT_EQ(log.errors().size(), rule.size());
  }
}

TEST_F(TriggerTest, CumulativeTriggerReportsFirstEnterAndLastExit) {
  MakeTrigger(R"("_Cumulative": true)");
  EXPECT_EQ(Enter("a"), "a in");
  EXPECT_EQ(Enter("b"), "");
  EXPECT_EQ(Leave("a"), "");
  EXPECT_EQ(Leave("b"), "b out");
  EXPECT_EQ(Enter("a"), "a in");
  world.DestroyImmediate(world.Find("a"));
  EXPECT_EQ(Enter("b"), "b in");
}

using ComponentsTest = test::TemplateTest;

TEST_F(ComponentsTest, ObjectReportsEnteringAndLeavingView) {
  Make(R"({"Camera": {}})");
  auto& figure = Make<VisibleActions>(R"({"vald.engine.VisibleActions": {},
    "MeshRenderer": {"_Mesh": {"parts": [{"shape": "Box"}]}}})");
  std::string told;
  figure.onVisibleChanged.Add(&figure, [&](bool visible) { told += visible ? "seen " : "lost "; });
  for (float z : {-10, 10, 11, -10}) {
    figure.transform().SetPosition({0, 0, z});
    Step();
  }
  EXPECT_EQ(told, "seen lost ");
}

TEST_F(ComponentsTest, VisibilityCallbacksFireOnlyOnChange) {
  VisibilityUpdater updater;
  updater.Init([](rt::Transform& t) { return t.position().y >= 0; });
  rt::Transform &a = world.Create("a").transform(), &b = world.Create("b").transform();
  rt::Transform& gone = world.Create("gone").transform();
  std::string told;
  updater.Add(&a, [&](bool visible) { told += visible ? "A" : "a", updater.Remove(&a); });
  updater.Add(&gone, [&](bool) { told += "?"; });
  updater.Add(&b, [&](bool visible) { told += visible ? "B" : "b"; });
  world.DestroyImmediate(&gone);
  for (float y : {-1, 1, 1, -1}) {
    for (rt::Transform* t : {&a, &b}) t->SetPosition({0, y, 0});
    updater.Update();
    told += ".";
  }
  EXPECT_EQ(told, ".AB..b.");
}

TEST_F(ComponentsTest, NestedTemplatesAreInstantiatedOnce) {
  AddFile("seed.object.json", R"({"name": "seed", "position": [1, 1, 1], "scale": 3, "rotation": [0, 45, 0]})");
  AddFile("fruit.object.json", R"({"name": "fruit", "children": [
    {"name": "core", "active": false, "vald.RuntimePrefabInstance": {"_Prefab": "seed"}}]})");
  std::string told;
  vald::RuntimePrefabInstance::onInstantiate() = [&](rt::SceneObject& copy) { told += copy.name() + " "; };
  auto& tree = Make(R"({"position": [5, 0, 0], "scale": 2, "vald.RuntimePrefabInstance": {"_Prefab": "fruit"}})");
  tree.Find("fruit/core")->SetActive(true);
  world.Copy(tree);
  EXPECT_EQ(told, "seed fruit ");
  rt::Transform& seed = tree.Find("fruit/core/seed")->transform();
  EXPECT_EQ(seed.position(), (Vec3{5, 0, 0}));
  EXPECT_EQ(seed.localScale(), rt::kOne);
  EXPECT_EQ(seed.forward(), rt::kForward);
}

TEST_F(ComponentsTest, DebrisFliesOffWithinItsCone) {
  auto& shard = Load<rt::RigidBody>(R"({"vald.engine.RandomForce": {"_ForceMode": "VelocityChange",
    "_Direction": [0, 2, 0], "_ConeSize": 30, "_Amplitude": [2, 3]}, "RigidBody": {}})");
  std::set<std::pair<bool, bool>> quarters;
  for (int i = 0; i < 40; ++i) {
    Vec3 velocity = world.Copy(shard)->velocity();
    EXPECT_NEAR(velocity.Length(), 5, 1);
    EXPECT_GE(velocity.Normalized().y, 0.866f);
    quarters.emplace(velocity.x > 0, velocity.z > 0);
  }
  EXPECT_EQ(quarters.size(), 4u);
}

struct PoolTest : test::TemplateTest {
  Diary& row = Load<Diary>(R"({"name": "row", "test.Diary": {}, "children": [{"test.Diary": {}}]})");
  rt::Transform& list = Make(R"({"name": "list", "scale": 2})").transform();
  std::optional<rpg::ObjectsPool<Diary>> pool{std::in_place, "Rows", 3, [this] { return world.Copy(row); }};

  Diary& Take() {
    Diary& taken = pool->GetObject();
    taken.transform().SetParent(&list, false);
    taken.object().SetActive(true);
    return taken;
  }
  std::size_t waiting() const { return world.Find("Rows")->transform().childCount(); }
};

TEST_F(PoolTest, PooledObjectsAreReusedAndDestroyedWithPool) {
  EXPECT_EQ(world.Find("Rows")->path(), "@Pools/Rows");
  EXPECT_EQ(waiting(), 3u);
  EXPECT_FALSE(world.Find("row")) << "none is active";
  Diary& first = Take();
  for (int i = 0; i < 3; ++i) Take();
  pool->RecycleObject(&first);
  pool->RecycleObject(&first);
  pool->RecycleObject(&row);
  EXPECT_EQ(first.transform().localScale(), rt::kOne);
  EXPECT_EQ(&Take(), &first);
  EXPECT_NE(&Take(), &first);

  world.DestroyImmediate(&first.object());
  pool->RecycleAll();
  EXPECT_EQ(waiting(), 4u);
  EXPECT_FALSE(world.Find("row"));
  Take();
  pool.reset();
  Step();
  EXPECT_EQ(waiting() + list.childCount(), 0u);
}

TEST_F(PoolTest, PoolsOfOneClassShareParent) {
  auto none = []() -> Diary* { return nullptr; };
  rpg::ObjectsPool<Diary> same("Same", 0, none);
  rpg::ObjectsPool<RandomForce> other("Other", 0, nullptr);
  EXPECT_EQ(world.Find("Same")->parent(), world.Find("Rows")->parent());
  EXPECT_NE(world.Find("Other")->parent(), world.Find("Rows")->parent());
  world.DestroyImmediate(world.Find("Rows")->parent());
  rpg::ObjectsPool<Diary> later("Later", 0, none);
  EXPECT_EQ(world.Find("Later")->path(), "@Pools/Later");
  EXPECT_TRUE(Take().alive());
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(PoolTest, ReusingPooledObjectsAllocatesNothing) {
  for (int round = 0; round < 3; ++round) {
    kit::allocations() = 0;
    for (int i = 0; i < 10; ++i) Take();
    Step();
    pool->RecycleAll();
  }
  EXPECT_EQ(kit::allocations(), 0);
}
#endif

}  // namespace
