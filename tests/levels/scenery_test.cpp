#include "game/events/story.h"
#include "game/events/things.h"
#include "level_kit.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/rigid_body.h"
#include "runtime/render/material.h"
#include "runtime/render/renderer.h"
#include "stage/hero_camera.h"

namespace level_test {

class SceneryTest : public LevelTest {
 protected:
  static rt::Renderer& Shown(std::string_view name) { return *rt::Ref(world().Find(name))->Get<rt::Renderer>(); }
  static float AlphaOf(std::string_view name) { return Shown(name).material()->Get("_HeroTransparentAlpha", 1.0f); }
};

TEST_F(SceneryTest, TreeFadesWhileHidingHero) {
  Player& player = Play(Meadow({",,,,,,,", "@,,,,,,", ",,,O,,P", ",,,,,,,"},
                               R"("O": {"name": "near", "template": "Scenery/Plants/oak"},
                                  "P": {"name": "aside", "template": "Scenery/Plants/oak"})"));
  const Vec3 behind = Shown("near").transform().position() + rt::kForward * 2.4f, open = player.position();
  auto put = [&](Vec3 place) {
    TQEvents::SendM2A_Transform(player.heroID(), game::Transformation(game::Position(place)).Clone());
    gameplay().heroCamera()->Reset(place);
    Frames(2);
  };
  put(behind);
  EXPECT_TRUE(AlphaOf("near") < 1 && AlphaOf("near") > 0.7f) << AlphaOf("near");
  auto hidden = Look("hidden");
  Wait(2);
  EXPECT_FLOAT_EQ(AlphaOf("near"), 0.25f);
  EXPECT_EQ(AlphaOf("aside"), 1);
  EXPECT_GT(Changed(*hidden, *Look("faded"), behind + rt::kUp * 0.7f, 16), 0.4f);

  put(open);
  Wait(0.2f);
  EXPECT_FLOAT_EQ(AlphaOf("near"), 0.25f) << "it waits a moment";
  Until(
      "the tree to be half visible again", [&] { return AlphaOf("near") > 0.5f; }, 1);
  const float halfway = AlphaOf("near");
  put(behind);
  EXPECT_NEAR(AlphaOf("near"), halfway, 0.11f) << "it turns round without a jump";
  put(open);
  Wait(1);
  EXPECT_EQ(AlphaOf("near"), 1);

  const_cast<GlobalParams::Game&>(GlobalParams::game()).dungeonWallFadeDuration = 0;
  put(behind);
  EXPECT_FLOAT_EQ(AlphaOf("near"), 0.25f);
  rt::Destroy(world().Find("near"));
  Frames(3);
}

TEST_F(SceneryTest, GrassLeansWithHeroAndSwingsBack) {
  Player& player =
      Play(Meadow({",,,,,", "@,g,,", ",,,,,"},
                  R"("g": {"name": "grass", "template": "Scenery/Plants/tall_grass", "rotation": [0, 90, 0]})"));
  const Vec3 root = Shown("grass").transform().position();
  auto lean = [] {  // to the east
    rt::Vec4 force = Shown("grass").values.Get<rt::Vec4>("_TouchReactionForce");
    return (Shown("grass").transform().rotation() * Vec3{force.x, force.y, force.z}).x;
  };
  EXPECT_TRUE(Shown("grass").values.empty());
  player.WalkTo(root - Vec3{0.6f, 0, 0}, 0.15f);
  Wait(1);
  const float full = lean();
  EXPECT_GT(full, 0.1f);
  auto bent = Look("bent");
  Shown("grass").values.ClearValues();
  EXPECT_GT(Changed(*bent, *Look("straight"), root + Vec3{0.4f, 0.8f, 0}, 26), 0.05f);

  player.Steer({1, 0});
  Until(
      "the grass to swing back", [&] { return lean() < -0.3f * full; }, 2);
  player.Rest();
  Wait(1.2f);
  EXPECT_TRUE(Shown("grass").values.empty());
}

TEST_F(SceneryTest, PlantThatCannotSwayIsLogged) {
  Play(Meadow({"@"}));
  auto plant = [&](std::string_view keyword) -> rt::SceneObject& {
    return Make(fmt::format(R"({{"scale": 2, "rpg.TouchReaction2": {{"_Renderer": ".", "_MaxY": 4}},
      "MeshRenderer": {{"_Materials": [{{"shader": "Thornquill/Plant", "keywords": ["{}"]}}]}},
      "children": [{{"name": "_FixedPoint", "position": [0, 0.5, 0]}}, {{"name": "_ReactionObject"}}]}})",
                            keyword));
  };
  rt::SceneObject& reed = plant("VALD_TOUCHREACTION2_ON");
  reed.Find("_ReactionObject")->transform().SetPosition({1, 0, 2});
  Frames();
  EXPECT_EQ(reed.Get<rt::Renderer>()->values.Get<rt::Vec4>("_TouchReactionVector"), rt::Vec4(0.5f, 0, 1, 0.5f));
  EXPECT_EQ(reed.Get<rt::Renderer>()->values.Get<rt::Vec4>("_TouchReactionBending").x, 0.25f);

  rt::SceneObject& stiff = plant("VALD_TOUCHREACTION_ON");
  rt::SceneObject& stone = Make(R"({"MeshRenderer": {}, "SphereCollider": {"_IsTrigger": true},
    "rpg.TouchReaction": {"_Renderer": ".", "_Collider": "."}})");
  Frames(2);
  EXPECT_TRUE(log.Has("'VALD_TOUCHREACTION2' is not set") && log.Has("'VALD_TOUCHREACTION' is not set"));
  EXPECT_TRUE(stiff.Get<rt::Renderer>()->values.empty() && !stone.Get<rt::Collider>());
}

TEST_F(SceneryTest, ScriptEventHidesGroupOfObjectsPermanently) {
  Play(Meadow({"@,c,x"}));
  rt::SceneObject& stage = Make(R"({"rpg.DecorationEventActions": {"_EventName": "curtain",
      "_Actions": [{"target": "./Group", "method": "SetActive", "argument": false}]},
    "children": [{"name": "Group", "rpg.GameItemObjectActivator": {}}, {"name": "Kept", "rpg.GameItemObjectActivator": {}}]})");
  ObjectOf("c").transform().SetParent(&stage.Find("Group")->transform());
  ObjectOf("x").transform().SetParent(&stage.Find("Kept")->transform());
  for (std::string name : {"Curtain", "curtain"}) {
    TQEvents::SendM2A_DecorationEvent(name);
    Frames(2);
    EXPECT_EQ(location().GetObject("c")->active(), name != "curtain");
  }
  LeaveAndReturn();
  EXPECT_TRUE(!ObjectOf("c").activeSelf() && ObjectOf("x").activeSelf());
}

TEST_F(SceneryTest, ExplosionMovesOnlyLooseDecoration) {
  Play(Meadow({",,,,,", "@,,,,", ",,,,,"}));
  auto body = [&](std::string_view layer, Vec3 at) {
    return Make(fmt::format(R"({{"layer": "{}", "SphereCollider": {{"_Radius": 0.2}}, "RigidBody": {{}}}})", layer), at)
        .Get<rt::RigidBody>();
  };
  auto *loose = body("DecorationPhysics", {8.5f, 0.5f, 5}), *other = body("GameItem", {8.5f, 0.5f, 4});
  Make(R"({"SphereCollider": {"_IsTrigger": true, "_Radius": 3, "_Center": [1, 0, 0]},
    "rpg.ExplosionPhusher": {"_ExplosionForce": 5}})",
       {8, 0.5f, 5});
  Frames(3);
  EXPECT_LT(loose->velocity().x, -3);
  EXPECT_NEAR(other->velocity().x, 0, 0.01f);
}

}  // namespace level_test
