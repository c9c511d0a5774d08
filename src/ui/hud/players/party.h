#pragma once

#include <memory>
#include <vector>

namespace rpg::gameitem {
class Hero;
}

namespace rpg::ui {

// The heroes in the order of their panels: those at this screen, then the others by their co-op ids.
std::vector<std::shared_ptr<gameitem::Hero>> PartyInOrder();

}  // namespace rpg::ui
