#pragma once

#include <string>
#include <string_view>

// The loids of spawned objects. They begin with the loid of the object that has spawned them, over any number of
// generations. So a save shows where an object comes from.
namespace rpg::location {

std::string NameNewcomer(std::string_view maker);
bool IsNewcomerOf(std::string_view maker, std::string_view loid);
std::string_view MakerOf(std::string_view loid);  // the first one; empty for what nobody has brought

}  // namespace rpg::location
