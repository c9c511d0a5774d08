#pragma once

#include "services/social/social_provider.h"

namespace vald::social {

// The provider over the store's games service (foundation/saves/games_service.h). It translates ids, and never logs.
class Social_Engine final : public ISocialProvider {
 public:
  void Init(std::vector<IAchievementParams> achievements, std::vector<ILeaderboardParams> leaderboardParams,
            const rt::Value& param, const rt::Value& state) override;

  bool authenticated() const override;
  void Authenticate(Handler handler) override;
  IUserProfile profile() const override;
  std::vector<std::string> GetAllUserDs() const;  // the friends' ids, then the player's

  void LoadAchievements(std::vector<std::string> ids, AchievementsHandler handler) override;
  void LoadLeaderboard(std::string_view id, LeaderboardHandler handler) override;
  void SubmitAchievement(std::string_view id, double percent, double currentValue, Handler handler) override;
  void SubmitLeaderboard(std::string_view id, std::int64_t value, Handler handler) override;

  void ShowAchievementsUI() override;
  void ShowLeaderboardUI() override;

 private:
  std::vector<IAchievementParams> m_achievementParams;
  std::vector<ILeaderboardParams> m_leaderboardParams;
};

}  // namespace vald::social
