#pragma once

#include <functional>

namespace rpg::GameHelpers {

// While the village is under siege, nothing is saved. The village's level sets the callback that tells.
bool isGFCitadelDisableSavesOn();
void SetGFCitadelDisableSaves(std::function<bool()> on);

}  // namespace rpg::GameHelpers
