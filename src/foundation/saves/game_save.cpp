#include "foundation/saves/game_save.h"

#include "foundation/log.h"
#include "foundation/saves/game_save_providers.h"
#include "runtime/core/peer.h"

namespace vald {

namespace {

struct GameSaveState {
  std::shared_ptr<GameSave::IGameSaveProvider> provider;  // shared with a running call: its callback may replace it
  GameSave::NewerTest isNewer;
};
rt::PerPeer<GameSaveState> s_saves;

// Lets a callback be called only once. Otherwise one that throws would be called again with its own error, and the game
// would drop the save that it has just got.
template <class... Args>
std::function<void(Args...)> AtMostOnce(std::function<void(Args...)> callback) {
  return [waiting = std::make_shared<decltype(callback)>(std::move(callback))](Args... arguments) {
    if (auto first = std::exchange(*waiting, nullptr)) first(std::move(arguments)...);
  };
}

}  // namespace

void GameSave::Init(const rt::Value& data, ConflictResolver resolver, bool forceStandalone) {
  if (auto old = std::move(s_saves->provider)) old->Deinit();
  try {
    std::shared_ptr<IGameSaveProvider> provider;
    if (forceStandalone) provider = std::make_shared<GameSave_Standalone>();
    else provider = std::make_shared<GameSave_GooglePlay>();
    LOG::LogF("GS: {0} provider created", provider->providerType());
    provider->Init(data, std::move(resolver));
    s_saves->provider = std::move(provider);
  } catch (...) {
    LOG::Exception("GS: provider initialization");
  }
}

GameSave::ProviderType GameSave::providerType() {
  return s_saves->provider ? s_saves->provider->providerType() : ProviderType::None;
}

void GameSave::Load(const std::string& saveName, LoadCallback resultCallback) {
  if (!resultCallback) return LOG::Error("GS: Load: null callback");
  if (saveName.empty()) return resultCallback({}, true, "empty save name");
  auto provider = s_saves->provider;
  if (!provider) return resultCallback({}, true, "not initialized");

  LOG::LogF("GS: start loading save file '{0}'", saveName);
  LoadCallback answer = AtMostOnce(std::move(resultCallback));
  try {
    provider->Load(saveName, answer);
  } catch (const std::exception& error) {
    LOG::Exception("GS: load '" + saveName + "'");
    answer({}, true, error.what());
  }
}

void GameSave::Save(const std::string& saveName, ByteView data, SaveCallback done) {
  SaveCallback answer = AtMostOnce(std::move(done));
  auto provider = s_saves->provider;
  if (!provider) return answer(false);
  try {
    provider->Save(saveName, data, answer);
  } catch (...) {
    LOG::Exception("GS: save '" + saveName + "'");
    answer(false);
  }
}

void GameSave::SetNewerTest(NewerTest isNewer) {
  s_saves->isNewer = std::move(isNewer);
}

bool GameSave::IsNewer(ByteView a, ByteView b) {
  const NewerTest& test = s_saves->isNewer;
  // Asks in both directions, so that a tie gives false whatever the test returns for it. If the test throws, the answer
  // is false: the load that waits for it must go on.
  bool newer = false;
  rt::CatchAndLog("GS: newer test", [&] { newer = test && test(a, b) && !test(b, a); });
  return newer;
}

}  // namespace vald
