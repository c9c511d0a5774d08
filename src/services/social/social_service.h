#pragma once

#include "services/social/social_provider.h"

namespace vald::social {

// Keeps the player's achievements and best scores, whether or not anybody is signed in, and sends them to the provider:
//
//   Init -> Authenticate -> the provider's lists load -> Update sends what has queued up
//
// What can't be sent stays in the saved state, and is queued again at the next start.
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
    bool uploaded = true;  // as far as is known, the games service has this value

    void SetValue(std::int64_t v);        // only if the value is better
    void SetServerValue(std::int64_t v);  // keeps the better of the two
    void Reset(std::int64_t v);
    void SetUploaded() { uploaded = true; }
  };

  // Saved as "account/social"
  class State : public rt::Record {
    RT_CLASS(State, rt::Record)
   public:
    // unset only if they are missing in a saved text
    std::optional<std::vector<std::shared_ptr<Achievement>>> achievements;
    std::optional<std::vector<std::shared_ptr<Leaderboard>>> leaderboards;
    rt::OrderedMap<std::string, rt::Value> providerStates;
  };

  // Call it once. Skips definitions that lack one of their ids, and ignores a state of another class. Until it has
  // succeeded, getters return null and progress is dropped.
  void Init(const std::vector<IAchievementParams>& achievements, const std::vector<ILeaderboardParams>& leaderboards,
            const rt::Value& param, const rt::Value& state);
  void Update();
  void Flush();
  std::shared_ptr<State> GetState();

  // --- the player
  void Authenticate(Handler onAuthenticated);
  void AuthenticateWithScreen(ShowUIScreen screen, Handler onAuthenticated);  // shows the screen after a success
  bool authenticated() const { return m_provider && m_provider->authenticated(); }
  std::optional<IUserProfile> player() const;
  std::vector<IUserProfile> friends() const { return {}; }  // always empty
  ISocialProvider* provider() const { return m_provider.get(); }
  void ShowAchievementsUI();
  void ShowLeaderboardUI();

  // --- progress, by game id
  void AddAchievementProgress(std::string_view id, float progress);
  void ChangeSteps(std::string_view id, double steps);  // a negative number takes steps back; what was sent stays sent
  void SetLeaderboardScore(std::string_view id, std::int64_t score);  // sends also a score that is no new best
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

  std::unique_ptr<ISocialProvider> m_provider;  // null before Init
  std::shared_ptr<State> m_state;
  rt::OrderedMap<std::string, std::shared_ptr<Achievement>> m_achievements;
  rt::OrderedMap<std::string, std::shared_ptr<Leaderboard>> m_leaderboards;
  ShowUIScreen m_showUIScreenOnAuthenticate = ShowUIScreen::None;

  // Each queue is sent only after the provider's list has loaded.
  bool m_hasAchievements = false, m_hasLeaderboards = false;
  std::vector<const Achievement*> m_achievementSubmissions;  // their values are read when they are sent
  std::vector<std::pair<std::shared_ptr<Leaderboard>, std::int64_t>> m_leaderboardSubmissions;
};

}  // namespace vald::social
