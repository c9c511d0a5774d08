#pragma once

#include "game/variables.h"

namespace rpg::game {

// The progress of one game: one set of variables for each level, and one that the quests of all levels share. Even a
// read creates the level's set. With an empty level id, reads return false or 0, and writes do nothing.
class GameVariables : public rt::Record {
  RT_CLASS(GameVariables, rt::Record)
 public:
  static constexpr std::string_view SYSTEM_PREFIX = "sys_";
  static constexpr std::string_view GLOBAL_QUEST_VARIABLES = "sys_globalQuestVariables";
  static constexpr std::string_view LEVEL_OPEN = "sys_open";
  static constexpr std::string_view LEVEL_COMPLETED = "sys_completed";
  static constexpr std::string_view LEVEL_SECRETS_FOUND = "sys_secretsFound";

  GameVariables() { Init(); }

  std::shared_ptr<Variables> GetLevelVariables(std::string_view levelID);  // never null

  bool IsLevelOpen(std::string_view levelID);
  void OpenLevel(std::string_view levelID);  // the first time, sets the level's count of secrets to 0
  bool IsLevelCompleted(std::string_view levelID);
  void CompleteLevel(std::string_view levelID);  // doesn't open the level

  bool HasLevelFoundSecrets(std::string_view levelID);
  int GetLevelFoundSecrets(std::string_view levelID);
  void SetLevelFoundSecrets(std::string_view levelID, int secretsFound);

  std::string GetGlobalQuestVariable(std::string_view name) const;
  bool GetGlobalQuestVariable_Bool(std::string_view name) const { return GetGlobalQuestVariable(name) == "true"; }
  void SetGlobalQuestVariable(std::string_view name, std::string_view value);

 private:
  void Init();

  Variables m_variables;
  std::shared_ptr<Variables> m_globalGuestVariables;  // one of the stores in m_variables
};

}  // namespace rpg::game
