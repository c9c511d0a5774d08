#pragma once

#include <string_view>

// Rate limits for the dialogues of guests, since a dialogue pauses the game for everybody. After the host has ended a
// guest's dialogue repeatedly, that guest has to wait longer each time. A guest who keeps repeating dialogues that he
// has already heard has to wait up to 30 seconds, but new ones he may begin at once.
namespace rpg::game {

void RecordNextDialog(std::string_view npcID, std::string_view nodeID);  // the character's next dialogue starts there
void RecordStartedDialog(std::string_view heroID, std::string_view nodeID);  // `nodeID`: where the dialogue starts
void RecordInterruptedDialog(std::string_view heroID);
bool MayStartDialogAgain(std::string_view heroID, std::string_view npcID);

}  // namespace rpg::game
