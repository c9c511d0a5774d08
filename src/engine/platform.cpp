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

struct State {
  const Platform::Description* description = &kPlatforms[0];
  bool initialized = false;
};
rt::PerPeer<State> s_state;

}  // namespace

bool Platform::Choose(std::string_view name) {
  auto chosen = std::ranges::find(kPlatforms, name, &Description::name);
  if (s_state->initialized || chosen == std::end(kPlatforms)) return false;
  s_state->description = chosen;
  return true;
}

void Platform::Init() {
  s_state->initialized = true;
}

const Platform::Description& Platform::description() {
  return *s_state->description;
}

void Plugins::EngineSendMessage(std::string_view obj, std::string_view method, std::string_view msg) {
  if (obj.empty() || method.empty()) return;
  if (rt::SceneObject* object = rt::World::current().Find(obj)) object->Send(method, msg);
}

}  // namespace vald::engine
