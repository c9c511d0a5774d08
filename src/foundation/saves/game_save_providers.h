#pragma once

#include "foundation/saves/game_save.h"

namespace vald {

// Keeps each blob as a file of its name in the data folder, and the version before it as rt::PreviousFilePath.
class GameSave_Standalone : public GameSave::IGameSaveProvider {
 public:
  GameSave::ProviderType providerType() const override { return GameSave::ProviderType::Standalone; }
  void Init(const rt::Value&, GameSave::ConflictResolver) override {}
  void Deinit() override {}
  void Load(const std::string& saveName, GameSave::LoadCallback resultCallback) override;
  void Save(const std::string& saveName, ByteView data, GameSave::SaveCallback done) override;
};

// Keeps each blob as a saved game at the games service. Requests that fail are not repeated.
class GameSave_GooglePlay : public GameSave::IGameSaveProvider {
 public:
  static bool ready();  // initialised and signed in; the same for all of a peer's providers

  GameSave::ProviderType providerType() const override { return GameSave::ProviderType::GooglePlay; }
  void Init(const rt::Value&, GameSave::ConflictResolver resolver) override;
  void Deinit() override;
  void Load(const std::string& saveName, GameSave::LoadCallback resultCallback) override;
  void Save(const std::string& saveName, ByteView data, GameSave::SaveCallback done) override;
};

}  // namespace vald
