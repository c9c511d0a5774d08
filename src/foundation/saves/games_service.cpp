#include "foundation/saves/games_service.h"

#include "foundation/log.h"
#include "foundation/thread_helper.h"

namespace vald {

namespace {

using SignInStatus = IGamesService::SignInStatus;

// Answers each request with a failure inside the call, so that no caller is left waiting for its
// callback.
class NoGamesService : public IGamesService, ISocialClient {
 public:
  void SetDebugLog(bool) override {}
  void Authenticate(std::function<void(SignInStatus)> done) override { done(SignInStatus::Canceled); }
  ISavedGameClient* savedGame() override { return nullptr; }
  ISocialClient& social() override { return *this; }

 private:
  User localUser() override { return {}; }
  void LoadAchievements(std::function<void(std::optional<std::vector<AchievementState>>)> loaded) override {
    loaded({});
  }
  void LoadScores(const std::string&, const std::vector<std::string>&,
                  std::function<void(bool, std::vector<Score>)> loaded) override {
    loaded(false, {});
  }
  void ReportProgress(const std::string&, double, Done done) override { done(false); }
  void ReportScore(std::int64_t, const std::string&, Done done) override { done(false); }
  void ShowAchievementsUI() override {}
  void ShowLeaderboardUI() override {}
};

struct GamesServiceState {
  std::shared_ptr<IGamesService> service = std::make_shared<NoGamesService>();
  bool signedIn = false;
};
rt::PerPeer<GamesServiceState> s_service;

}  // namespace

// Must be given a service, since current() dereferences it unchecked. The sign-in flag starts
// again at false, because it belonged to the previous service.
void GamesService::Set(std::shared_ptr<IGamesService> service) {
  *s_service = {std::move(service), false};
}

bool GamesService::exists() {
  return !dynamic_cast<NoGamesService*>(&current());
}

IGamesService& GamesService::current() {
  return *s_service->service;
}

void GamesService::SignIn(std::function<void(bool)> done) {
  current().SetDebugLog(LOG::kDebug);
  current().Authenticate(engine::ThreadHelper::OnGameThread([done = std::move(done)](SignInStatus status) {
    if (exists()) LOG::LogF("GooglePlay singInStatus={0}", status);
    // Stored before `done` is called, so that code run from the callback already sees the new
    // state.
    s_service->signedIn = status == SignInStatus::Success;
    if (done) done(signedIn());
  }));
}

bool GamesService::signedIn() {
  return s_service->signedIn;
}

}  // namespace vald
