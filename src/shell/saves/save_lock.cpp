#include "shell/saves/save_lock.h"

#include "runtime/core/peer.h"

namespace rpg::GameHelpers {

static rt::PerPeer<std::function<bool()>> s_isDisabled;

bool isGFCitadelDisableSavesOn() {
  return *s_isDisabled && (*s_isDisabled)();
}

void SetGFCitadelDisableSaves(std::function<bool()> on) {
  *s_isDisabled = std::move(on);
}

}  // namespace rpg::GameHelpers
