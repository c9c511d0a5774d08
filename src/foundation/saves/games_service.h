#pragma once

// Only phones use this file: signing in to a games service, and saves in its cloud.

#include <functional>
#include <memory>

#include "foundation/conversions.h"
#include "runtime/core/type.h"

namespace vald {

// The saved games of a games service. Requests complete in the order in which they were made, once each, on any thread.
class ISavedGameClient {
 public:
  enum class Status { Success, TimeoutError, InternalError, AuthenticationError, BadInputError };
  RT_NESTED_ENUM(Status, Success, TimeoutError, InternalError, AuthenticationError, BadInputError)

  struct Metadata {  // one copy of a saved game
    std::string name, revision;
  };
  using ChooseMetadata = std::function<void(const Metadata& chosen)>;
  using ConflictCallback = std::function<void(const ChooseMetadata& choose, const Metadata& original,
                                              ByteView originalData, const Metadata& unmerged, ByteView unmergedData)>;

  virtual ~ISavedGameClient() = default;
  // Opens the copy in the service's cache, or else fetches it. When two copies are in conflict, both are fetched, and
  // `conflict` decides on the service's thread before the open completes.
  virtual void OpenWithManualConflictResolution(const std::string& name, ConflictCallback conflict,
                                                std::function<void(Status, Metadata)> opened) = 0;
  virtual void ReadBinaryData(const Metadata& game, std::function<void(Status, Bytes)> read) = 0;
  // Saves the data alone: description, picture and played time stay as they are.
  virtual void CommitUpdate(const Metadata& game, Bytes data, std::function<void(Status)> committed) = 0;
};

// The achievements and leaderboards of a games service, by the service's own ids. Requests complete once each, on any
// thread.
class ISocialClient {
 public:
  struct User {
    std::string id, userName;
  };
  struct AchievementState {
    std::string id;
    double percentCompleted = 0;
  };
  struct Score {
    std::string userID;
    std::int64_t value = 0;
  };
  using Done = std::function<void(bool success)>;

  virtual ~ISocialClient() = default;
  virtual User localUser() = 0;
  virtual void LoadAchievements(std::function<void(std::optional<std::vector<AchievementState>>)> loaded) = 0;
  // These users' best of all time
  virtual void LoadScores(const std::string& boardID, const std::vector<std::string>& userIDs,
                          std::function<void(bool success, std::vector<Score>)> loaded) = 0;
  virtual void ReportProgress(const std::string& achievementID, double percent, Done done) = 0;
  virtual void ReportScore(std::int64_t value, const std::string& boardID, Done done) = 0;
  virtual void ShowAchievementsUI() = 0;
  virtual void ShowLeaderboardUI() = 0;
};

// The part of a store's games service that the game needs.
class IGamesService {
 public:
  enum class SignInStatus { Success, InternalError, Canceled };
  RT_NESTED_ENUM(SignInStatus, Success, InternalError, Canceled)

  virtual ~IGamesService() = default;
  virtual void SetDebugLog(bool enabled) = 0;
  virtual void Authenticate(std::function<void(SignInStatus)> done) = 0;  // completes on any thread
  virtual ISavedGameClient* savedGame() = 0;                              // null until somebody is signed in
  virtual ISocialClient& social() = 0;  // its requests fail until somebody is signed in
};

// The running peer's games service. Until a store's own is set, nobody can sign in.
class GamesService {
 public:
  static void Set(std::shared_ptr<IGamesService> service);
  static bool exists();  // whether one has been set
  static IGamesService& current();

  // Calls `done` from a later run of the main-thread queue, when signedIn() already gives the same answer.
  static void SignIn(std::function<void(bool success)> done);
  static bool signedIn();
};

}  // namespace vald
