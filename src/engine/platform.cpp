/*
 * Keeps one chosen platform description per peer and passes messages from plug-ins to scene
 * objects by name. Choose may replace the description until Init locks it, and the queries in the
 * header read it through description().
 */
#include "engine/platform.h"

#include <algorithm>

#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

namespace vald::engine {

namespace {

constexpr Platform::Description kPlatforms[] = {
    {.name = "desktop", .store = "none", .desktop = true},
    {.name = "android", .store = "google_play", .android = true},
};

struct PlatformState {
  // Points into the constant table, so it stays valid for good, and description() works even if
  // Choose was never called.
  const Platform::Description* description = &kPlatforms[0];
  bool initialized = false;
};
rt::PerPeer<PlatformState> s_platform;

}  // namespace

bool Platform::Choose(std::string_view name) {
  auto chosen = std::ranges::find(kPlatforms, name, &Description::name);
  if (s_platform->initialized || chosen == std::end(kPlatforms)) return false;
  s_platform->description = chosen;
  return true;
}

void Platform::Init() {
  s_platform->initialized = true;
}

const Platform::Description& Platform::description() {
  return *s_platform->description;
}

void Plugins::EngineSendMessage(std::string_view obj, std::string_view method, std::string_view msg) {
  if (obj.empty() || method.empty()) return;
  if (rt::SceneObject* object = rt::World::current().Find(obj)) object->Send(method, msg);
}

}  // namespace vald::engine
