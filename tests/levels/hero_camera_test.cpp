#include "stage/hero_camera.h"
#include "game/events/fights.h"
#include "game/events/story.h"

#include "engine/platform.h"
#include "level_kit.h"
#include "runtime/render/post_effects.h"
#include "shell/settings.h"

namespace level_test {

// With the standard numbers: from 10 to 20 metres, 20 degrees from the vertical, a margin of a tenth.
class CameraTest : public kit::PeerTest {
 protected:
  HeroCamera& Make() {
    AddFile("camera.object.json",
            R"({"Camera": {"_FieldOfView": 60}, "rpg.HeroCameraDistanceParams": {"_MinDistanceMobile": 7},
      "rpg.HeroCamera": {"_Camera": ".", "_DistanceParams": ".", "_ZoomParam": 1.5}})");
    return *rt::World::current().Copy(*rt::Resources::Load<rt::SceneObject>("camera"))->Get<HeroCamera>();
  }
  static float Settle(HeroCamera& camera, const std::vector<Vec3>& targets) {  // gives its distance
    for (int frame = 0; frame < 200; ++frame) camera.ManualUpdate(targets, 0.1f);
    return rt::Distance(camera.position(), camera.lightsPoint());
  }
};

TEST_F(CameraTest, JumpsToHeroOnceThenFollowsSmoothly) {
  HeroCamera& camera = Make();
  const Vec3 hero{40, 2, -300}, above{0, 9.397f, -3.42f}, next = hero + Vec3{2, 0, 0};
  camera.Reset(hero);
  EXPECT_LT(rt::Distance(camera.position(), hero + above), 0.01f);
  camera.ManualUpdate({}, 1);
  camera.ManualUpdate({&next, 1}, 0);
  EXPECT_LT(rt::Distance(camera.position(), hero + above), 0.01f);
  camera.ManualUpdate({&next, 1}, 0.25f);
  EXPECT_NEAR(camera.position().x, hero.x + 0.5f, 0.01f);

  camera.SetMode(HeroCamera::Mode::Dialog);
  Settle(camera, {hero});
  EXPECT_LT(rt::Distance(camera.lightsPoint(), hero + rt::kForward), 0.01f);
  camera.SetMode(HeroCamera::Mode::Default);
  for (Vec3 far : {Vec3{0, 0, -900}, Vec3{500, 30, 500}}) {  // behind it; beyond its sight
    EXPECT_NEAR(Settle(camera, {far}), 10, 0.05f);
    EXPECT_LT(rt::Distance(camera.lightsPoint(), far), 0.05f);
  }
}

TEST_F(CameraTest, ZoomsOutForPartyUnlessItCannotFit) {
  HeroCamera& camera = Make();
  camera.Reset({});
  EXPECT_NEAR(Settle(camera, {{-2, 0, 0}, {2, 0, 0}}), 10, 0.01f);
  Settle(camera, {{-6, 0, 0}, {6, 0, 0}});
  EXPECT_NEAR(Settle(camera, {{-9, 0, 0}, {9, 0, 0}}), 13.15f, 0.05f);
  Settle(camera, {{-10.5f, 0, 0}, {10.5f, 0, 0}});
  Settle(camera, {{-12.5f, 0, 0}, {12.5f, 0, 0}});
  EXPECT_NEAR(Settle(camera, {{-14.5f, 0, 0}, {14.5f, 0, 0}}), 20, 0.01f);

  const Vec3 before = camera.position();
  Settle(camera, {{-14.5f, 0, 0}, {60, 0, 0}});
  EXPECT_EQ(camera.position(), before);
  EXPECT_EQ(camera.ClampHeroPosition({14.5f, 0, 0}), Vec3(14.5f, 0, 0));
  EXPECT_NEAR(camera.camera().WorldToViewport(camera.ClampHeroPosition({60, 0, 0})).x, 0.9f, 0.001f);
  EXPECT_TRUE(camera.IsVisible({{14, 0, 0}, rt::kOne}) && !camera.IsVisible({{60, 0, 0}, rt::kOne}));
}

TEST_F(CameraTest, CameraLimitsHeroDistanceRegardlessOfPartySize) {
  for (int together : {1, 2, 3}) {
    HeroCamera& camera = Make();
    camera.Reset({});
    std::vector<Vec3> party(std::size_t(together + 1));
    for (int step = 0; step < 1500; ++step) {
      camera.ManualUpdate(party, 1 / 30.0f);
      party.back() = camera.ClampHeroPosition(party.back() + Vec3{0.15f, 0, 0});
    }
    EXPECT_NEAR(party.back().x, 33, 1) << "from " << together;
  }
}

TEST_F(CameraTest, CameraDistanceDependsOnZoneAndPlatform) {
  HeroCamera& camera = Make();
  camera.Reset({});
  auto& zone = rt::World::current().Create("zone").Add<HeroCameraDistanceParams>();
  zone._MinDistance = 15;
  camera.OverrideDistance(&zone);
  EXPECT_NEAR(Settle(camera, {{}}), 15, 0.01f);
  camera.OverrideDistance(nullptr);
  EXPECT_NEAR(Settle(camera, {{}}), 10, 0.01f);
  vald::engine::Platform::Choose("android");
  camera.OverrideDistance(nullptr);
  EXPECT_NEAR(Settle(camera, {{}}), 7, 0.01f);
}

TEST_F(LevelTest, CameraShakesOnExplosionAndScriptRequest) {
  Play(Meadow({"@"}));
  HeroCamera& camera = *gameplay().heroCamera();
  auto shakes = [&] {
    float most = 0;
    for (int frame = 0; frame < 12; ++frame, Frames())
      most = std::max(most, camera.camera().transform().localPosition().Length());
    Wait(8);
    EXPECT_LT(camera.camera().transform().localPosition().Length(), 0.001f);
    return most > 0.02f;
  };
  TQEvents::SendM2A_Exploded("anything");
  EXPECT_TRUE(shakes());
  for (std::string name : {"camera_bomb", "camera_finalDungeonUp", "bomb", "camera_nonsense"}) {
    TQEvents::SendM2A_DecorationEvent(name);
    EXPECT_EQ(shakes(), name.starts_with("camera_") && name != "camera_nonsense") << name;
  }
  EXPECT_EQ(TakeErrors().size(), 1u);

  const std::size_t children = camera.transform().childCount();
  for (const char* name : {"camera_effect_break_wood", "camera_effect_../Effects/break_wood"})
    TQEvents::SendM2A_DecorationEvent(name);
  Frames(2);
  EXPECT_EQ(camera.transform().childCount(), children + 1);
  EXPECT_EQ(TakeErrors().size(), 1u);

  ASSERT_TRUE(camera._PostprocesVolume->_Grading->enabled);
  for (bool open : {true, false}) {
    App::settings().graphics.colorGrading = false;
    machine().keyboard().Tap(SDL_SCANCODE_ESCAPE);
    Wait(1);
    EXPECT_EQ(camera._PostprocesVolume->_Grading->enabled, open);
  }
}

}  // namespace level_test
