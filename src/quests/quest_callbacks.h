#pragma once

#include <functional>

#include "data/kinds.h"

namespace rpg::questsystem {

class QuestSystem;

// How the nodes query the game (QuestSystem::Callbacks). A graph and its subquests share one instance.
struct QuestCallbacks {
  using Text = std::string_view;
  using Pattern = std::function<bool(Text id)>;  // a compiled regular expression: true if it matches any part of the id

  game::GameMode gameMode{};
  std::function<std::shared_ptr<QuestSystem>(Text subquestID)> loadQuestCallback;  // null when there is none
  std::function<std::string(Text name)> getVariable;
  std::function<int(Text itemID)> getItemAmount;
  std::function<bool(Text itemID)> isItemEquipped;
  std::function<std::string(Text loid)> getSMState;
  std::function<bool(Text triggerID, Text objectID)> inTrigger;  // "hero" is any hero
  std::function<bool(Text triggerID, Text itemID)> inTriggerItemType;
  std::function<bool(Text triggerID, const Pattern& pattern)> inTriggerRegex;
  std::function<bool(Text loid)> isAlive;
  std::function<bool(Text loid)> isInteracted;
  std::function<bool(Text loid)> isInHand;  // somebody carries the object

  // Makes every callback return null, "", 0 or false: for reading a saved graph outside its location.
  void SetDummy();
};

}  // namespace rpg::questsystem
