#pragma once

#include "runtime/core/signal.h"
#include "services/social/definitions.h"
#include "services/social/social_service.h"

namespace rpg::ev {
struct M2A_CompleteAchievement;
struct M2A_Interacted;
struct M2A_LocationCompleted;
struct M2A_OnSecretFound;
struct M2A_OpenLocation;
struct S2S_Dead;
struct S2S_ItemBought;
}  // namespace rpg::ev

namespace rpg {

// App::social(): turns what happens in the game into achievements and scores. They belong to the account, not to a save
// slot, and in online play each device counts its own.
class Social : public rt::Object, public std::enable_shared_from_this<Social> {
 public:
  using Parameters = std::vector<std::string>;
  struct AchvData {
    std::string id;
    Parameters param;
  };

  rt::Signal<const std::string&> onAchievementUnlocked;  // called with the achievement's id when it is completed

  static std::vector<Achievement*> LoadAchievements();
  static std::vector<vald::social::engine::Leaderboard*> LoadLeaderboards();

  // Call it once. Signs in if there is a games service. `onAuthenticated` gets an error text, which is empty for
  // success.
  void Init(const rt::Value& param, const rt::Value& socialState, vald::social::Social::Handler onAuthenticated);
  void InitEvents();  // call it after every clean-up of the scene
  void Update() { m_social.Update(); }
  void Flush() { m_social.Flush(); }
  rt::Value GetState();
  bool hasNews() const { return m_hasNews; }  // whether an achievement or a best score is new since the last GetState
  vald::social::Social& social() { return m_social; }

  bool IsAchievementComplete(std::string_view id) const;
  const std::vector<AchvData>& GetAchievements(Achievement::Type type) const;
  const vald::social::ILeaderboard* GetLeaderboard(std::string_view id) const { return m_social.GetLeaderboard(id); }

  // These advance achievements by one step
  void ProgressAchievement(std::string_view achievementID);
  void CompleteAchievement(std::string_view achievementID) { ProgressAchievement(achievementID); }
  void CompleteSurvivalAchievement(std::string_view achievementID) { ProgressAchievement(achievementID); }
  void ProgressAchievement(Achievement::Type type);  // advances those of this type that have no parameters
  // advances those of this type that have one of these parameters
  void ProgressAchievement(Achievement::Type type, const Parameters& param);

  void SendSurvivalScores(std::string_view leaderboardID, int score);

  void OnBuyItem(const ev::S2S_ItemBought& e);  // not subscribed: purchases count only where a quest says so

 private:
  void OnDead(const ev::S2S_Dead& e);
  void OnInteracted(const ev::M2A_Interacted& e);
  void OnSecret(const ev::M2A_OnSecretFound& e);
  void OnLocationOpen(const ev::M2A_OpenLocation& e);
  void OnLocationComplete(const ev::M2A_LocationCompleted& e);
  void OnCompleteAchievement(const ev::M2A_CompleteAchievement& e);

  vald::social::Social m_social;
  rt::OrderedMap<Achievement::Type, std::vector<AchvData>> m_achievements;
  bool m_initialized = false, m_hasNews = false;
  // What the host of an online game has reported since this location was loaded. It counts only as far as the location
  // can have it.
  int m_hostSecretCount = 0;
  bool m_completedByHost = false;
};

// The status that friends see, on platforms that show it. None of ours does.
class RichPresence {
 public:
  static void Init() {}
  static void Update() {}
};

}  // namespace rpg
