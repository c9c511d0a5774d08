#include "runtime/render/scene_scale.h"

#include "kit/kit.h"

namespace {

// A machine that takes so many milliseconds for the scene at full size, and as many more for all the rest.
float AfterPlaying(rt::SceneScale& scale, float scene, float rest, int pictures, int* changes = nullptr) {
  for (int i = 0; i < pictures; ++i) {
    const float before = scale.share();
    scale.AddFrameTime(rest + scene * before * before);
    if (changes) *changes += scale.share() != before;
  }
  return scale.share();
}

TEST(SceneScale, ResolutionAdaptsToFrameTimeAndSettles) {
  rt::SceneScale scale;
  EXPECT_EQ(AfterPlaying(scale, 8, 4, 600), 1);
  for (const auto& [scene, rest] : {std::pair{12.0f, 5.0f}, {24.0f, 6.0f}}) {  // a crowd; a slow machine
    const float share = AfterPlaying(scale, scene, rest, 600);
    EXPECT_LT(share, 1);
    EXPECT_LE(rest + scene * share * share, share < 0.75f ? 16 : 15);
  }
  EXPECT_EQ(AfterPlaying(scale, 8, 4, 3000), 1) << "there is time again";

  for (int i = 0; i < 300; ++i) scale.AddFrameTime(i % 5 ? 11 : 22);
  EXPECT_LT(scale.share(), 1) << "every fifth picture comes late, though the others have time to spare";
  EXPECT_EQ(AfterPlaying(scale, 8, 4, 3000), 1);

  scale.AddFrameTime(3000);  // a place was loaded
  EXPECT_EQ(AfterPlaying(scale, 8, 4, 60), 1);

  AfterPlaying(scale, 14, 1.5f, 600);  // fits at one size, and not at the next
  int changes = 0;
  AfterPlaying(scale, 14, 1.5f, 60 * 60 * 5, &changes);
  EXPECT_LE(changes, 12) << "in five minutes";
}

}  // namespace
