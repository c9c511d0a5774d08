#pragma once

#include "input/game_input.h"

namespace rpg {

// Unused. It exists so that old settings which contain some still load.
struct GameInput::BindingOverride {
  RT_STRUCT(BindingOverride)
  enum class BindingSourceType {
    None,
    DeviceBindingSource,
    KeyBindingSource,
    MouseBindingSource,
    UnknownDeviceBindingSource,
  };
  RT_NESTED_ENUM(BindingSourceType, None, DeviceBindingSource, KeyBindingSource, MouseBindingSource,
                 UnknownDeviceBindingSource)

  ControlType control = ControlType::None;
  int bindingIndex = 0;
  BindingSourceType type = BindingSourceType::None;
  int value = 0;
};

// The part of the settings that is about input: their member "input".
class GameInput::State : public rt::Record {
  RT_CLASS(State, rt::Record)
 public:
  // The bindings of each kind of device, the same for all players. Unset: the default bindings.
  struct IMData {
    RT_STRUCT(IMData)
    struct ControllerMap {
      RT_STRUCT(ControllerMap)
      std::string dataJson;  // the only member that is read back
      std::string category, layout, mapType;
    };
    using Maps = std::optional<std::vector<ControllerMap>>;

    Maps keyboardMaps, mouseMaps, joystickMaps;
    Maps& GetControllerMaps(rt::ControllerType controllerType);
  };

  std::optional<std::vector<BindingOverride>> bindingOverrides;
  std::optional<IMData> imData = IMData();
  bool overrideDeadZone = false;
  int lowerDeadZone = 0;  // percent
};

}  // namespace rpg
