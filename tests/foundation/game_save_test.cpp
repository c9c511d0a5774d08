/*
 * Drives the save layer with its two providers, local files and a fake games service, and records
 * what reaches the callbacks as a list of short texts, which shows results and their order at
 * once. File requests answer before the call returns. Cloud requests wait until the fake is told
 * to answer, so a test can change the provider while a request is under way.
 */
#include "foundation/saves/game_save.h"

#include <filesystem>

#include "foundation/file_utils.h"
#include "kit/fake_games_service.h"
#include "kit/kit.h"
#include "runtime/core/files.h"

namespace {

using vald::Bytes;
using vald::ByteView;
using vald::GameSave;
using Lines = std::vector<std::string>;
using Status = kit::FakeGamesService::Status;

Bytes Blob(std::string_view text) {
  return Bytes(text.begin(), text.end());
}

struct GameSaveTest : kit::PeerTest {
  // Members are initialised before this body runs, so the service exists when it is registered.
  GameSaveTest() {
    vald::engine::FileUtils::Init();
    vald::GamesService::Set(service);
  }
  static void UseFile() { GameSave::Init({}, nullptr, true); }
  // Sign-in has to be settled before the first request, since a cloud provider without it refuses
  // to load or save. The conflict callback copies keepOriginal because it runs after this function
  // has returned. Clearing the log leaves a test with its own lines only.
  void UseCloud(bool keepOriginal = false) {
    vald::GamesService::SignIn(nullptr);
    service->Settle();
    GameSave::Init(
        {}, [=](ByteView, ByteView) { return keepOriginal; }, false);
    log.Clear();
  }
  void Load(const std::string& name = "slot") {
    GameSave::Load(name, [this](std::optional<Bytes> bytes, bool error, std::string message) {
      EXPECT_TRUE(rt::Peer::exists()) << "on the main thread";
      // An answer carries either bytes or an error. An empty save still has bytes, so it differs
      // from a missing one.
      EXPECT_NE(error, bytes.has_value());
      answers.push_back(bytes ? std::string(bytes->begin(), bytes->end()) : "error:" + message);
    });
  }
  void Save(std::string_view text) {
    GameSave::Save("slot", Blob(text), [this](bool saved) { answers.push_back(saved ? "saved" : "not saved"); });
  }
  Lines Settled() {
    service->Settle();
    // Emptying the list lets a test compare one round of requests at a time.
    return std::exchange(answers, {});
  }

  std::shared_ptr<kit::FakeGamesService> service = std::make_shared<kit::FakeGamesService>();
  std::string file = folder.path() + "/slot";
  Lines answers;
};

TEST_F(GameSaveTest, RequestsFailWithoutProviderOrSignIn) {
  GameSave::Load("slot", nullptr);
  Load("");
  Load();
  Save("a");
  EXPECT_EQ(GameSave::providerType(), GameSave::ProviderType::None);
  // The provider now exists but nobody has signed in, so the callers get the same answers as
  // before; the log shows that the load got as far as the provider.
  GameSave::Init({}, nullptr, false);
  Load();
  Save("a");
  EXPECT_EQ(answers, (Lines{"error:empty save name", "error:not initialized", "not saved", "error:not initialized",
                            "not saved"}));
  EXPECT_EQ(log.lines(), (Lines{"<0> GS: Load: null callback", "<0> GS: GooglePlay provider created",
                                "<0> GS: start loading save file 'slot'", "<0> not initialized"}));
}

TEST_F(GameSaveTest, FailedSaveLeavesOldFileIntact) {
  UseFile();
  Load();
  Save("");
  Load();
  Save("first");
  Save("second");
  std::filesystem::create_directory(file + ".new");  // in the way of the next write
  Save("third");
  Load();
  EXPECT_EQ(answers, (Lines{"error:", "saved", "", "saved", "saved", "not saved", "second"}));
  EXPECT_EQ(rt::ReadFile(file), "second");
  // The failed write leaves both generations alone: had "second" been moved aside first, the
  // previous file would no longer hold "first".
  EXPECT_EQ(rt::ReadFile(rt::PreviousFilePath(file)), "first");
  EXPECT_EQ(log.errors().size(), 1u);
}

TEST_F(GameSaveTest, CallbackRunsOnceEvenIfItThrows) {
  UseFile();
  int calls = 0;
  // The callback replaces the provider while its own load is still running and then throws. The
  // exception is logged and must not lead to a second call that reports an error.
  GameSave::Load("slot", [&](auto...) {
    ++calls;
    GameSave::Init({}, nullptr, false);
    throw std::runtime_error("mine");
  });
  EXPECT_EQ(calls, 1);
  EXPECT_TRUE(log.Has("GS: load 'slot'\nEXCEPTION: mine"));
}

TEST_F(GameSaveTest, PendingCloudLoadSurvivesProviderChange) {
  UseCloud();
  Save("first");
  Save("second");
  EXPECT_EQ(Settled(), (Lines{"saved", "saved"}));
  Load();
  UseFile();
  // These steps take the load only part of the way, so there is no answer yet. The rest must still
  // come from the cloud although the file provider is now in place.
  service->Answer();
  vald::engine::ThreadHelper::Run();
  service->Answer();
  EXPECT_EQ(answers, Lines());
  EXPECT_EQ(Settled(), Lines{"second"});
  EXPECT_EQ(GameSave::providerType(), GameSave::ProviderType::Standalone);
  EXPECT_FALSE(rt::IsFile(file));
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(GameSaveTest, EveryServiceErrorReachesCaller) {
  UseCloud();
  std::string unable = "error:GPGS unable to load game from 'slot' error: ";
  auto both = [&] {
    Load();
    Save("a");
    return Settled();
  };
  // Reading concerns only the load and committing only the save, so one round covers both. A
  // failing open then stops both before these statuses matter.
  service->readStatus = Status::BadInputError;
  service->commitStatus = Status::InternalError;
  EXPECT_EQ(both(), (Lines{unable + "BadInputError", "not saved"}));
  service->openStatus = Status::TimeoutError;
  EXPECT_EQ(both(), (Lines{unable + "TimeoutError", "not saved"}));
  EXPECT_EQ(log.errors(), (Lines{"<0> GPGS unable to save game to 'slot' error: InternalError",
                                 "<0> GPGS unable to save game to 'slot' error: TimeoutError"}));

  service->openStatus = service->commitStatus = Status::Success;
  // An exception while reading reaches the caller as InternalError; the save doesn't read and
  // succeeds. An exception while opening keeps its own text.
  service->throwsAt = "read";
  EXPECT_EQ(both(), (Lines{unable + "InternalError", "saved"}));
  service->throwsAt = "open";
  EXPECT_EQ(both(), (Lines{"error:broken open", "not saved"}));
  EXPECT_TRUE(log.Has("GS: load 'slot'\n") && log.Has("GS: save 'slot'\n"));
}

TEST_F(GameSaveTest, CloudSaveConflictIsResolvedAfterProviderChange) {
  for (std::string kept : {"original", "unmerged"}) {
    UseCloud(kept == "original");
    service->games["slot"] = Blob("original");
    service->unmerged = Blob("unmerged");
    Load();
    UseFile();
    EXPECT_EQ(Settled(), Lines{kept});
    EXPECT_TRUE(log.Has("GPGS conflict choose " + kept));
  }
}

TEST_F(GameSaveTest, NewerLocalSaveIsLoadedInsteadOfCloudSave) {
  UseCloud();
  service->games["slot"] = Blob("5 cloud");
  GameSave::SetNewerTest([](ByteView a, ByteView b) { return a[0] >= b[0]; });
  // With >= the test is true for equal digits whichever save is passed first, so "5 file" shows
  // that a tie goes to the cloud.
  for (auto [saved, loaded] : {std::pair{"6 file", "6 file"}, {"5 file", "5 cloud"}, {"4 file", "5 cloud"}}) {
    rt::WriteFile(file, saved);
    Load();
    EXPECT_EQ(Settled(), Lines{loaded});
  }
  GameSave::SetNewerTest([](ByteView, ByteView) -> bool { throw std::runtime_error("broken"); });
  Load();
  EXPECT_EQ(Settled(), Lines{"5 cloud"});
}

}  // namespace
