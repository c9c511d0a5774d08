#include "services/social/social_engine.h"

#include "foundation/saves/games_service.h"
#include "foundation/thread_helper.h"

namespace vald::social {

using ::vald::engine::ThreadHelper;

namespace {

ISocialClient& Client() {
  return GamesService::current().social();
}

template <class Params>
const Params* Find(const std::vector<Params>& definitions, std::string Params::*key, std::string_view id) {
  auto found = std::ranges::find(definitions, id, key);
  return found == definitions.end() ? nullptr : &*found;
}

void CallHandler(const ISocialProvider::Handler& handler, const std::string& error) {
  if (handler) handler(error);
}

// A callback that the service may call on its own thread: it runs `handler` on the game's thread.
auto CallbackFor(ISocialProvider::Handler handler, std::string error) {
  return ThreadHelper::OnGameThread([=](bool success) { CallHandler(handler, success ? "" : error); });
}

}  // namespace

void Social_Engine::Init(std::vector<IAchievementParams> achievements,
                         std::vector<ILeaderboardParams> leaderboardParams, const rt::Value&, const rt::Value&) {
  m_achievementParams = std::move(achievements);
  m_leaderboardParams = std::move(leaderboardParams);
}

bool Social_Engine::authenticated() const {
  return GamesService::signedIn();
}

void Social_Engine::Authenticate(Handler handler) {
  if (authenticated()) return CallHandler(handler, "");
  GamesService::SignIn([=](bool success) { CallHandler(handler, success ? "" : "unknown error"); });
}

IUserProfile Social_Engine::profile() const {
  IUserProfile profile;
  if (!authenticated()) return profile;
  ISocialClient::User user = Client().localUser();
  profile.id = user.id;
  profile.name = user.userName;
  return profile;
}

std::vector<std::string> Social_Engine::GetAllUserDs() const {
  std::vector<std::string> ids;
  for (const IUserProfile& other : friends()) ids.push_back(other.id);
  ids.push_back(profile().id);
  return ids;
}

void Social_Engine::LoadAchievements(std::vector<std::string> ids, AchievementsHandler handler) {
  if (!handler) return;
  if (ids.empty()) return handler({}, "invalid params");

  using States = std::optional<std::vector<ISocialClient::AchievementState>>;
  Client().LoadAchievements(ThreadHelper::OnGameThread([=, definitions = m_achievementParams](States states) {
    if (!states) return handler({}, "unknown error");
    std::vector<IAchievement> loaded;
    for (const auto& state : *states) {
      const IAchievementParams* params = Find(definitions, &IAchievementParams::platformID, state.id);
      if (!params || !std::ranges::count(ids, params->gameID)) continue;
      double percent = float(state.percentCompleted);
      loaded.push_back({*params, percent, percent * params->value / 100, 100});
    }
    handler(loaded, "");
  }));
}

void Social_Engine::LoadLeaderboard(std::string_view id, LeaderboardHandler handler) {
  if (!handler) return;
  const ILeaderboardParams* params = Find(m_leaderboardParams, &ILeaderboardParams::gameID, id);
  if (id.empty() || !params) return handler(nullptr, "invalid params");

  using Scores = std::vector<ISocialClient::Score>;
  ILeaderboard entry{*params, profile().id};
  auto onLoaded = [=](bool success, Scores scores) mutable {
    if (!success) return handler(nullptr, "unable to load");
    const auto* own = Find(scores, &ISocialClient::Score::userID, entry.userID);
    if (!own) return handler(nullptr, "no score");
    entry.value = own->value;
    handler(&entry, "");
  };
  Client().LoadScores(entry.platformID, {entry.userID}, ThreadHelper::OnGameThread(onLoaded));
}

void Social_Engine::SubmitAchievement(std::string_view id, double percent, double, Handler handler) {
  const IAchievementParams* params = Find(m_achievementParams, &IAchievementParams::gameID, id);
  if (!params) return CallHandler(handler, fmt::format("SubmitAchievement: id={} not found", id));
  Client().ReportProgress(
      params->platformID, percent,
      CallbackFor(handler, fmt::format("SubmitAchievement: id={} percent={} error=unknown", id, percent)));
}

void Social_Engine::SubmitLeaderboard(std::string_view id, std::int64_t value, Handler handler) {
  const ILeaderboardParams* params = Find(m_leaderboardParams, &ILeaderboardParams::gameID, id);
  if (!params) return CallHandler(handler, fmt::format("SubmitLeaderboard: id={} not found", id));
  Client().ReportScore(value, params->platformID,
                       CallbackFor(handler, fmt::format("SubmitLeaderboard: id={} value={} error=unknown", id, value)));
}

void Social_Engine::ShowAchievementsUI() {
  Client().ShowAchievementsUI();
}

void Social_Engine::ShowLeaderboardUI() {
  Client().ShowLeaderboardUI();
}

}  // namespace vald::social
