#pragma once

#include <deque>
#include <map>
#include <thread>

#include "foundation/saves/games_service.h"
#include "foundation/thread_helper.h"

namespace kit {

// A games service that answers late, when the test lets it, and on another thread.
class FakeGamesService : public vald::IGamesService, vald::ISavedGameClient, vald::ISocialClient {
 public:
  using ISavedGameClient::Status;

  SignInStatus signInStatus = SignInStatus::Success;
  Status openStatus = Status::Success, readStatus = Status::Success, commitStatus = Status::Success;
  std::string throwsAt;  // "open", "read" or "commit"
  std::map<std::string, vald::Bytes> games;
  std::optional<vald::Bytes> unmerged;  // in conflict with the game that is opened next

  bool socialWorks = true;
  std::vector<AchievementState> achievements;
  std::map<std::string, std::vector<Score>> boards;
  std::vector<std::string> told;  // "progress id 50", "score id 300", "show achievements"; failed ones too

  // Answers all that has been asked so far.
  void Answer() {
    std::thread([asked = std::exchange(m_asked, {})] {
      for (auto& answer : asked) answer();
    }).join();
  }
  // Answers and runs the main-thread queue until nothing is left to do.
  void Settle() {
    do {
      Answer();
      vald::engine::ThreadHelper::Run();
    } while (!m_asked.empty());
  }

  void SetDebugLog(bool) override {}
  void Authenticate(std::function<void(SignInStatus)> done) override {
    Ask("sign-in", [=, this] { done(signInStatus); });
  }
  ISavedGameClient* savedGame() override { return signInStatus == SignInStatus::Success ? this : nullptr; }
  ISocialClient& social() override { return *this; }

 private:
  User localUser() override { return {"user1", "Ann"}; }
  void LoadAchievements(std::function<void(std::optional<std::vector<AchievementState>>)> loaded) override {
    Ask("achievements", [=, this] { loaded(socialWorks ? std::optional(achievements) : std::nullopt); });
  }
  void LoadScores(const std::string& boardID, const std::vector<std::string>&,
                  std::function<void(bool, std::vector<Score>)> loaded) override {
    Ask("scores", [=, this] { loaded(socialWorks, boards[boardID]); });
  }
  void ReportProgress(const std::string& achievementID, double percent, Done done) override {
    Report(fmt::format("progress {} {:g}", achievementID, percent), done);
  }
  void ReportScore(std::int64_t value, const std::string& boardID, Done done) override {
    Report(fmt::format("score {} {}", boardID, value), done);
  }
  void ShowAchievementsUI() override { told.push_back("show achievements"); }
  void ShowLeaderboardUI() override { told.push_back("show leaderboards"); }
  void Report(std::string what, Done done) {
    told.push_back(what);
    Ask("report", [=, this] { done(socialWorks); });
  }

  void OpenWithManualConflictResolution(const std::string& name, ConflictCallback conflict,
                                        std::function<void(Status, Metadata)> opened) override {
    Ask("open", [=, this] {
      if (auto other = std::exchange(unmerged, {})) {
        auto choose = [&](const Metadata& chosen) {
          if (chosen.revision == "other") games[name] = *other;
        };
        conflict(choose, {name, "own"}, games[name], {name, "other"}, *other);
      }
      opened(openStatus, {name, "own"});
    });
  }
  void ReadBinaryData(const Metadata& game, std::function<void(Status, vald::Bytes)> read) override {
    Ask("read", [=, this] { read(readStatus, games[game.name]); });
  }
  void CommitUpdate(const Metadata& game, vald::Bytes data, std::function<void(Status)> committed) override {
    Ask("commit", [=, this] {
      if (commitStatus == Status::Success) games[game.name] = data;
      committed(commitStatus);
    });
  }
  void Ask(const std::string& step, std::function<void()> answer) {
    if (step == throwsAt) throw std::runtime_error("broken " + step);
    m_asked.push_back(std::move(answer));
  }

  std::deque<std::function<void()>> m_asked;
};

}  // namespace kit
