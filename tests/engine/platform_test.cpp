#include "engine/platform.h"

#include "engine/android.h"
#include "kit/fake_games_service.h"
#include "kit/kit.h"
#include "runtime/scene/world.h"

namespace platform_test {
class Listener : public rt::Component {
  RT_CLASS(Listener, rt::Component)
 public:
  std::string heard;
  void Hear(std::string_view message) { heard += message; }
};
}  // namespace platform_test
RT_DESCRIBE(platform_test::Listener) {
  RT_CALL(Hear);
}

namespace {

using namespace vald::engine;
using platforms::Android;
using platforms::JavaObject;
using PlatformTest = kit::PeerTest;

TEST_F(PlatformTest, PlatformCannotChangeAfterStart) {
  EXPECT_FALSE(Platform::Choose("toaster"));
  EXPECT_TRUE(Platform::desktop() && !Platform::android());
  EXPECT_TRUE(Platform::Choose("android"));
  Platform::Init();
  EXPECT_FALSE(Platform::Choose("desktop"));
  EXPECT_TRUE(Platform::android() && !Platform::desktop() && !Platform::console());
  EXPECT_EQ(Platform::name(), "android");
  EXPECT_EQ(Platform::store(), "google_play");
}

TEST_F(PlatformTest, MessagesReachActiveObjectsByName) {
  rt::SceneObject& object = rt::World::current().Create("ear");
  auto& listener = object.Add<platform_test::Listener>();
  Plugins::EngineSendMessage("ear", "Hear", "a");
  Plugins::EngineSendMessage("ear", "", "b");
  Plugins::EngineSendMessage("nose", "Hear", "c");
  object.SetActive(false);
  Plugins::EngineSendMessage("ear", "Hear", "d");
  EXPECT_EQ(listener.heard, "a");
  EXPECT_TRUE(log.lines().empty());
}

TEST_F(PlatformTest, SignInAnswersOnGameThread) {
  std::vector<bool> answers;
  auto signIn = [&] {
    Android::GooglePlayGames_InitializeAndAuthenticate(true, [&](bool success) {
      EXPECT_EQ(Android::googlePlayAutentificated(), success);
      answers.push_back(success);
    });
  };
  signIn();  // with no service
  EXPECT_TRUE(answers.empty());
  ThreadHelper::Run();

  auto service = std::make_shared<kit::FakeGamesService>();
  vald::GamesService::Set(service);
  signIn();
  service->Answer();
  EXPECT_EQ(answers.size(), 1u);
  ThreadHelper::Run();
  EXPECT_TRUE(log.Has("GooglePlay singInStatus=Success"));
  service->signInStatus = vald::IGamesService::SignInStatus::InternalError;
  signIn();
  service->Settle();
  EXPECT_EQ(answers, (std::vector{false, true, false}));
}

// A class, or an object of it.
struct FakeJava : JavaObject {
  explicit FakeJava(std::string_view name) : className(name) {}
  Ptr CallStatic(std::string_view, std::string_view name) override { return std::make_shared<FakeJava>(name); }
  Ptr Call(std::string_view, const Ptr& object) override {
    if (static_cast<FakeJava&>(*object).className != className) throw std::runtime_error("wrong class");
    return object;
  }
  int CallInt(std::string_view) override { return 7; }
  std::string className;
};

TEST_F(PlatformTest, StatusCodeOfUnknownJavaClassIsGenericError) {
  auto known = std::make_shared<FakeJava>("com.google.games.bridge.TokenResult");
  EXPECT_EQ(Android::GetStatusCode(known), 13) << "without a bridge";
  Android::SetJavaBridge([](std::string_view name) { return std::make_shared<FakeJava>(name); });
  log.Clear();
  EXPECT_EQ(Android::GetStatusCode(known), 7);
  EXPECT_EQ(Android::GetStatusCode(std::make_shared<FakeJava>("other")), 13);
  std::string warning = "Failed to cast to ApiException. Error: wrong class";
  EXPECT_EQ(log.lines(),
            (std::vector<std::string>{warning, "casted to com.google.games.bridge.TokenResult and returnes 7", warning,
                                      warning, warning, "failed to cast returning error code error"}));
}

}  // namespace
