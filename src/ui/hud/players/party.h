#pragma once

#include <memory>
#include <vector>

namespace rpg::gameitem {
class Hero;
}

namespace rpg::ui {

// The heroes in the order of their panels: first those of this device, then the others by co-op id.
std::vector<std::shared_ptr<gameitem::Hero>> PartyInOrder();

}  // namespace rpg::ui
