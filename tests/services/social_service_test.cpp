/*
 * Tests Social, which keeps achievements and leaderboard scores, against a fake games service that
 * records what it is told. A test changes progress, lets the requests finish through Run or SignIn
 * and compares the recorded lines. Start replaces Social but keeps the fake, so saving and
 * starting again plays the part of a restart of the game.
 */
#include "services/social/social_service.h"

#include "foundation/record_json.h"
#include "kit/fake_games_service.h"
#include "services_kit.h"

namespace services_test {
namespace {

using vald::social::Social;

// Achievements of seven, ten and no steps, and one board. The service knows each by its id in capitals.
class SocialServiceTest : public kit::PeerTest {
 protected:
  // The members below are initialised before this body runs, so Start finds the service in place.
  SocialServiceTest() { Start(); }

  void Start(std::string_view state = "") {
    vald::GamesService::Set(service);
    social = std::make_unique<Social>();
    // Five entries give three achievements: the second "ten" and "unlisted" are left out of the
    // list and of the saved state.
    social->Init(
        {{"seven", "SEVEN", 7}, {"ten", "TEN", 10}, {"idle", "IDLE", 0}, {"ten", "TWICE", 1}, {"unlisted", "", 1}},
        {{"board", "BOARD"}}, {}, vald::FromJSON<rt::Value>(state));
  }
  std::string Saved() { return vald::ToJSON(rt::Value(social->GetState()), rt::TypeTags::Every); }
  static std::string State(std::string members) {
    return R"({"$type":"vald.social.Social+State, thornquill",)" + members + "}";
  }

  // What the service is told until nothing is left to do.
  Lines Run() {
    service->Settle();
    // Update stands between two Settles so that requests it sends are finished too before the
    // record is read.
    social->Update();
    service->Settle();
    // Takes the record and leaves it empty, so each call returns only the lines since the last
    // one.
    return std::exchange(service->told, {});
  }
  Lines SignIn() {
    social->Authenticate([this](const std::string& error) { answers.push_back(error); });
    return Run();
  }

  std::shared_ptr<kit::FakeGamesService> service = std::make_shared<kit::FakeGamesService>();
  std::unique_ptr<Social> social;
  Lines answers;
};

TEST_F(SocialServiceTest, AchievementCompletesWithItsLastStep) {
  // Goes one step beyond the seven needed. The eighth must not undo the achievement; the state
  // saved below has 100 percent with a value of 8.
  for (int step = 1; step <= 8; ++step) {
    social->AddAchievementProgress("seven", 1);
    EXPECT_EQ(social->GetAchivement("seven")->achieved(), step >= 7);
  }
  // A negative step is ignored, so the saved value stays 8.
  social->AddAchievementProgress("seven", -1);
  social->AddAchievementProgress("idle", 2);
  social->SetLeaderboardScore("board", 500);

  std::string achievement = R"({"$type":"vald.social.Social+Achievement, thornquill","id":)";
  // Fields without a value are left out: the untouched "ten" is saved by its id alone, and "idle",
  // which has no steps, has a value but no percentage.
  EXPECT_EQ(Saved(),
            State(R"("achievements":[)" + achievement + R"("seven","percentCompleted":100.0,"currentValue":8.0},)" +
                  achievement + R"("ten"},)" + achievement +
                  R"("idle","currentValue":2.0}],"leaderboards":[)"
                  R"({"$type":"vald.social.Social+Leaderboard, thornquill","id":"board","value":500}],)"
                  R"("providerStates":{"engine":null})"));
}

TEST_F(SocialServiceTest, OfflineProgressIsSentInOrderAfterSignIn) {
  social->SetLeaderboardScore("board", 500);
  social->AddAchievementProgress("ten", 1);
  social->AddAchievementProgress("idle", 1);
  social->SetLeaderboardScore("board", 300);
  EXPECT_EQ(Run(), Lines{});
  EXPECT_EQ(social->player()->id, "");

  service->signInStatus = kit::FakeGamesService::SignInStatus::InternalError;
  social->AuthenticateWithScreen(Social::ShowUIScreen::Achievements, nullptr);
  // After a failed sign-in nothing is sent and no screen is shown. There is no callback to take
  // the error, so it is looked for in the log.
  EXPECT_EQ(Run(), Lines{});
  EXPECT_TRUE(log.Has("Failed to authenticate user. error=unknown error"));

  service->signInStatus = kit::FakeGamesService::SignInStatus::Success;
  // One step of ten makes 10 percent. SEVEN is sent although it has no progress, while "idle" has
  // no steps and isn't sent. Both scores go out in the order they were set, even though the later
  // one is lower.
  EXPECT_EQ(SignIn(),
            (Lines{"progress SEVEN 0", "progress TEN 10", "progress TEN 10", "score BOARD 500", "score BOARD 300"}));
  EXPECT_EQ(answers, Lines{""});
  EXPECT_EQ(social->player()->name, "Ann");
  EXPECT_TRUE(social->GetLeaderboard("board")->uploaded);

  social->AuthenticateWithScreen(Social::ShowUIScreen::Leaderboard, nullptr);
  // The record is read without a Run in between: once signed in, the screen is asked for at once.
  EXPECT_EQ(service->told, Lines{"show leaderboards"});
}

TEST_F(SocialServiceTest, FailedSubmissionIsRetriedAtNextStart) {
  SignIn();
  service->socialWorks = false;
  social->AddAchievementProgress("ten", 5);
  social->SetLeaderboardScore("board", 500);
  // Also empties the record, so the lines compared after the restart are all new.
  Run();
  EXPECT_TRUE(log.Has("Submit achievement: SubmitAchievement: id=ten percent=50 error=unknown"));
  EXPECT_TRUE(log.Has("SetLeaderboardScore: SubmitLeaderboard: id=board value=500 error=unknown"));
  EXPECT_FALSE(social->GetLeaderboard("board")->uploaded);

  // Saved() reads the old Social before Start replaces it, and its text lives until the call ends,
  // as the string_view needs.
  Start(Saved());
  EXPECT_EQ(SignIn(), Lines{"score BOARD 500"}) << "achievements wait for their list; scores don't";

  service->socialWorks = true;
  Start(Saved());
  EXPECT_EQ(SignIn(), (Lines{"progress SEVEN 0", "progress TEN 50", "score BOARD 500"}));
}

TEST_F(SocialServiceTest, BetterOfOnlineAndSavedProgressIsKept) {
  service->achievements = {{"TEN", 50}, {"SEVEN", 10}, {"UNKNOWN", 100}};
  // The saved score is 500. Against 300 online it wins and is sent a second time; against 800 it
  // loses, the board takes 800, and only one sending is counted. The 9000 of "user2" never counts
  // as the player's own.
  for (auto [theirs, best, sends] : {std::tuple(300, 500, 2), std::tuple(800, 800, 1)}) {
    service->boards["BOARD"] = {{"user2", 9000}, {"user1", theirs}};
    Start(
        State(R"("achievements":[{"id":"seven","percentCompleted":100}],"leaderboards":[{"id":"board","value":500}])"));
    EXPECT_EQ(std::ranges::count(SignIn(), "score BOARD 500"), sends);
    EXPECT_EQ(social->GetLeaderboard("board")->value, best);
    // The online 50 percent is turned back into steps: half of ten is 5.
    EXPECT_EQ(social->GetAchivement("ten")->currentValue, 5);
    EXPECT_EQ(social->GetAchivement("ten")->percentCompleted, 50);
    EXPECT_TRUE(social->GetAchivement("seven")->achieved());
  }
}

TEST_F(SocialServiceTest, DamagedSaveKeepsValidAchievements) {
  // The valid entry stands behind an unknown id and a null, so loading has to go on past both.
  Start(State(R"("achievements":[{"id":"gone","percentCompleted":5},null,{"id":"ten","percentCompleted":30}])"));
  EXPECT_TRUE(log.Has("'gone' is none of the achievements"));
  EXPECT_TRUE(log.Has("the saved state has no leaderboards"));
  EXPECT_EQ(social->GetAchivement("ten")->percentCompleted, 30);
  EXPECT_NE(Saved().find(R"("id":"gone","percentCompleted":5.0)"), std::string::npos) << "its file may be mended";

  // A state of another type still leaves the three achievements from Init.
  Start(R"({"$type":"rpg.location.LocationInfo, thornquill"})");
  EXPECT_EQ(social->GetAchivements().size(), 3u);
}

TEST_F(SocialServiceTest, AnswersAfterShutdownAreIgnored) {
  // Shuts down after zero, one and two rounds of answers, so that requests are cut off at
  // different stages.
  for (int rounds = 0; rounds < 3; ++rounds) {
    Start();
    social->SetLeaderboardScore("board", 500);
    // unique_ptr becomes null before it deletes its object, so this expectation fails if the
    // callback comes during or after the shutdown.
    social->Authenticate([&](const std::string&) { EXPECT_TRUE(social); });
    for (int i = 0; i < rounds; ++i) {
      service->Answer();
      vald::engine::ThreadHelper::Run();
      social->Update();
    }
    social = nullptr;
    service->Settle();
  }
  EXPECT_EQ(log.errors(), Lines{});
}

TEST_F(SocialServiceTest, EachFailedRequestReportsItsError) {
  SignIn();
  // Drops the answer to the sign-in itself, which would otherwise come first in the list.
  answers.clear();
  vald::social::ISocialProvider& provider = *social->provider();
  auto note = [&](const std::string& error) { answers.push_back(error); };
  auto noteLoaded = [&](const auto&, const std::string& error) { answers.push_back(error); };
  provider.LoadAchievements({}, noteLoaded);
  provider.LoadLeaderboard("picnic", noteLoaded);
  provider.SubmitAchievement("picnic", 1, 1, note);
  provider.SubmitLeaderboard("picnic", 1, note);
  for (bool works : {true, false}) {
    service->socialWorks = works;
    provider.LoadLeaderboard("board", noteLoaded);
    service->Settle();
  }
  // The loop ended with socialWorks false, so this valid request fails as well and gives the last
  // "unknown error".
  provider.LoadAchievements({"ten"}, noteLoaded);
  service->Settle();
  EXPECT_EQ(answers, (Lines{"invalid params", "invalid params", "SubmitAchievement: id=picnic not found",
                            "SubmitLeaderboard: id=picnic not found", "no score", "unable to load", "unknown error"}));
}

}  // namespace
}  // namespace services_test
