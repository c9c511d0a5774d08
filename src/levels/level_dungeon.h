#pragma once

#include "levels/level_base.h"

namespace rpg {

// A generated location. To be written: only what the scene flow calls is here.
class Level_Dungeon : public LevelBase {
  RT_CLASS(Level_Dungeon, LevelBase)
 public:
  bool isObjectsGenerated = false;
  std::vector<rt::Ref<rt::Transform>> dungeonStartPoints;

  bool ready() const override { return isObjectsGenerated; }

  // Its seed, among the variables of the level
  static void UpdateGameVariableParams() {}
  static void DeleteGameVariableParams(std::string_view /*locationID*/) {}
};

}  // namespace rpg
