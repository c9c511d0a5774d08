#include "app/app.h"

#include "app/command_line.h"
#include "data/game_item_manager.h"
#include "data/localization.h"
#include "engine/resource_helper.h"
#include "foundation/game_time.h"
#include "foundation/thread_helper.h"
#include "game/events/game_events.h"
#include "game/events/heroes.h"
#include "game/shop.h"
#include "kit/application.h"
#include "net/net_server.h"
#include "shell/services/aliases.h"
#include "shell/settings.h"

namespace {

using namespace rpg;
using Lines = std::vector<std::string>;

class AppTest : public kit::ApplicationTest {
 protected:
  static void Step(int frames = 1, float seconds = 0.02f) { ApplicationTest::Step(frames, seconds); }

  rt::World& world = (Launch(), rt::World::current());
};

TEST_F(AppTest, ItemsPricesAndTranslationsWorkAfterStart) {
  EXPECT_EQ(log.errors(), Lines());
  auto sword = gameitem::GameItemManager::CreateGameItem("weapon_sword");
  ASSERT_TRUE(sword);
  EXPECT_EQ(sword->instanceID().size(), 20u);
  EXPECT_TRUE(game::Shop::CreateSellPrice(sword, "smith"));
  EXPECT_FALSE(App::aliases().aliases.empty());
  EXPECT_FALSE(App::isTouchMode());
  EXPECT_EQ(App::server().playerID(), App::settings().playerID);
  App::SetLanguage("de-DE");
  EXPECT_EQ(sword->title(), "Eisenschwert");
}

TEST_F(AppTest, FrameAdvancesClockAndRunsQueuedTasks) {
  struct Listener : rt::Object {
    int experience = 0;
  } listener;
  game::GameEvents::SubscribeForReceiver("hero", &listener,
                                         [](Listener& me, const game::IEvent& e) { me.experience += e.asInt(); });
  vald::engine::ThreadHelper::RunOnGameThread([] { game::TQEvents::SendM2A_AddExperience("hero", 7); });
  double before = vald::GameTime::gameTime();
  Step(1, 0.25f);
  game::GameEvents::SendAllEvents();
  EXPECT_EQ(listener.experience, 7);
  EXPECT_DOUBLE_EQ(vald::GameTime::gameTime() - before, 0.25);
}

TEST_F(AppTest, LoadingStartupSceneAgainChangesNothing) {
  rt::Ref<rt::SceneObject> first = world.Find("@main");
  NetServer* server = &App::server();
  world.LoadScene("startup");
  Step();
  EXPECT_FALSE(vald::engine::ResourceHelper::Create("Core/Main"));
  EXPECT_EQ(log.errors(), Lines{"Main already exists"});
  EXPECT_TRUE(first && first == world.Find("@main"));
  EXPECT_EQ(&App::server(), server);
}

TEST(CommandLine, ParsesKnownOptionsAndRejectsOthers) {
  kit::CapturedLog log;
  auto parse = [](std::vector<const char*> words) { return CommandLine::Parse(words); };
  auto line = parse({"--frames", "600", "--picture", "last.png", "--platform", "android"});
  ASSERT_TRUE(line);
  EXPECT_TRUE(line->headless && line->frames == 600 && line->picture == "last.png" && line->platform == "android");
  EXPECT_FALSE(parse({})->frames || parse({})->usesTemporaryData());
  EXPECT_TRUE(parse({"--seed", "0"})->usesTemporaryData());
  line = parse({"--relay", "--server", "attic:99"});
  EXPECT_TRUE(line && line->relay && !line->relayPort && line->server == "attic:99");
  EXPECT_EQ(parse({"--relay", "99"})->relayPort, 99);

  const std::vector<const char*> wrong[] = {{"--fast"},         {"--frames"},           {"--frames", "-1"},
                                            {"--seed", "12ab"}, {"--platform"},         {"--picture", "last.png"},
                                            {"--server"},       {"--server", "attic:"}, {"--relay", "65536"},
                                            {"--start", "coop"}};
  for (auto& words : wrong) EXPECT_FALSE(parse(words)) << words[0];
  EXPECT_EQ(log.errors().size(), std::size(wrong));
}

}  // namespace
