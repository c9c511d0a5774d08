#pragma once

#include <string_view>

// Items that this peer's heroes have offered to the master. He can't take anything else out of their backpacks.
namespace rpg::gameitem::PromisedItem {

void Offer(std::string_view heroID, std::string_view entityID, int amount);  // the item is a price, or a key
bool Take(std::string_view heroID, std::string_view entityID, int amount);   // false if that wasn't offered

// A trap or bomb that the hero wants in its hands. It stays in the backpack until the master has taken it or refused
// every request: otherwise it would be duplicated.
void Set(std::string_view heroID, std::string_view entityID);
void OnHandRequestRefused(std::string_view heroID, std::string_view entityID);
bool MustStayInBackpack(std::string_view heroID, std::string_view entityID);

}  // namespace rpg::gameitem::PromisedItem
