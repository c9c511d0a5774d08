#pragma once

#include "services/social/social_provider.h"

namespace vald::social {

// Keeps the player's achievements and best scores, whether or not anybody is signed in, and passes them on:
//
//   Init -> Authenticate -> the provider's lists load -> Update sends what has queued up
//
// What doesn't get through is in the saved state, and the next start queues it again.
class Social : public rt::Object {
 public:
  using Handler = ISocialProvider::Handler;
  enum class ShowUIScreen { None, Achievements, Leaderboard };

  class Achievement : public rt::Record, public IAchievement {
    RT_CLASS(Achievement, rt::Record)
   public:
    double percentCompletedProvider() const { return achieved() ? 100 : percentCompleted; }
  };

  class Leaderboard : public rt::Record, public ILeaderboard {
    RT_CLASS(Leaderboard, rt::Record)
   public:
    bool uploaded = true;  // the service is known to have this value

    void SetValue(std::int64_t v);        // when it is better
    void SetServerValue(std::int64_t v);  // the better of the two holds
    void Reset(std::int64_t v);
    void SetUploaded() { uploaded = true; }
  };

  // "account/social"
  class State : public rt::Record {
    RT_CLASS(State, rt::Record)
   public:
    std::optional<std::vector<std::shared_ptr<Achievement>>> achievements;  // none only where a text lacks them
    std::optional<std::vector<std::shared_ptr<Leaderboard>>> leaderboards;
    rt::OrderedMap<std::string, rt::Value> providerStates;
  };

  // Once. Definitions without both ids are passed over, and so is a state of another class. Until it has succeeded,
  // all answers are none and progress is dropped.
  void Init(const std::vector<IAchievementParams>& achievements, const std::vector<ILeaderboardParams>& leaderboards,
            const rt::Value& param, const rt::Value& state);
  void Update();
  void Flush();
  std::shared_ptr<State> GetState();

  // --- the player
  void Authenticate(Handler onAuthenticated);
  void AuthenticateWithScreen(ShowUIScreen screen, Handler onAuthenticated);  // shown when it has succeeded
  bool authenticated() const { return m_provider && m_provider->authenticated(); }
  std::optional<IUserProfile> player() const;
  std::vector<IUserProfile> friends() const { return {}; }  // none are kept
  ISocialProvider* provider() const { return m_provider.get(); }
  void ShowAchievementsUI();
  void ShowLeaderboardUI();

  // --- progress, by game id
  void AddAchievementProgress(std::string_view id, float progress);
  void SetLeaderboardScore(std::string_view id, std::int64_t score);  // also one below the best is sent
  const Achievement* GetAchivement(std::string_view achievementID) const { return GetAchivementInt(achievementID); }
  const Leaderboard* GetLeaderboard(std::string_view leaderboardID) const;
  std::vector<std::shared_ptr<Achievement>> GetAchivements() const;
  std::vector<std::shared_ptr<Leaderboard>> GetLeaderboards() const;

 private:
  static constexpr std::string_view kProviderName = "engine";

  Achievement* GetAchivementInt(std::string_view id) const;
  void Restore(const State& saved);
  void OnAuthenticated(const std::string& error, const Handler& onAuthenticated);
  void RequestAchievementsAndLeaderboards();
  void OnAchievementsLoaded(const std::vector<IAchievement>& loaded, const std::string& error);
  void OnLeaderboardLoaded(Leaderboard& record, const ILeaderboard* entry, const std::string& error);
  void Submit(const Achievement& record);
  void SendScore(const std::shared_ptr<Leaderboard>& record, std::int64_t score);

  std::unique_ptr<ISocialProvider> m_provider;  // from Init on
  std::shared_ptr<State> m_state;
  rt::OrderedMap<std::string, std::shared_ptr<Achievement>> m_achievements;
  rt::OrderedMap<std::string, std::shared_ptr<Leaderboard>> m_leaderboards;
  ShowUIScreen m_showUIScreenOnAuthenticate = ShowUIScreen::None;

  // Each queue waits for the provider's list.
  bool m_hasAchievements = false, m_hasLeaderboards = false;
  std::vector<const Achievement*> m_achievementSubmissions;  // sent with the values that they have by then
  std::vector<std::pair<std::shared_ptr<Leaderboard>, std::int64_t>> m_leaderboardSubmissions;
};

}  // namespace vald::social
