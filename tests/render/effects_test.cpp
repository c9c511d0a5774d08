#include "render/studio.h"
#include "runtime/render/particle_system.h"
#include "runtime/render/trail_renderer.h"

namespace studio {

// A system on an object of its own, with another one below it.
static std::string Family(const std::string& members) {
  std::string system = R"("ParticleSystem": {)" + members + "}";
  return R"({"name": "effect", )" + system + R"(, "children": [{"name": "child", )" + system + "}]}";
}

TEST_F(HeadlessRendering, ParticleTimingIsIndependentOfFrameRate) {
  struct Case {
    const char* members;
    float seconds;
    std::size_t count;
    bool playing;
  };
  constexpr const char* kOnce = R"("_StartDelay": 0.5, "_Duration": 1, "_Lifetime": 2, "_Rate": 4, "_Burst": 10)";
  constexpr const char* kLoop = R"("_Loop": true, "_Duration": 2, "_Lifetime": 1, "_Rate": 4, "_Burst": 10)";
  for (auto [members, seconds, count, playing] : {Case{kOnce, 0.4f, 0, true},
                                                  {kOnce, 0.6f, 11, true},
                                                  {kOnce, 1.6f, 14, false},
                                                  {kOnce, 2.6f, 3, false},
                                                  {kOnce, 3.5f, 0, false},
                                                  {kLoop, 1.6f, 4, true},
                                                  {kLoop, 40.1f, 14, true},
                                                  {R"("_PlayOnActivation": false)", 0.5f, 0, false},
                                                  {R"("_Emitting": false, "_Burst": 5)", 0.5f, 0, true},
                                                  {R"("_Rate": 1e12)", 0.5f, 1000, true}})
    for (int steps : {1, 37}) {
      auto& system = *Spawn(Family(members)).Get<ParticleSystem>();
      Step(steps, seconds / float(steps));
      EXPECT_EQ(system.particleCount(), count) << members << " after " << seconds << " in " << steps;
      EXPECT_EQ(system.isPlaying(), playing) << members << " after " << seconds;
      world.DestroyImmediate(&system.object());
    }
}

TEST_F(HeadlessRendering, ParticlesPlayStopAndRestartWithTheirChildren) {
  SceneObject& effect = Spawn(Family(R"("_Loop": true, "_Duration": 9, "_Rate": 0, "_Burst": 1, "_Lifetime": 99)"));
  auto &system = *effect.Get<ParticleSystem>(), &child = *effect.Find("child")->Get<ParticleSystem>();
  auto switchOffAndOn = [&] {
    effect.SetActive(false);
    effect.SetActive(true);
  };
  struct Order {
    const char* what;
    std::function<void()> give;
    std::size_t count;
  };
  for (auto& [what, give, count] : std::vector<Order>{{"created", [] {}, 1},
                                                      {"played while playing", [&] { system.Play(); }, 1},
                                                      {"stopped", [&] { effect.Send("Stop"); }, 1},
                                                      {"a round later", [] { Step(1, 10); }, 1},
                                                      {"played again", [&] { effect.Send("Play"); }, 2},
                                                      {"restarted", [&] { system.Restart(); }, 1},
                                                      {"a round later", [] { Step(1, 10); }, 2},
                                                      {"activated anew", switchOffAndOn, 1},
                                                      {"stopped", [&] { system.Stop(); }, 1},
                                                      {"activated after a stop", switchOffAndOn, 0}}) {
    give();
    Step();
    EXPECT_EQ(system.particleCount(), count) << what;
    EXPECT_EQ(child.particleCount(), count) << what;
  }
}

TEST_F(HeadlessRendering, ManuallyAdvancedParticlesMoveWhilePaused) {
  SceneObject& effect = Spawn(Family(R"("_Loop": true, "_Rate": 1, "_Lifetime": 99)"));
  auto &system = *effect.Get<ParticleSystem>(), &child = *effect.Find("child")->Get<ParticleSystem>();
  auto counts = [&] { return std::pair(int(system.particleCount()), int(child.particleCount())); };
  Clock::current().timeScale = 0;
  Step(1, 5);
  system.Advance(1.5f);
  EXPECT_EQ(counts(), std::pair(2, 1)) << "what begins in a pause shows its first particle";
  Clock::current().timeScale = 1;
  Step(1, 0.5f);
  Step(1, 1);
  EXPECT_EQ(counts(), std::pair(2, 2));
  system.Advance(1, true);
  EXPECT_EQ(counts(), std::pair(3, 3));
  system._Emitting = false;
  system.Advance(2);
  system._Emitting = true;
  system.Play();
  Step(1, 1);
  EXPECT_EQ(counts(), std::pair(4, 4)) << "what was left out doesn't come later";
}

TEST_F(HeadlessRendering, ParticlesDoNotAffectGameRandomNumbers) {
  auto run = [] {
    Peer own;
    Peer::Scope running(own);
    RandomEngine before = randomEngine();
    auto* sparks = World::current().Copy(*Resources::Load<ParticleSystem>("Effects/sparks"));
    Step(5);
    EXPECT_TRUE(before == randomEngine());
    EXPECT_GT(sparks->particleCount(), 0u);
    return sparks->bounds().min();
  };
  EXPECT_EQ(run(), run());
}

TEST_F(Rendering, ParticlesMoveWithEmitterOnlyIfSetToFollow) {
  auto& system = Make<ParticleSystem>();
  system._Direction = kRight;
  system._Duration = system._Lifetime = 10;
  system._Rate = 0.5f;
  system._Size = 1;
  system._StartColor = kRed;
  Step(1, 1);
  system._StartColor = kGreen;
  system.transform().SetPosition({0, 2, 0});
  Step(1, 2);
  EXPECT_COLOR(At({3, 0, 0}), kRed);
  EXPECT_COLOR(At({1, 2, 0}), kGreen);
  EXPECT_COLOR(At({2, 0, 0}), kBlack);

  system._Follow = true;
  system._Gravity = 2;
  system._Colors = {kBlack, kFullWhite};
  system._Sizes = {1, 3};
  system._Lifetime = 2;
  system.Restart();
  Step(1, 1);
  system.transform().SetPosition({-3, 2, 0});
  EXPECT_COLOR(At({-2.9f, 0.2f, 0}), {0, 0.5f, 0, 1});
}

TEST_F(Rendering, BeamStartingOutsideViewIsDrawnAtFullLength) {
  auto& beam = Make<ParticleSystem>({-9, 0, 0});
  beam.transform().SetForward(kRight);
  beam._Direction = kForward;
  beam._Speed = 0;
  beam._Size = 1;
  Step();
  for (float length : {8.0f, 12.0f}) {
    beam._LengthScale = length;
    EXPECT_COLOR(At({length - 9.2f, 0.3f, 0}), kFullWhite);
    EXPECT_COLOR(At({length - 8.8f, 0.3f, 0}), kBlack);
    EXPECT_COLOR(At({length - 9.2f, 0.7f, 0}), kBlack);
  }
}

TEST_F(Rendering, TrailShowsRecentPathWhileEnabled) {
  auto& trail = Make<TrailRenderer>({-4, 0, 0});
  trail._Time = 1;
  trail._Width = 2;
  trail._Colors = {kRed};
  auto move = [&](int frames, float way) {
    for (int i = 0; i < frames; ++i) {
      trail.transform().SetPosition(trail.transform().position() + kRight * (way / float(frames)));
      Step(1, 0.1f);
    }
  };
  move(14, 7);
  EXPECT_COLOR(At({2.5f, 0.7f, 0}), kRed);
  EXPECT_COLOR(At({-0.5f, 0, 0}), kRed);
  EXPECT_COLOR(At({-0.5f, 0.7f, 0}), kBlack) << "it narrows";
  EXPECT_COLOR(At({-2.5f, 0, 0}), kBlack);
  move(11, 0);
  EXPECT_COLOR(At({2.5f, 0, 0}), kBlack);

  trail._Blade = {0, 3, 0};
  move(4, -2);
  EXPECT_COLOR(At({2, 2.5f, 0}), kRed);
  EXPECT_COLOR(At({2, -0.3f, 0}), kBlack);
  trail.SetEnabled(false);
  move(1, -2);
  trail.SetEnabled(true);
  move(1, 0);
  EXPECT_COLOR(At({0, 1, 0}), kBlack);
  EXPECT_COLOR(At({2, 1, 0}), kBlack);

  trail.SetEnabled(false);
  trail.SetEnabled(true);
  trail.transform().SetPosition({});
  for (float turn : {0.0f, 60.0f, 120.0f, 180.0f}) {
    trail.transform().SetRotation(Quat::Euler(0, 0, turn));
    Step(1, 0.1f);
  }
  for (float turn : {30.0f, 90.0f, 150.0f})
    EXPECT_COLOR(At(Quat::Euler(0, 0, turn) * Vec3{0, 2.85f, 0}), kRed) << "it has no corners at 10 pictures a second";
}

}  // namespace studio
