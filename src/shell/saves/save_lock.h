#pragma once

#include <functional>

namespace rpg::GameHelpers {

// While the village is under siege nothing is saved. Its level sets the question, and takes it back when it ends.
bool isGFCitadelDisableSavesOn();
void SetGFCitadelDisableSaves(std::function<bool()> on);

}  // namespace rpg::GameHelpers
