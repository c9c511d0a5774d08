#include "input/vibration.h"

#include "input/game_input.h"

namespace rpg {

static rt::PerPeer<std::function<int(const std::string&)>> s_localHeroIndex;

static IInputActions* InputOf(const std::string& heroID) {
  return *s_localHeroIndex ? GameInput::GetPlayerInput((*s_localHeroIndex)(heroID)) : nullptr;
}

void Vibration::PlayVibration(Vibrations vibration, const std::string& heroID) {
  if (IInputActions* input = InputOf(heroID)) input->PlayVibration(rt::EnumName(vibration));
}

void Vibration::PlayVibrationForAllPlayers(std::string_view vibrationID) {
  for (IInputActions* input : GameInput::assignedPlayerInputs())
    if (input) input->PlayVibration(vibrationID);
}

void Vibration::StopVibration(const std::string& heroID) {
  if (IInputActions* input = InputOf(heroID)) input->StopVibration();
}

void Vibration::SetLocalHeroIndex(std::function<int(const std::string&)> localHeroIndex) {
  *s_localHeroIndex = std::move(localHeroIndex);
}

}  // namespace rpg
