#pragma once

#include <set>
#include <string>

// Items in saved texts that the content lacks today: an update was interrupted, a table has a mistake, or the content
// is from another branch. A record drops them when it is read.
namespace rpg::game {

std::set<std::string> UnknownItemsIn(std::string_view text);  // returns the items' ids

// Returns `now` with the unknown items of `before`, the text that it replaces, each in its old place. So they are there
// again as soon as the content knows them. If a hero has put on something else since, his old gear goes into the
// backpack. Empty if `before` has no unknown items.
std::string KeepUnknownItems(std::string_view before, std::string_view now);

}  // namespace rpg::game
