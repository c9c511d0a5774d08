#pragma once

#include <string_view>

// A talk holds the game still for everybody, and the master's player can end a guest's. Who begins one over and over
// has to wait longer each time.
namespace rpg::game {

void NoteCutTalk(std::string_view heroID);
bool MayTalkAgain(std::string_view heroID);

}  // namespace rpg::game
