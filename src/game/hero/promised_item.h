#pragma once

#include <string_view>

// What heroes of this peer have offered to the master. It takes nothing else out of a backpack.
namespace rpg::gameitem::PromisedItem {

void Offer(std::string_view heroID, std::string_view entityID, int amount);  // as a price, or as a key
bool Take(std::string_view heroID, std::string_view entityID, int amount);   // false: that wasn't offered

// A trap or a bomb that the hero has asked for into its hands. Until the master has taken it, or has refused each
// request, one must stay in the backpack, or it would be there twice.
void Set(std::string_view heroID, std::string_view entityID);
void Refused(std::string_view heroID, std::string_view entityID);
bool MustStay(std::string_view heroID, std::string_view entityID);

}  // namespace rpg::gameitem::PromisedItem
