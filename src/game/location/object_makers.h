#pragma once

#include <string>
#include <string_view>

// The loids of objects that a creature has spawned, or that a guest's hero has built or dropped. They begin with the
// loid of their maker, over any number of generations. So a save shows where an object comes from, and no guest can
// give his things the loid of anything else.
namespace rpg::location {

std::string NewLoidMadeBy(std::string_view maker);
bool IsMadeBy(std::string_view maker, std::string_view loid);
// The first one of all generations; empty for an object without a maker.
std::string_view MakerOf(std::string_view loid);

}  // namespace rpg::location
