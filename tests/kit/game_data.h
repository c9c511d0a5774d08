#pragma once

#include <string>

namespace kit {

// Rows in place of one of the shipped tables, before StartGameData: SetTable("items", "id, sc\nitem_wood, 3").
void SetTable(const std::string& kind, std::string csv);

// The tables and English texts as the game loads them. Instance ids count up: "iid1", "iid2", ...
void StartGameData();

}  // namespace kit
