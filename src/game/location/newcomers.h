#pragma once

#include <string>
#include <string_view>

// The loids of spawned objects. They begin with the loid of the object that has spawned them, over any number of
// generations. So a save shows where an object comes from.
namespace rpg::location {

std::string NameNewcomer(std::string_view maker);
bool IsNewcomerOf(std::string_view maker, std::string_view loid);
// The first one of all generations; empty for an object that wasn't spawned by another.
std::string_view MakerOf(std::string_view loid);

}  // namespace rpg::location
