#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rpg::game {
class GameVariables;
}

namespace rpg::ui {

// The ids of the items that a trader offers at this point of the story. Nullopt when no trader has this name.
std::optional<std::vector<std::string>> ShopGoods(std::string_view shopName, game::GameVariables& progress);

}  // namespace rpg::ui
