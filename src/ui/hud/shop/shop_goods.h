#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rpg::game {
class GameVariables;
}

namespace rpg::ui {

// The item ids that a trader offers at this point of the story; none for a name that no trader has.
std::optional<std::vector<std::string>> ShopGoods(std::string_view shopName, game::GameVariables& progress);

}  // namespace rpg::ui
