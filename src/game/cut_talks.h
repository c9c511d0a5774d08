#pragma once

#include <string_view>

// Rate limit for dialogues that the host has to cut off. A dialogue pauses the game for everybody, and the host's
// player can end a guest's. A guest who begins one again and again has to wait longer each time.
namespace rpg::game {

void NoteCutTalk(std::string_view heroID);
bool MayTalkAgain(std::string_view heroID);

}  // namespace rpg::game
