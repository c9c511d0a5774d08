#pragma once

#include <functional>

namespace rpg::GameHelpers {

// While the village is under siege, nothing is saved. Its level sets the function that isGFCitadelDisableSavesOn calls.
bool isGFCitadelDisableSavesOn();
void SetGFCitadelDisableSaves(std::function<bool()> on);

}  // namespace rpg::GameHelpers
