#include "app/app.h"

#include "app/command_line.h"
#include "app/courtyard.h"
#include "data/game_item_manager.h"
#include "data/localization.h"
#include "engine/resource_helper.h"
#include "foundation/game_time.h"
#include "foundation/thread_helper.h"
#include "game/events/game_events.h"
#include "game/events/tq_events.h"
#include "game/shop.h"
#include "kit/application.h"
#include "net/net_server.h"
#include "runtime/physics/physics.h"
#include "runtime/physics/rigid_body.h"
#include "runtime/render/camera.h"
#include "runtime/render/graphics.h"
#include "shell/services/aliases.h"
#include "shell/settings.h"

namespace {

using namespace rpg;
using Lines = std::vector<std::string>;

class AppTest : public kit::ApplicationTest {
 protected:
  static void Step(int frames = 1, float seconds = 0.02f) { ApplicationTest::Step(frames, seconds); }

  void EnterCourtyard() {
    App::LoadNonGameScene("courtyard");
    RunUntil([&] { return scene() == "courtyard"; });
  }

  rt::World& world = (Launch(), rt::World::current());
};

TEST_F(AppTest, AfterTheStartEveryServiceAnswers) {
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

TEST_F(AppTest, AFrameMovesTheClockTheQueueAndTheEvents) {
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

TEST_F(AppTest, ASecondStartAndASecondFrameObjectChangeNothing) {
  rt::Ref<rt::SceneObject> first = world.Find("@main");
  NetServer* server = &App::server();
  world.LoadScene("startup");
  Step();
  EXPECT_FALSE(vald::engine::ResourceHelper::Create("Core/Main"));
  EXPECT_EQ(log.errors(), Lines{"Main already exists"});
  EXPECT_TRUE(first && first == world.Find("@main"));
  EXPECT_EQ(&App::server(), server);
}

// Bodies, navigation, animation and pictures together.
TEST_F(AppTest, InTheCourtyardTheHeroWalksRoundTheWallAndStrikesTheFallenCrate) {
  EnterCourtyard();
  Courtyard& hero = *world.All<Courtyard>().at(0);
  rt::Transform& crate = hero._Crate->transform();
  Step(2);
  EXPECT_GT(crate.position().y, 5);
  ASSERT_LT(hero.transform().position().x, -3);

  bool walkedDuringABake = false;
  std::vector<rt::Collider*> touched;
  for (int frame = 0; frame < 500 && hero.blows() == 0; ++frame) {
    EXPECT_LT(crate.position().y, frame < 100 ? 6.1f : 0.02f);
    walkedDuringABake |= hero.ground().baking() && hero.Get<rt::NavAgent>()->velocity().Length() > 1;
    Step();
    rt::Shape body = rt::Shape::Sphere(hero.transform().position() + rt::kUp, 0.25f);
    ASSERT_TRUE(rt::Physics::Overlap(body, touched).empty()) << touched[0]->name() << " in frame " << frame;
  }
  EXPECT_TRUE(walkedDuringABake);
  rt::NavHit hit;
  EXPECT_FALSE(rt::Navigation::Sample(crate.position(), 0.3f, rt::kAllNavAreas, hit)) << "the new ground has a hole";
  EXPECT_GT(hero.transform().position().x, 2);
  Step(25);
  EXPECT_EQ(hero.blows(), 1);
  EXPECT_GT(crate.position().x, 5);

  ASSERT_TRUE(rt::Graphics::Open({.width = 640, .height = 360, .samples = 0, .offscreen = true}));
  auto picture = rt::Graphics::Screenshot(640);
  auto colourAt = [&](rt::Vec3 point) {
    rt::Vec3 pixel = world.All<rt::Camera>().at(0)->WorldToScreen(point);
    return picture->Pixel(int(pixel.x), int(pixel.y));
  };
  rt::Color hair = colourAt(hero.transform().position() + rt::kUp * 1.2f), grass = colourAt({0, 0, -5.5f});
  EXPECT_GT(hair.r, hair.b * 3);
  EXPECT_GT(grass.g, grass.b * 1.3f);
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(AppTest, TheCourtyardGoesOnAndOn) {
  EnterCourtyard();
  Step(3000, 0.04f);
  EXPECT_GE(world.All<Courtyard>().at(0)->blows(), 15);
  EXPECT_EQ(log.errors(), Lines());
}

TEST(CommandLine, TakesItsOptionsAndRefusesAllElse) {
  kit::CapturedLog log;
  auto parse = [](std::vector<const char*> words) { return CommandLine::Parse(words); };
  auto line = parse({"--frames", "600", "--picture", "last.png", "--platform", "android"});
  ASSERT_TRUE(line);
  EXPECT_TRUE(line->headless && line->frames == 600 && line->picture == "last.png" && line->platform == "android");
  EXPECT_FALSE(parse({})->frames || parse({})->isTrial());
  EXPECT_TRUE(parse({"--seed", "0"})->isTrial());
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
