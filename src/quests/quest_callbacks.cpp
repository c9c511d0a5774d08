#include "quests/quest_callbacks.h"

namespace rpg::questsystem {

void QuestCallbacks::SetDummy() {
  loadQuestCallback = [](Text) { return nullptr; };
  getVariable = getSMState = [](Text) { return std::string(); };
  getItemAmount = [](Text) { return 0; };
  isItemEquipped = isAlive = isInteracted = isInHand = [](Text) { return false; };
  inTrigger = inTriggerItemType = [](Text, Text) { return false; };
  inTriggerRegex = [](Text, const Pattern&) { return false; };
}

}  // namespace rpg::questsystem
