#include "shell/saves/save_lock.h"

#include "runtime/core/peer.h"

namespace rpg::GameHelpers {

static rt::PerPeer<std::function<bool()>> s_on;

bool isGFCitadelDisableSavesOn() {
  return *s_on && (*s_on)();
}

void SetGFCitadelDisableSaves(std::function<bool()> on) {
  *s_on = std::move(on);
}

}  // namespace rpg::GameHelpers
