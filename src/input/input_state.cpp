#include "input/input_state.h"

#include "runtime/input/controller.h"

RT_DESCRIBE_NESTED(rpg::GameInput, BindingOverride) {
  type.stored("control", &BindingOverride::control)
      .stored("bindingIndex", &BindingOverride::bindingIndex)
      .stored("type", &BindingOverride::type)
      .stored("value", &BindingOverride::value);
}

RT_DESCRIBE_NESTED(rpg::GameInput, State) {
  type.stored("bindingOverrides", &State::bindingOverrides)
      .stored("imData", &State::imData)
      .stored("overrideDeadZone", &State::overrideDeadZone)
      .stored("lowerDeadZone", &State::lowerDeadZone);
}

RT_DESCRIBE_AS(rpg::GameInput::State::IMData, "rpg.GameInput+State+IMData") {
  type.stored("keyboardMaps", &IMData::keyboardMaps)
      .stored("mouseMaps", &IMData::mouseMaps)
      .stored("joystickMaps", &IMData::joystickMaps);
}

RT_DESCRIBE_AS(rpg::GameInput::State::IMData::ControllerMap, "rpg.GameInput+State+IMData+ControllerMap") {
  type.stored("dataJson", &ControllerMap::dataJson)
      .stored("category", &ControllerMap::category)
      .stored("layout", &ControllerMap::layout)
      .stored("mapType", &ControllerMap::mapType);
}

namespace rpg {

GameInput::State::IMData::Maps& GameInput::State::IMData::GetControllerMaps(rt::ControllerType controllerType) {
  using enum rt::ControllerType;
  return controllerType == Keyboard ? keyboardMaps : controllerType == Mouse ? mouseMaps : joystickMaps;
}

}  // namespace rpg
