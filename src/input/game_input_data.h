#pragma once

#include "input/action_set.h"

namespace rpg {

class ControllerParams;
class InputModule_InputMap;

// Data that the files of GameInput share.
struct GameInput::Data : rt::Object {
  bool initialized = false;
  std::shared_ptr<IDataProvider> dataProvider;

  std::vector<std::unique_ptr<ActionSet>> actionSets;
  ActionSet *singlePlayerInput = nullptr, *couchPlayerKNMInput = nullptr;
  std::array<IInputActions*, kMaxPlayerInputs> couchPlayerInputs{}, assignedPlayerInputs{};
  // The id of the gamepad that each couch player used last, or -1. He has a second one if his old one has come back.
  std::array<int, kMaxPlayerInputs> gamepadsInUse{-1, -1, -1, -1};

  rt::Ref<InputModule_InputMap> inputModule;
  std::function<void(IInputActions*)> windowInputListener;

  bool overrideDeadZone = false;
  int lowerDeadZone = DEFAULT_LOW_DEAD_ZONE;

  ActionSet* listeningPlayerInput = nullptr;
  const rt::Controller* listeningController = nullptr;  // the device whose map is being changed
  bool hasNewBindings = false;
  int listeningFrameCountDown = 0;
  std::shared_ptr<State> currentState;

  std::unordered_map<std::string, rt::Ref<ControllerParams>> controllerParams;  // by map name
};

}  // namespace rpg
