/*
 * Tests the per-frame work of a gameplay controller: queued actions, updatable objects, the
 * dealing of lights to shader slots, and timed highlights. The fixture steps a bare controller by
 * hand, without a running stage. Light results are read back from the global shader values, which
 * every light manager in these tests writes to, so the last one updated decides what is seen. Only
 * the phone test starts a whole game, because the light count depends on platform and location.
 */
#include "engine/platform.h"
#include "foundation/game_time.h"
#include "runtime/render/camera.h"
#include "runtime/render/graphics.h"
#include "runtime/render/material.h"
#include "runtime/render/renderer.h"
#include "runtime/render/texture.h"
#include "shell/app_data.h"
#include "stage/gameplay_base.h"
#include "stage/lights/object_highlighter.h"
#include "stage/lights/simple_light.h"
#include "stage_kit.h"

namespace stage_test {

using rt::Color;
using rt::Graphics;
using rt::Vec4;

// A controller that the test steps itself.
class Controller : public GameplayBase {
  RT_CLASS(Controller, GameplayBase)
 public:
  using GameplayBase::ProcessGameActions, GameplayBase::ProcessUpdatables;
};

// Counts its bindings and sums the time it is given, so a test can tell which updates reached it.
class Stepped : public GameplayObject, public IUpdatable {
  RT_CLASS(Stepped, GameplayObject)
 public:
  int bindings = 0;
  float time = 0;

  void OnSetGameplay() override { ++bindings; }
  void OnUpdate(float dt) override { time += dt; }
};

class ControllerTest : public kit::PeerTest {
 protected:
  // The members below are initialized before this body runs, so lights already refers to the
  // controller's manager.
  ControllerTest() { lights.Reinit(); }

  static SimpleLightRanged& Lamp(Vec3 at, float range) {
    return *Spawn(fmt::format(R"("rpg.SimpleLightRanged": {{"_Range": {}}})", range), at).Get<SimpleLightRanged>();
  }
  // Actions run before the lights are dealt, so whatever an action changes counts in the same
  // frame.
  void Frame(Vec3 camera = {}) {
    controller.ProcessGameActions();
    lights.ManualUpdate(camera);
  }
  static std::vector<Vec4> Slots(const char* name) { return Graphics::globals().Get<std::vector<Vec4>>(name); }
  // Writes the x of each of the 12 slots and cuts the unlit ones off the end, so a lit second slot
  // at x 2 gives "- 2". With all slots off, find_last_not_of returns npos, which wraps to 0 when 1
  // is added and leaves an empty string.
  static std::string Xs() {  // of the lights in the slots; "-" is off
    std::string text;
    for (std::size_t i = 0; i < 12; ++i)
      text += Slots("_LightsColor").at(i).w == 0 ? "- " : fmt::format("{:g} ", Slots("_LightsPos").at(i).x);
    return text.substr(0, text.find_last_not_of("- ") + 1);
  }

  Controller& controller = Spawn("").Add<Controller>();
  SimpleLightManager& lights = controller.lightManager();
};

TEST_F(ControllerTest, QueuedActionsRunOnNextUpdateDespiteErrors) {
  rt::Transform &owner = Spawn(R"("name": "Owner")").transform(), &gone = Spawn("").transform();
  std::string done;
  GameplayBase::PerformGameAction(&gone, [&](GameplayBase&) { done += "gone "; });
  GameplayBase::PerformGameAction(&owner, [&](GameplayBase&) { throw std::runtime_error("no"); });
  GameplayBase::PerformGameAction(&owner, [&](GameplayBase&) {
    done += "first ";
    // Queued while the queue is being processed, so it has to wait for the next
    // ProcessGameActions.
    GameplayBase::PerformGameAction(&owner, [&](GameplayBase&) { done += "second "; });
  });
  // The owner dies before its action runs, and the action is dropped with it: "gone " never
  // appears.
  rt::World::current().DestroyImmediate(&gone.object());

  controller.ProcessGameActions();
  EXPECT_EQ(done, "first ");
  EXPECT_TRUE(log.Has("calling game action on object 'Owner'"));
  controller.ProcessGameActions();
  GameplayBase::PerformGameAction(&owner, [&](GameplayBase&) { done += "of the last scene"; });
  // Drops what is still queued, so an action cannot run in the scene that follows.
  GameplayBase::Clean();
  controller.ProcessGameActions();
  EXPECT_EQ(done, "first second ");
}

TEST_F(ControllerTest, ObjectIsUpdatedOnlyWhileBoundAndEnabled) {
  auto &stepped = Spawn("").Add<Stepped>(), &off = Spawn("").Add<Stepped>();
  off.SetEnabled(false);
  // The steps are 1, 2, 4 and 8, so the sum tells which ones arrived. The 1 comes before binding
  // and the 4 while disabled, which leaves 2 + 8 = 10.
  controller.ProcessUpdatables(1);
  controller.ProcessGameActions();
  // Binding again to the same controller must not call OnSetGameplay a second time.
  stepped.SetGameplay(controller);
  controller.ProcessUpdatables(2);
  stepped.SetEnabled(false);
  controller.ProcessUpdatables(4);
  stepped.SetEnabled(true);
  controller.ProcessUpdatables(8);
  EXPECT_EQ(stepped.time, 10);
  EXPECT_EQ(stepped.bindings, 1);
  EXPECT_EQ(off.time, 0);
}

TEST_F(ControllerTest, LightSlotsGoToNearestReachingLights) {
  std::vector<SimpleLightRanged*> row;
  for (float x = 14; x >= 1; --x) row.push_back(&Lamp({x, 0, 0}, 1));
  // Lights rank by distance minus range: this one scores 20 - 17.5 = 2.5, between the lamps at 3
  // (score 2) and 4 (score 3).
  Lamp({-20, 0, 0}, 17.5f);
  Frame();
  // This lamp is already known; adding it twice must not give it two slots.
  lights.AddLight(row.back());
  Frame();
  EXPECT_EQ(Xs(), "- 1 2 3 -20 4 5 6 7 8 9 10");

  row.back()->SetIntensity(0);
  Frame({0, 0.9f, 0});
  EXPECT_EQ(Xs(), "- - 2 3 -20 4 5 6 7 8 9 10") << "not yet dealt anew";
  // The camera is now 1 away from where the slots were last dealt, though only 0.1 from the
  // previous frame. The dark lamp loses its slot and the lamp at 11 moves in.
  Frame({0, 1, 0});
  EXPECT_EQ(Xs(), "- 2 3 -20 4 5 6 7 8 9 10 11");

  // row[i] stands at x = 14 - i, so this switches off 13 down to 4, and the next line destroys 3.
  // The slots are dealt anew although the camera stays put.
  for (std::size_t i = 1; i < 11; ++i) row[i]->object().SetActive(false);
  rt::World::current().DestroyImmediate(&row[11]->object());
  Frame({0, 1, 0});
  EXPECT_EQ(Xs(), "- 2 -20 14");
  row[1]->object().SetActive(true);
  Frame({0, 1, 0});
  EXPECT_EQ(Xs(), "- 2 -20 13 14");
}

TEST_F(ControllerTest, FirstLightSlotIsReservedForLightWithoutRange) {
  auto& sun = Spawn(R"("rpg.SimpleLight": {"_Color": [1, 0.5, 0, 1], "_Intensity": 2})", {7, 8, 9});
  Spawn(R"("rpg.SimpleLight": {})");
  Lamp({1, 0, 0}, 4);
  Frame();
  EXPECT_TRUE(log.Has("more then one non-ranged light found"));
  EXPECT_EQ(Slots("_LightsPos")[0], (Vec4{7, 8, 9, 0}));
  // The colour is multiplied by the intensity, alpha included: (1, 0.5, 0, 1) * 2.
  EXPECT_EQ(Slots("_LightsColor")[0], (Vec4{2, 1, 0, 2}));
  // The fourth component is 1 / range², here 1 / 4²; a light without range has 0 there.
  EXPECT_EQ(Slots("_LightsPos")[1], (Vec4{1, 0, 0, 1 / 16.0f}));

  lights.SwitchOffAllLights();
  EXPECT_EQ(Xs(), "") << "the map is drawn right after this";
  Frame();
  EXPECT_EQ(Xs(), "7 1");
  // The second rangeless light does not move up: the first slot stays off.
  sun.SetActive(false);
  Frame();
  EXPECT_EQ(Xs(), "- 1");
}

TEST_F(ControllerTest, LightManagerSurvivesDestroyedLight) {
  SimpleLightManager own;
  SimpleLightRanged& lamp = Lamp({1, 0, 0}, 4);
  own.AddLight(&lamp);
  own.AddLight(&Lamp({2, 0, 0}, 4));
  // A lamp with range 0 reaches nothing and gets no slot.
  own.AddLight(&Lamp({3, 0, 0}, 0));
  rt::World::current().DestroyImmediate(&lamp.object());
  own.ManualUpdate({});
  EXPECT_EQ(Xs(), "- 2");
}

struct PhoneTest : StageTest {
  // The platform is chosen in the callback that runs during launch, before the game starts.
  PhoneTest() : StageTest("level_woods", [] { vald::engine::Platform::Choose("android"); }) {}
};

TEST_F(PhoneTest, SinglePlayerGetsFewerLights) {
  auto count = [] {
    SimpleLightManager().Reinit();
    return Graphics::globals().Get<int>("_LightCount");
  };
  EXPECT_EQ(count(), 8);
  App::game()->EnterLocation("level_labyrinth");
  EXPECT_EQ(count(), 10);
  App::data().isCouch = true;
  EXPECT_EQ(count(), 12);
}

TEST_F(ControllerTest, ExpiredHighlightRestoresDefaultColour) {
  constexpr Color kRed{1, 0, 0, 1}, kBlue{0, 0, 1, 1}, kBlack{0, 0, 0, 1};
  // All figures name the same material, so twin, which is never added, shows whether a highlight
  // leaks into a shared one.
  auto figure = [] { return Spawn(R"("MeshRenderer": {"_Materials": ["Materials/figure"]})").Get<rt::Renderer>(); };
  rt::Renderer *body = figure(), *hat = figure(), *gone = figure(), *twin = figure();
  auto colorOf = [&](rt::Renderer* renderer) { return renderer->material()->Get("_HighlightColor", kBlack); };
  ObjectHighlighter highlighter;
  auto wait = [&](int tenths) {
    while (tenths-- > 0) Step(1, 0.1f), vald::GameTime::Update(false), highlighter.Update();
  };
  highlighter.AddHighglight(std::array<rt::Renderer*, 4>{body, hat, gone, nullptr});
  rt::World::current().DestroyImmediate(&gone->object());

  highlighter.Highlight(kRed, 1);
  highlighter.SetDefaultColor(kBlue);
  wait(8);
  // Starts the second anew: after 8 more ticks 1.6 s have passed since the first call but only 0.8
  // s since this one, so red remains. Three more ticks end it.
  highlighter.Highlight(kRed, 1);
  wait(8);
  EXPECT_EQ(colorOf(body), kRed);
  EXPECT_EQ(colorOf(twin), kBlack);
  wait(3);
  EXPECT_EQ(colorOf(body), kBlue);

  // A removed renderer keeps the colour it had, so hat stays blue while body follows the new
  // default.
  highlighter.RemoveHighglight(std::array{hat});
  highlighter.SetDefaultColor(kBlack);
  EXPECT_EQ(colorOf(body), kBlack);
  EXPECT_EQ(colorOf(hat), kBlue);
  highlighter.Highlight(kRed, 1);
  // Restores the default colour and forgets the renderers, so the SetColor below no longer reaches
  // body.
  highlighter.Clear();
  highlighter.SetColor(kBlue);
  EXPECT_EQ(colorOf(body), kBlack);
  EXPECT_TRUE(highlighter.complete());
}

TEST_F(ControllerTest, LightsAndHighlightsAreVisibleOnScreen) {
  ASSERT_TRUE(Graphics::Open({.width = 64, .height = 64, .vsync = false, .samples = 0, .offscreen = true}));
  // Without ambient light, any red on the wall comes from the lamp alone.
  Graphics::globals().Set("_Ambient", Color{0, 0, 0, 1});
  auto* camera = Spawn(R"("Camera": {"_Orthographic": true, "_OrthographicSize": 4})", {0, 0, -10}).Get<rt::Camera>();
  auto* wall = Spawn(R"("MeshRenderer": {"_Materials": ["Materials/figure"],
                        "_Mesh": {"parts": [{"shape": "Quad", "size": [8, 8, 1], "color": "#ffffff"}]}})")
                   .Get<rt::Renderer>();
  auto at = [&](Vec3 point) {
    Vec3 pixel = camera->WorldToScreen(point);
    return Graphics::Screenshot(64)->Pixel(int(pixel.x), int(pixel.y));
  };
  // The lamp reaches 2 units, so the wall at x = 2, 4 units away, must stay dark. The highlight is
  // measured at that spot later, where no lamp light mixes in.
  Lamp({-2, 0, -0.5f}, 2)._Color = {1, 0, 0, 1};
  Frame();
  EXPECT_GT(at({-2, 0, 0}).r, 0.5f);
  EXPECT_LT(at({-2, 0, 0}).g + at({2, 0, 0}).r, 0.1f);

  ObjectHighlighter highlighter;
  highlighter.AddHighglight(std::array{wall});
  highlighter.SetColor({0, 0.8f, 0, 1});
  EXPECT_GT(at({2, 0, 0}).g, 0.5f);
}

}  // namespace stage_test

RT_DESCRIBE(stage_test::Controller) {}
RT_DESCRIBE(stage_test::Stepped) {}
