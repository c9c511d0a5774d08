#pragma once

#include <string>
#include <string_view>

// Who brings something into the location puts its own loid in front of the newcomer's, and so do those in turn. So a
// save knows whose they are.
namespace rpg::location {

std::string NameNewcomer(std::string_view maker);
bool IsNewcomerOf(std::string_view maker, std::string_view loid);
std::string_view MakerOf(std::string_view loid);  // the first one; empty for what nobody has brought

}  // namespace rpg::location
