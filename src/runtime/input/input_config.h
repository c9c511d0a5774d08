#pragma once

#include "runtime/input/controller_map.h"
#include "runtime/scene/component.h"

namespace rt {

// Something that a player can do: a button, or an axis whose two sides have names of their own.
struct InputAction {
  RT_STRUCT(InputAction)
  std::string name;
  std::string positive, negative;
  bool isProtected = false;  // no other action may take its keys
};

// Maps are switched on and off by category.
struct MapCategory {
  RT_STRUCT(MapCategory)
  std::string name;
  bool userAssignable = true;
  std::vector<std::string> heardWith;  // other categories that work at the same time: no key may be in both
};

struct PlayerConfig {
  RT_STRUCT(PlayerConfig)
  std::string name;
  bool keyboard = false, mouse = false;
  std::vector<LayoutRule> layoutRules;
};

// The players, the actions and their default bindings. The ids of players and actions are their places in the lists.
struct InputConfig {
  RT_STRUCT(InputConfig)
  std::vector<PlayerConfig> players;
  std::vector<InputAction> actions;
  std::vector<MapCategory> categories;
  std::vector<MapRecord> maps;

  // The action of this name, else the first with a side of this name. -1 when there is none.
  int FindAction(std::string_view name) const;
  Direction DirectionOf(int action, std::string_view name) const;  // the side of this name, else the whole
  const MapCategory* FindCategory(std::string_view name) const;
};

// Starts the peer's input mapping when it is created.
class InputManager : public Component {
  RT_CLASS(InputManager, Component)
 public:
  InputConfig _Config;
  void OnCreate() override;
};

}  // namespace rt
