#include "runtime/render/scene_quality.h"

#include <unistd.h>

#include "render/studio.h"
#include "runtime/render/gl/frame_timer.h"

namespace {

using Level = rt::SceneQuality::Level;

// Plays on a machine that takes so many milliseconds for a scene of 1080 rows at full quality, and so many for the
// rest.
struct Player {
  rt::SceneQuality quality;
  float lowQualityShare = 0.6f;  // of the time for full quality
  int changes = 0;
  float seconds = 0;

  explicit Player(const rt::Display& display) { quality.SetDisplay(display, false); }

  float MillisecondsOfFrame(float scene, float rest) const {
    const Level& level = quality.level();
    const float size = float(level.rows) / 1080;
    return rest + scene * size * size * (1 + float(level.samples) * 0.1f) * (level.lowQuality ? lowQualityShare : 1);
  }

  float Play(float scene, float rest, float time) {
    for (const float end = seconds + time; seconds < end;) {
      const Level level = quality.level();
      const float milliseconds = MillisecondsOfFrame(scene, rest);
      quality.AddFrameTime(milliseconds, level);
      changes += quality.level() != level;
      seconds += std::max(milliseconds, 1000 / 60.0f) / 1000;
    }
    return MillisecondsOfFrame(scene, rest);
  }
};

TEST(SceneQuality, AllowsSixtyFramesWithinThreeSeconds) {
  struct Case {
    const char* name;
    float scene, rest;
    int rows;
    bool isFinest;
  };
  for (const auto& [name, scene, rest, rows, isFinest] : {Case{"a fast card", 2, 1, 2160, true},
                                                          {"a laptop", 15, 2, 1080, false},
                                                          {"the same with a screen of 4K", 15, 4, 2160, false},
                                                          {"a very weak card", 100, 4, 1080, false},
                                                          {"the same with a screen of 4K", 100, 6, 2160, false}}) {
    for (const auto& [lowQuality, lowQualityShare] : {std::pair{false, 0.6f}, {false, 0.2f}, {true, 0.6f}}) {
      Player player({.width = rows * 16 / 9, .height = rows, .lowQuality = lowQuality});
      player.lowQualityShare = lowQualityShare;
      const Level finest = player.quality.level();
      EXPECT_LE(player.Play(scene, rest, 3), 16) << name;
      EXPECT_TRUE(lowQuality || (player.quality.level() == finest) == isFinest) << name;
      player.changes = 0;
      player.Play(scene, rest, 300);
      EXPECT_LE(player.changes, 12) << name << ", in five minutes";
      player.Play(1, 1, 60);
      EXPECT_EQ(player.quality.level(), finest) << name << ": there is time again";
    }
  }
}

TEST(SceneQuality, StartsWithAllRowsWhereThereIsGraphicsCard) {
  struct Case {
    bool lowQuality, isSoftwareRendered;
    Level finest;
  };
  for (const auto& [lowQuality, isSoftwareRendered, finest] :
       {Case{false, false, {1080, 4, false}}, {true, false, {1080, 0, true}}, {true, true, {540, 0, true}}}) {
    rt::SceneQuality quality;
    quality.SetDisplay({.width = 1920, .height = 1080, .lowQuality = lowQuality}, isSoftwareRendered);
    EXPECT_EQ(quality.level(), finest) << lowQuality << isSoftwareRendered;
  }
}

TEST(SceneQuality, IgnoresSingleLongFramesButNotFrequentOnes) {
  rt::SceneQuality quality;
  quality.SetDisplay({.width = 3840, .height = 2160}, false);
  const Level finest = quality.level();
  for (float loading : {600, 120, 60, 12}) quality.AddFrameTime(loading, quality.level());
  EXPECT_EQ(quality.level(), finest) << "the first frames compile shaders";
  for (int i = 0; i < 300; ++i) quality.AddFrameTime(i % 40 ? 11 : 1500, quality.level());
  EXPECT_EQ(quality.level(), finest) << "now and then something is loaded";
  for (int i = 0; i < 300; ++i) quality.AddFrameTime(i % 5 ? 11 : 22, quality.level());
  EXPECT_NE(quality.level(), finest) << "every fifth frame is late, though the others have time to spare";
}

TEST(SceneQuality, ResizedWindowKeepsPace) {
  Player player({.width = 1920, .height = 1080});
  player.Play(100, 2, 10);
  for (int height = 1080; height < 2160; height += 90) {
    player.quality.SetDisplay({.width = height * 16 / 9, .height = height}, false);
    EXPECT_LE(player.MillisecondsOfFrame(100, 2), 16) << height;
  }
}

}  // namespace

namespace studio {

TEST_F(Rendering, FrameTimerReturnsEachFrameOnce) {
  Square({}, kRed);
  camera.Render();
  gl::FrameTimer timer;
  auto draw = [&](int rows) {
    timer.Begin({.rows = rows});
    camera.Render();
    timer.End();
  };
  auto expectNext = [&](int rows) {
    std::optional<gl::FrameTimer::Time> time;
    for (int waited = 0; !time && waited < 5000; ++waited, usleep(1000)) time = timer.Next();
    ASSERT_TRUE(time);
    EXPECT_EQ(time->level.rows, rows);
    EXPECT_GT(time->milliseconds, 0);
  };
  for (int rows = 1; rows <= 9; ++rows) {
    draw(rows);
    expectNext(rows);
    EXPECT_FALSE(timer.Next());
  }
  for (int rows = 1; rows <= 9; ++rows) draw(rows);  // the card is behind, so the later ones aren't timed
  for (int rows = 1; rows <= 4; ++rows) expectNext(rows);
  EXPECT_FALSE(timer.Next());
}

}  // namespace studio
