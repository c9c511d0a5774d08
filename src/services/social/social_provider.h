#pragma once

#include "runtime/core/type.h"

// The interface between the service of achievements and leaderboards (social_service.h) and its provider. A `gameID` is
// the id that the game uses, a `platformID` the one on the store's games service.
namespace vald::social {

enum class AchievementStatType { Int, Float };
RT_ENUM(AchievementStatType, Int, Float)

struct IAchievementParams {
  std::string gameID, platformID;
  double value = 0;  // how many steps complete the achievement
  AchievementStatType statType{};
  std::string statID;
  std::string title, description;  // from the store's games service, if it has any; the game shows texts of its own
};

struct ILeaderboardParams {
  std::string gameID, platformID;
  std::string title, description;
};

// How far the player has come.
struct IAchievement : IAchievementParams {
  double percentCompleted = 0;
  double currentValue = 0;      // how many steps were ever made
  double completeFrom = 99.99;  // Below 100, since steps of a seventh don't add up exactly. Providers set it to 100.

  bool achieved() const { return percentCompleted >= completeFrom; }
};

// A player's best score.
struct ILeaderboard : ILeaderboardParams {
  std::string userID;
  std::int64_t value = 0;
  rt::Value platformSpecificID;
};

struct IUserProfile {
  std::string id, name;

  std::int64_t GetScore(std::string_view leaderboardID) const {  // -1 without one
    const std::int64_t* score = scores.Get(leaderboardID);
    return score ? *score : -1;
  }
  rt::OrderedMap<std::string, std::int64_t> GetScores() const { return scores; }
  void SetScore(std::string_view leaderboardID, std::int64_t score) {
    if (!leaderboardID.empty() && score >= 0) scores[leaderboardID] = score;
  }

 private:
  rt::OrderedMap<std::string, std::int64_t> scores;
};

// Every handler runs on the main thread. It gets an error text, which is empty for success.
class ISocialProvider {
 public:
  using Handler = std::function<void(const std::string& error)>;
  using AchievementsHandler = std::function<void(const std::vector<IAchievement>& loaded, const std::string& error)>;
  using LeaderboardHandler = std::function<void(const ILeaderboard* entry, const std::string& error)>;

  virtual ~ISocialProvider() = default;
  virtual void Init(std::vector<IAchievementParams> achievements, std::vector<ILeaderboardParams> leaderboardParams,
                    const rt::Value& param, const rt::Value& state) = 0;
  virtual rt::Value GetState() const { return {}; }
  virtual void Update() {}
  virtual void Flush() {}

  virtual bool authenticated() const = 0;
  virtual void Authenticate(Handler handler) = 0;
  virtual IUserProfile profile() const = 0;  // without an id until somebody is signed in
  virtual std::vector<IUserProfile> friends() const { return {}; }
  virtual void LoadFriends(Handler) {}

  virtual void LoadAchievements(std::vector<std::string> ids, AchievementsHandler handler) = 0;
  virtual void LoadLeaderboard(std::string_view id, LeaderboardHandler handler) = 0;  // the player's own entry
  virtual void SubmitAchievement(std::string_view id, double percent, double currentValue, Handler handler) = 0;
  virtual void SubmitLeaderboard(std::string_view id, std::int64_t value, Handler handler) = 0;

  virtual void ShowAchievementsUI() = 0;
  virtual void ShowLeaderboardUI() = 0;  // shows all boards
};

}  // namespace vald::social
