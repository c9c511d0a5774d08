/*
 * Keeps level progress as named values in nested stores: m_variables maps a level id to that
 * level's own set. Level functions go through GetLevelVariables, which creates a missing set, so
 * callers needn't register levels. Quest variables skip that lookup through a pointer kept by
 * Init.
 */
#include "game/game_variables.h"

RT_DESCRIBE(rpg::game::GameVariables) {
  // Reading fills m_variables with stored sets, so the shared quest set has to be looked up again;
  // the pointer from the constructor would not refer to the one just read.
  type.stored("m_variables", &GameVariables::m_variables).afterRead(&GameVariables::Init);
}

namespace rpg::game {

void GameVariables::Init() {
  m_globalGuestVariables = GetLevelVariables(GLOBAL_QUEST_VARIABLES);
}

std::shared_ptr<Variables> GameVariables::GetLevelVariables(std::string_view levelID) {
  if (auto known = m_variables.GetVariable_Variables(levelID)) return known;
  auto made = std::make_shared<Variables>();
  m_variables.SetVariable_Variables(levelID, made);
  return made;
}

bool GameVariables::IsLevelOpen(std::string_view levelID) {
  return !levelID.empty() && GetLevelVariables(levelID)->GetVariable_Bool(LEVEL_OPEN);
}

void GameVariables::OpenLevel(std::string_view levelID) {
  // Opening a level again must not reset its count of found secrets.
  if (levelID.empty() || IsLevelOpen(levelID)) return;
  GetLevelVariables(levelID)->SetVariable_Bool(LEVEL_OPEN, true);
  SetLevelFoundSecrets(levelID, 0);
}

bool GameVariables::IsLevelCompleted(std::string_view levelID) {
  return !levelID.empty() && GetLevelVariables(levelID)->GetVariable_Bool(LEVEL_COMPLETED);
}

void GameVariables::CompleteLevel(std::string_view levelID) {
  if (!levelID.empty()) GetLevelVariables(levelID)->SetVariable_Bool(LEVEL_COMPLETED, true);
}

bool GameVariables::HasLevelFoundSecrets(std::string_view levelID) {
  // Tells a count of 0 from no count at all, which GetLevelFoundSecrets doesn't. OpenLevel stores
  // a 0, so an opened level has one.
  return !levelID.empty() && GetLevelVariables(levelID)->IsExist(LEVEL_SECRETS_FOUND);
}

int GameVariables::GetLevelFoundSecrets(std::string_view levelID) {
  return levelID.empty() ? 0 : GetLevelVariables(levelID)->GetVariable_Int(LEVEL_SECRETS_FOUND);
}

void GameVariables::SetLevelFoundSecrets(std::string_view levelID, int secretsFound) {
  if (!levelID.empty()) GetLevelVariables(levelID)->SetVariable_Int(LEVEL_SECRETS_FOUND, secretsFound);
}

std::string GameVariables::GetGlobalQuestVariable(std::string_view name) const {
  return m_globalGuestVariables->GetVariable_String(name);
}

void GameVariables::SetGlobalQuestVariable(std::string_view name, std::string_view value) {
  m_globalGuestVariables->SetVariable_String(name, value);
}

}  // namespace rpg::game
