#include "app/app.h"
#include "app/scene_flow.h"
#include "engine/android.h"
#include "foundation/log.h"
#include "foundation/saves/game_save.h"
#include "runtime/core/peer.h"
#include "shell/app_data.h"
#include "shell/saves/save_archive.h"

namespace App {

using vald::GameSave;
using vald::LOG;

namespace {

using Blob = std::optional<vald::Bytes>;

struct Sync {
  GameSaveDataState state = GameSaveDataState::None;
  Blob blob;
};
rt::PerPeer<Sync> s_sync;

void UseProvider(bool forceStandalone) {
  GameSave::Init(
      {}, [](vald::ByteView, vald::ByteView) { return false; }, forceStandalone);
}

std::string SizeText(const Blob& blob) {
  return blob ? std::to_string(blob->size()) : "";
}

void LoadFileInstead(bool serviceAnswered) {
  LOG::Log("trying to load game save from standalone");
  UseProvider(true);
  GameSave::Load(std::string(GAME_SAVE_NAME), [serviceAnswered](Blob blob, bool error, std::string message) {
    if (serviceAnswered) {
      LOG::Log("reinit back to google play provider");
      UseProvider(false);
    }
    if (error) LOG::LogF("standalone game save error: {0}", message);
    else LOG::LogF("standalone game save size={0}", SizeText(blob));
    *s_sync = error ? Sync{GameSaveDataState::Error} : Sync{GameSaveDataState::Loaded, std::move(blob)};
  });
}

void OnLoaded(Blob blob, bool error, std::string message) {
  LOG::LogF("GS loaded. provider={0} data={1} error={2}", GameSave::providerType(), SizeText(blob), message);
  if (!error && blob && !blob->empty()) *s_sync = {GameSaveDataState::Loaded, std::move(blob)};
  else if (GameSave::providerType() == GameSave::ProviderType::GooglePlay) LoadFileInstead(!error);
  else *s_sync = {GameSaveDataState::Error};
}

}  // namespace

GameSaveDataState gameSaveDataState() {
  return s_sync->state;
}

void InitGameSave() {
  s_sync->state = GameSaveDataState::Loading;
  GameSave::SetNewerTest(&ChooseSave);
  vald::engine::platforms::Android::GooglePlayGames_InitializeAndAuthenticate(true, [](bool signedIn) {
    UseProvider(!signedIn);
    CheckForNewGameSave();
  });
}

void CheckForNewGameSave() {
  *s_sync = {GameSaveDataState::Loading};
  GameSave::Load(std::string(GAME_SAVE_NAME), &OnLoaded);
}

void DropNewGameSave() {
  s_sync->blob.reset();
}

void GameSaveSync() {
  data().stateMachine.SetState(State::GameSaveSync);
}

void GameSaveSync_Update(float) {
  if (s_sync->state == GameSaveDataState::None || s_sync->state == GameSaveDataState::Loading) return;
  vald::Bytes blob = std::exchange(s_sync->blob, {}).value_or(vald::Bytes());
  // Leaves this state even if Reinit throws: a second try would have no saves to read.
  if (!rt::CatchAndLog("App.Reinit", [&] { Reinit(blob); })) LoadMainMenu();
}

void XboxLoadGame() {
  InitGameSave();
  GameSaveSync();
  CreateLoading({});
}

}  // namespace App
