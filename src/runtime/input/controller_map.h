#pragma once

#include "runtime/input/controller.h"

namespace rt {

struct InputConfig;

enum class Direction { Whole, Positive, Negative };  // for a button, Whole is the same as Positive

// Binds one key, button or direction of a stick to one direction of an action. A stick's axis takes two bindings, so
// that either half can be rebound alone.
struct Binding {
  int action = -1;
  bool negative = false;
  Source source;

  bool Drives(int otherAction, Direction direction) const {
    return action == otherAction && negative == (direction == Direction::Negative);
  }
  bool operator==(const Binding&) const = default;
};

// A map as content and settings write it. The first source of an action is the one that hints show.
//   {"device": "Keyboard", "category": "Default", "bindings": {"MoveUp": ["W", "Up"], "Action": ["Space"]}}
struct MapRecord {
  RT_STRUCT(MapRecord)
  ControllerType device = ControllerType::Keyboard;
  std::string category, layout = "Default";
  OrderedMap<std::string, std::vector<std::string>> bindings;
};

// While the rule is enabled, the category uses the maps of this layout instead of those of "Default".
struct LayoutRule {
  RT_STRUCT(LayoutRule)
  std::string tag;  // rules with the same tag are switched together
  std::string category, layout;
  bool enabled = false;
};

// The bindings of one category for one kind of device.
struct ControllerMap {
  ControllerType device = ControllerType::Keyboard;
  std::string category, layout;
  bool userAssignable = true;
  std::vector<Binding> bindings;

  // Both throw std::runtime_error for a category, action or source that doesn't exist, and for broken text.
  static ControllerMap FromRecord(const MapRecord& record, const InputConfig& config);
  static ControllerMap FromText(std::string_view json, const InputConfig& config);
  std::string ToText(const InputConfig& config) const;
};

}  // namespace rt
