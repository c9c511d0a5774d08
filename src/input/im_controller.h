#pragma once

#include "input/game_input.h"
#include "runtime/input/controller.h"

namespace rpg {

// A controller of the mapping layer, as the game sees it. Two are equal when they are the same device.
class GameInput::IMController : public IController {
 public:
  explicit IMController(rt::Controller& wrapped) : controller(wrapped) {}
  static std::shared_ptr<IMController> Create(rt::Controller* controller) {
    return controller ? std::make_shared<IMController>(*controller) : nullptr;
  }

  rt::Controller& controller;

  InputType inputType() const override { return IM_GetControllerInputType(controller.type); }
  const std::string& name() const override { return controller.name; }
  int id() const override { return controller.id; }
  rt::Guid deviceGuid() const override { return controller.deviceGuid; }
  std::string controllerID() const override { return controller.hardwareGuid.text(); }

  bool operator==(const IMController& other) const { return deviceGuid() == other.deviceGuid(); }
};

}  // namespace rpg
