#include "engine/coroutiner.h"

#include "kit/kit.h"
#include "runtime/scene/world.h"

namespace {

using vald::engine::Coroutiner;
using vald::engine::CoroutinerInstance;

struct CoroutinerTest : kit::PeerTest {
  std::function<void()> Note(char letter) {
    return [this, letter] { ran += letter; };
  }
  std::vector<CoroutinerInstance*> hosts() { return world.All<CoroutinerInstance>(); }

  rt::World& world = rt::World::current();
  std::string ran;
};

TEST_F(CoroutinerTest, ActionsWaitForFramesOrScaledSeconds) {
  Coroutiner::SetKeepInstance(true);
  Coroutiner::RunInFrames(Note('2'), 2);
  Coroutiner::RunInFrames(Note('1'), 1);
  Coroutiner::RunInFrames(Note('0'), 0);
  Coroutiner::RunInSeconds(Note('s'), 1);
  Coroutiner::RunInFrames(nullptr, 0);
  Coroutiner::RunInSeconds(nullptr, 0);
  EXPECT_EQ(ran, "0");
  rt::Clock::current().timeScale = 0;
  Step(1, 1);
  EXPECT_EQ(ran, "01");
  Step(1, 1);
  rt::Clock::current().timeScale = 1;
  Step(3, 0.25f);
  EXPECT_EQ(ran, "012");
  Step(1, 0.25f);
  EXPECT_EQ(ran, "012s");
  EXPECT_EQ(hosts().size(), 1u);
  EXPECT_TRUE(log.lines().empty());
}

TEST_F(CoroutinerTest, DelayedActionSurvivesSceneChange) {
  Coroutiner::SetKeepInstance(true);
  AddFile("scenes.json", R"(["next"])");
  AddFile("next.scene.json", R"({"objects": []})");
  Coroutiner::RunInFrames(Note('a'), 3);
  Coroutiner::RunInFrames(Note('b'), 4);
  world.LoadScene("next");
  Step(3);
  EXPECT_EQ(world.activeScene().name(), "next");
  world.DestroyImmediate(world.Find("@CoroutinerInstance"));
  Coroutiner::RunInFrames(Note('c'), 1);
  Step(2);
  EXPECT_EQ(ran, "ac");
}

TEST_F(CoroutinerTest, TemporaryObjectEndsWithItsCoroutineEvenAfterError) {
  Coroutiner::RunInFrames([] { throw std::runtime_error("broken"); }, 1);
  Coroutiner::RunInFrames(Note('a'), 3);
  EXPECT_EQ(hosts().size(), 2u);
  Step(2);
  EXPECT_EQ(hosts().size(), 1u);
  Step(2);
  EXPECT_EQ(hosts().size(), 0u);
  EXPECT_EQ(ran, "a");
  EXPECT_TRUE(log.Has("broken"));
}

}  // namespace
