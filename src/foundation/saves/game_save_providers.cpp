/*
 * Loads and saves blobs either as local files, which answer inside the call, or through the games
 * service, which answers later. A service request first checks ready(), then Open fetches the
 * saved game's metadata, and only then are the bytes read or committed. Steps after the open
 * return to the main thread through ThreadHelper::OnGameThread. The resolver and the initialized
 * flag are kept per peer in s_cloud and not in the provider, so callbacks never need the provider
 * object.
 */
#include "foundation/saves/game_save_providers.h"

#include "foundation/file_utils.h"
#include "foundation/log.h"
#include "foundation/saves/games_service.h"
#include "foundation/thread_helper.h"
#include "runtime/core/files.h"

namespace vald {

namespace {

using engine::FileUtils;
using engine::ThreadHelper;
using Metadata = ISavedGameClient::Metadata;
using Status = ISavedGameClient::Status;

struct Cloud {
  GameSave::ConflictResolver resolver;
  bool initialized = false;
};
// Shared by successive providers: GameSave::Init calls the old one's Deinit before the new one's
// Init, as the reverse order would wipe the new state.
rt::PerPeer<Cloud> s_cloud;

std::optional<Bytes> ReadSaveFile(const std::string& saveName) {
  Bytes bytes;
  if (!FileUtils::ReadFile(FileUtils::MakeDataFolderPath(saveName), bytes)) return {};
  return bytes;
}

// An empty copy from the cloud is returned as it is: the caller then loads the file by itself.
Bytes NewerOfCloudAndFile(const std::string& saveName, Bytes cloud) {
  std::optional<Bytes> file = cloud.empty() ? std::nullopt : ReadSaveFile(saveName);
  // The file needs a strict win: when it is missing, tied or there is no newer test, the cloud
  // copy is returned.
  if (!file || !GameSave::IsNewer(*file, cloud)) return cloud;
  LOG::LogF("GS: the file '{0}' is newer than the saved game", saveName);
  return std::move(*file);
}

// Opens a saved game and calls `next` with it, or `failed`, on the main thread.
void Open(const std::string& saveName, std::function<void(ISavedGameClient&, const Metadata&)> next,
          std::function<void(Status)> failed) {
  ISavedGameClient* client = GamesService::current().savedGame();
  if (!client) return failed(Status::AuthenticationError);

  // Copies the resolver: the callback runs on the service's thread, when the provider may be gone.
  auto conflict = [resolver = s_cloud->resolver](const auto& choose, const Metadata& original, ByteView originalData,
                                                 const Metadata& unmerged, ByteView unmergedData) {
    // Without a resolver this is false, so the unmerged copy is kept.
    bool keepOriginal = resolver && resolver(originalData, unmergedData);
    LOG::LogF("GPGS conflict choose {0}", keepOriginal ? "original" : "unmerged");
    choose(keepOriginal ? original : unmerged);
  };
  auto opened = [next = std::move(next), failed = std::move(failed)](Status status, const Metadata& game) {
    if (status != Status::Success) return failed(status);
    // Asks for the client again instead of capturing the first one, since the service may have
    // changed while the open was under way.
    ISavedGameClient* stillThere = GamesService::current().savedGame();
    if (!stillThere) return failed(Status::AuthenticationError);
    // If `next` throws, reports a failure: the caller still waits for its callback.
    if (!rt::CatchAndLog("GPGS", [&] { next(*stillThere, game); })) failed(Status::InternalError);
  };
  // Only `opened` is moved to the main thread; `conflict` is passed as it is and must not touch
  // per-peer state.
  client->OpenWithManualConflictResolution(saveName, conflict, ThreadHelper::OnGameThread(std::move(opened)));
}

}  // namespace

void GameSave_Standalone::Load(const std::string& saveName, GameSave::LoadCallback resultCallback) {
  std::optional<Bytes> bytes = ReadSaveFile(saveName);
  bool error = !bytes;
  resultCallback(std::move(bytes), error, {});
}

void GameSave_Standalone::Save(const std::string& saveName, ByteView data, GameSave::SaveCallback done) {
  std::string file = FileUtils::MakeDataFolderPath(saveName);
  // The write is over before `done` runs, so an error thrown by `done` is not taken for a failed
  // write.
  done(rt::CatchAndLog(fmt::format("unable to write file '{}'", file), [&] {
    rt::WriteFile(file, {reinterpret_cast<const char*>(data.data()), data.size()}, rt::Previous::Keep);
  }));
}

bool GameSave_GooglePlay::ready() {
  return s_cloud->initialized && GamesService::signedIn();
}

void GameSave_GooglePlay::Init(const rt::Value&, GameSave::ConflictResolver resolver) {
  *s_cloud = {std::move(resolver), true};
}

void GameSave_GooglePlay::Deinit() {
  *s_cloud = {};
}

void GameSave_GooglePlay::Load(const std::string& saveName, GameSave::LoadCallback resultCallback) {
  if (!ready()) return resultCallback({}, true, "not initialized");
  // Captures copies because it can run long after Load has returned. It serves both a failed open
  // and a failed read.
  auto failed = [saveName, resultCallback](Status status) {
    resultCallback({}, true, fmt::format("GPGS unable to load game from '{0}' error: {1}", saveName, status));
  };
  // A successful read counts as no error even when its bytes are empty or the file's bytes replace
  // them.
  auto arrived = [saveName, resultCallback, failed](Status status, Bytes bytes) {
    if (status != Status::Success) return failed(status);
    resultCallback(NewerOfCloudAndFile(saveName, std::move(bytes)), false, {});
  };
  auto read = [arrived](ISavedGameClient& client, const Metadata& game) {
    client.ReadBinaryData(game, ThreadHelper::OnGameThread(arrived));
  };
  Open(saveName, read, failed);
}

void GameSave_GooglePlay::Save(const std::string& saveName, ByteView data, GameSave::SaveCallback done) {
  if (!ready()) {
    LOG::Error("not initialized");
    return done(false);
  }
  // Ends the save on both paths: Open calls it when the open fails, the client after the commit.
  auto ended = [saveName, done](Status status) {
    if (status != Status::Success) LOG::ErrorF("GPGS unable to save game to '{0}' error: {1}", saveName, status);
    done(status == Status::Success);
  };
  // The view is only good during the call, so the bytes are copied for the later commit. They are
  // then moved out, which makes this callable good for one run.
  auto commit = [ended, bytes = Bytes(data.begin(), data.end())](ISavedGameClient& client,
                                                                 const Metadata& game) mutable {
    client.CommitUpdate(game, std::move(bytes), ThreadHelper::OnGameThread(ended));
  };
  Open(saveName, std::move(commit), ended);
}

}  // namespace vald
