#pragma once

#include "foundation/saves/game_save.h"

namespace vald {

// A blob is the file of its name in the data folder. The one before it stays, as rt::PreviousFile.
class GameSave_Standalone : public GameSave::IGameSaveProvider {
 public:
  GameSave::ProviderType providerType() const override { return GameSave::ProviderType::Standalone; }
  void Init(const rt::Value&, GameSave::ConflictResolver) override {}
  void Deinit() override {}
  void Load(const std::string& saveName, GameSave::LoadCallback resultCallback) override;
  void Save(const std::string& saveName, ByteView data, GameSave::SaveCallback done) override;
};

// A blob is a saved game of the games service. What fails is not tried again.
class GameSave_GooglePlay : public GameSave::IGameSaveProvider {
 public:
  static bool ready();  // initialised and signed in; one answer for all of a peer's

  GameSave::ProviderType providerType() const override { return GameSave::ProviderType::GooglePlay; }
  void Init(const rt::Value&, GameSave::ConflictResolver resolver) override;
  void Deinit() override;
  void Load(const std::string& saveName, GameSave::LoadCallback resultCallback) override;
  void Save(const std::string& saveName, ByteView data, GameSave::SaveCallback done) override;
};

}  // namespace vald
