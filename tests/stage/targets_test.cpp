#include <unordered_set>

#include "engine/space/layers.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "runtime/physics/collider.h"
#include "stage/targets/damage.h"
#include "stage/targets/trigger_game_object_detector.h"
#include "stage_kit.h"

namespace stage_test {

using namespace GameHelpers;

// Writes down the hits that arrive: "wolf Hit 20 push 2 0 0 at eye".
class HitList : public rt::Component {
  RT_CLASS(HitList, rt::Component)
 public:
  Lines lines;
  void OnCreate() override {
    game::GameEvents::SubscribeForReceiver<&HitList::OnHit>(App::game()->firstHeroID(), this);
  }

 private:
  void OnHit(const ev::A2A_Hit& e) {
    game::Position push = e->pushBackImpulse;
    lines.push_back(fmt::format("{} {} {:.3g} push {:.3g} {:.3g} {:.3g}{}", e->target, e->damageType, e->damage, push.x,
                                push.y, push.z, e->targetPointID.empty() ? "" : " at " + e->targetPointID));
  }
};

class Missile : public rt::Component, public IExplodesWhenHit {
  RT_CLASS(Missile, rt::Component)
 public:
  bool exploded = false;
  void Explode() override { exploded = true; }
};

const std::string kBody = R"("layer": "Enemy", "SphereCollider": {})";

// A target point of radius 0.25, as a child.
std::string Point(std::string_view id, float x, std::string_view modifiers) {
  return fmt::format(
      R"({{"name": "{0}", "layer": "Enemy", "position": [{1}, 0, 0], "SphereCollider": {{"_Radius": 0.25}},
                         "rpg.gameobject.TargetPoint": {{"_PointID": "{0}", "_DamageModifiers": [{2}]}}}})",
      id, x, modifiers);
}

class TargetsTest : public StageTest {
 protected:
  static const std::string& me() { return App::game()->firstHeroID(); }
  Lines Hits() {
    Step();
    return std::exchange(m_hits.lines, {});
  }

 private:
  HitList& m_hits = Spawn("").Add<HitList>();
};

TEST_F(TargetsTest, TargetIsInvalidOnceItsCreatureIsGone) {
  AddToModel("enemy_wolf", "wolf", {1, 0, 2});
  SceneTarget bodiless = GetSceneTarget("wolf");
  Probe& wolf = Unbound(kBody);
  wolf.InitGameItemObject(nullptr, "wolf");
  SceneTarget target = GetSceneTarget("wolf"), other = Place("enemy_wolf", "other").sceneTarget();

  EXPECT_TRUE(target && other);
  EXPECT_FALSE(bodiless);
  EXPECT_EQ((std::unordered_set{bodiless, target, wolf.sceneTarget(), other, SceneTarget(), SceneTarget()}).size(), 3u);
  EXPECT_EQ(target.layer(), Layers::enemy());
  wolf.transform().SetPosition({9, 0, 9});
  EXPECT_EQ(target.GetTargetPosition(), (Vec3{1, 0.5f, 2})) << "the location hasn't been told";

  Kill("other");
  EXPECT_FALSE(other);
  rt::World::current().DestroyImmediate(&wolf.object());
  EXPECT_FALSE(target);
  location().DeleteObject("wolf");
  Step(2);
  EXPECT_EQ(target.loid(), "wolf") << "a missile on its way still asks";
  EXPECT_EQ(target.GetPosition(), (Vec3{1, 0, 2}));
}

TEST_F(TargetsTest, EnemiesObjectsAndDefencesAreToldApart) {
  using enum TargetType;
  for (auto [itemID, flags] : {std::pair{"enemy_wolf", Enemy},
                               {"hp_tree", HP},
                               {"hp_defense_wall", HP | Defense},
                               {"pet_dog", TargetType()},
                               {"hero_incognito", TargetType()},
                               {"inter_chest", TargetType()}}) {
    const SceneTarget& target = Place(itemID, itemID).sceneTarget();
    for (TargetType flag : {Enemy, HP, Defense}) EXPECT_EQ(IsTarget(target, flag), (flags | flag) == flags) << itemID;
  }
  EXPECT_FALSE(GetSceneTarget("inter_chest").target() || GetSceneTarget("nobody").target());

  AddToModel("enemy_stump", "stump");
  AddToModel("enemy_wolf", "second");
  EXPECT_EQ(GetTotalEnemies(), 2);
  Kill("enemy_wolf");
  EXPECT_EQ(GetTotalEnemies(), 1);
  EXPECT_FALSE(IsTarget(GetSceneTarget("enemy_wolf"), Enemy));
}

TEST_F(TargetsTest, AreaSearchFindsOnlyLivingTargetsInRange) {
  const std::string limb = R"("children": [{)" + kBody + "}]";
  Place("enemy_wolf", "twice", {}, R"("layer": "Enemy", "SphereCollider": [{}, {}])");
  Probe& limbed = Place("enemy_wolf", "limbed", {}, limb);
  Place("enemy_wolf", "dead", {}, kBody);
  Place("enemy_wolf", "far", {3, 0, 0}, kBody);
  Kill("dead");

  SceneTarget twice = GetSceneTarget("twice");
  EXPECT_EQ(FindSceneTargets({}, 1, Layers::enemyMask()), (std::vector{twice, twice}));
  EXPECT_EQ(FindExtendedTargets({}, 1, Layers::enemyMask()).size(), 1u);
  EXPECT_TRUE(FindSceneTargets({}, 1, Layers::gameItemMask()).empty());
  EXPECT_EQ(GetSceneTarget(*limbed.object().GetInChildren<rt::Collider>()), limbed.sceneTarget());
}

TEST_F(TargetsTest, HitUsesDamagePointWithHighestMultiplier) {
  std::string points = Point("nose", -1, "") + "," +
                       Point("eye", -0.75f, R"({"_DamageMultiplier": 2}, {"_DamageMultiplier": 9})") + "," +
                       Point("tail", 1, R"({"_DamageMultiplier": 5})");
  SceneTarget wolf = Place("enemy_wolf", "wolf", {2, 0, 0}, kBody + R"(, "children": [)" + points + "]").sceneTarget();
  Place("enemy_wolf", "other", {}, R"("children": [)" + Point("heart", 1, R"({"_DamageMultiplier": 7})") + "]");

  Damage(wolf, 10, DamageType::Hit, 3, {}, 1.5f, me());
  Damage(wolf, 10, DamageType::Fire, 3, {}, 1.5f, me());
  Damage(wolf, 10, DamageType::Fire, 3, {2, 0, 0}, 0.1f, me());
  EXPECT_EQ(Hits(), (Lines{"wolf Hit 20 push 3 0 0 at eye", "wolf Fire 10 push 3 0 0", "wolf Fire 10 push 0 0 0"}));

  for (float nothing : {0.0f, -1.0f, NAN, INFINITY}) Damage(wolf, nothing, DamageType::Hit, 3, {}, 1.5f, me());
  Damage({}, 10, DamageType::Hit, 3, {}, 1.5f, me());
  EXPECT_EQ(Hits(), Lines{});
}

TEST_F(TargetsTest, ExplosionWeakensTowardsItsEdge) {
  Place("enemy_wolf", "near", {0.25f, 0, 0}, R"("layer": "Enemy", "SphereCollider": [{}, {}])");
  Place("pet_dog", "dog", {0, 0, -2.5f}, R"("layer": "Pet", "SphereCollider": {})");
  Place("enemy_wolf", "edge", {-4.5f, 0, 0}, R"("layer": "Enemy", "SphereCollider": {"_Radius": 1})");
  Place("enemy_wolf", "long", {9.25f, 0, 0},
        kBody + R"(, "children": [)" + Point("tail", -6, R"({"_DamageType": "Explosion", "_DamageMultiplier": 4})") +
            "]");

  Explode(16, 4, {}, me());
  EXPECT_EQ(Hits(), (Lines{"near Explosion 16 push 0.05 0 0", "dog Explosion 8 push 0 0 -0.25",
                           "long Explosion 16 push 0.325 0 0"}));
  Explode(16, 0, {}, me());
  EXPECT_EQ(Hits(), Lines{});
}

TEST_F(TargetsTest, SpawnsScaleWithDifficultyAndPartySize) {
  auto& difficulty = const_cast<GlobalParams::Game::GameDifficulty&>(App::game()->difficultyParams());
  difficulty.enemySpawnMultiplier = 1.5f;
  difficulty.coopEnemySpawnMultiplier = {2, 5};
  EXPECT_EQ(GetSpawnMultiplier(*App::game()), 3);
}

TEST_F(TargetsTest, AttacksDetonateMissilesOnlyInLastChapter) {
  rt::SceneObject& object = Spawn(kBody);
  auto& missile = object.Add<Missile>();
  DamageNonTargets(*object.Get<rt::Collider>());
  EXPECT_FALSE(missile.exploded);

  App::game()->EnterLocation("level_gloamfen_06");
  DamageNonTargets(*object.Get<rt::Collider>());
  EXPECT_TRUE(missile.exploded);
}

TEST_F(TargetsTest, DetectorReportsTriggersEnteringAndLeaving) {
  auto detector = [](std::string_view on) {
    return Spawn(fmt::format(R"("layer": "TriggerTargets", "SphereCollider": {{"_Radius": 2, "_IsTrigger": true}},
                                "rpg.gameobject.TriggerGameObjectDetector": {{"_DetectTriggers": {}}})",
                             on))
        .Get<TriggerGameObjectDetector>();
  };
  auto *seeing = detector("true"), *blind = detector("false");
  Lines told;
  seeing->onEnter.Add(seeing, [&](GameItemObject& gio) { told.push_back("+" + gio.loid()); });
  seeing->onExit.Add(seeing, [&](auto& gio) { told.push_back("-" + (gio ? gio->loid() : "?")); });
  auto next = [&] { return Step(2), std::exchange(told, {}); };

  const std::string trigger = R"("layer": "Enemy", "SphereCollider": {"_IsTrigger": true})";
  Place("enemy_wolf", "solid", {}, kBody);
  Probe& wide =
      Place("enemy_wolf", "wide", {},
            R"("layer": "Enemy", "SphereCollider": [{"_IsTrigger": true}, {"_IsTrigger": true, "_Radius": 9}])");
  Probe &off = Place("enemy_wolf", "off", {}, trigger), &gone = Place("enemy_wolf", "gone", {}, trigger);
  EXPECT_EQ(next(), (Lines{"+wide", "+off", "+gone"}));
  EXPECT_EQ(blind->triggedGameObjectCount(), 0);

  wide.transform().SetPosition({4, 0, 0});
  EXPECT_EQ(next(), Lines{"-wide"});
  off.object().SetActive(false);
  rt::World::current().DestroyImmediate(&gone.object());
  EXPECT_EQ(next(), (Lines{"-?", "-off"}));
  off.object().SetActive(true);
  EXPECT_EQ(next(), Lines{"+off"});
  EXPECT_EQ(seeing->triggedGameObjectCount(), 1);
}

}  // namespace stage_test

RT_DESCRIBE(stage_test::HitList) {}
RT_DESCRIBE(stage_test::Missile) {}
