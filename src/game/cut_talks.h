#pragma once

#include <string_view>

// Rate limit for the dialogues of guests. A dialogue pauses the game for everybody. The host's player can end a
// guest's: whoever begins one again and again has to wait longer each time. Whoever keeps hearing what he has heard
// before has to wait a little, but not for what is new to him.
namespace rpg::game {

void NoteOffer(std::string_view npcID, std::string_view nodeID);  // the character's next dialogue starts there
void NoteTalk(std::string_view heroID, std::string_view nodeID);  // `nodeID`: where the dialogue starts
void NoteCutTalk(std::string_view heroID);
bool MayTalkAgain(std::string_view heroID, std::string_view npcID);

}  // namespace rpg::game
