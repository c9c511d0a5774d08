#pragma once

#include <functional>

#include "foundation/conversions.h"
#include "runtime/core/type.h"

namespace vald {

// Keeps named blobs, in files or at the games service. It knows nothing of what they hold.
class GameSave {
 public:
  enum class ProviderType { None, Editor, Standalone, Steam, Switch, PS4, Xbox, ICloud, GooglePlay };
  RT_NESTED_ENUM(ProviderType, None, Editor, Standalone, Steam, Switch, PS4, Xbox, ICloud, GooglePlay)

  // Decides between two copies in conflict: true keeps A, the service's original one; false keeps B, the unmerged one.
  // Runs on the service's thread.
  using ConflictResolver = std::function<bool(ByteView dataA, ByteView dataB)>;
  using NewerTest = std::function<bool(ByteView a, ByteView b)>;
  // Both are called once, on the main thread: inside the call, or from the queue when the service has answered.
  using LoadCallback = std::function<void(std::optional<Bytes> bytes, bool error, std::string message)>;
  using SaveCallback = std::function<void(bool saved)>;

  class IGameSaveProvider {
   public:
    virtual ~IGameSaveProvider() = default;
    virtual ProviderType providerType() const = 0;
    virtual void Init(const rt::Value& data, ConflictResolver resolver) = 0;
    virtual void Deinit() = 0;
    virtual void Load(const std::string& saveName, LoadCallback resultCallback) = 0;
    virtual void Save(const std::string& saveName, ByteView data, SaveCallback done) = 0;
  };

  // Replaces the provider: files when `forceStandalone`, else the games service. Requests to the old one still
  // complete.
  static void Init(const rt::Value& data, ConflictResolver resolver, bool forceStandalone);
  static ProviderType providerType();
  static void Load(const std::string& saveName, LoadCallback resultCallback);
  static void Save(const std::string& saveName, ByteView data, SaveCallback done = {});

  // While the service can't be reached the game saves to the file, so the service's copy may be older. With this test,
  // whether blob a is newer than b, a load from the service returns the file when that is newer. When neither is newer,
  // the service's copy counts.
  static void SetNewerTest(NewerTest isNewer);
  static bool IsNewer(ByteView a, ByteView b);  // false without a test
};

}  // namespace vald
