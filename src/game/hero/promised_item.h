#pragma once

#include <string_view>

// Traps and bombs that heroes of this peer have asked for into their hands. Until the master has answered, one must
// stay in the backpack, or it would be there twice.
namespace rpg::gameitem::PromisedItem {

void Set(std::string_view heroID, std::string_view entityID);
bool MustStay(std::string_view heroID, std::string_view entityID);
void Keep(std::string_view heroID);  // the master takes it

}  // namespace rpg::gameitem::PromisedItem
