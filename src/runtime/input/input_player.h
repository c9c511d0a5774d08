#pragma once

#include "runtime/input/controller_map.h"

namespace rt {

// One side of an action, read as a button.
struct ButtonState {
  bool pressed = false, wasPressed = false;  // in this frame, in the last one
  bool repeated = false;
  float secondsToRepeat = 0;  // seconds

  bool down() const { return pressed && !wasPressed; }
  bool up() const { return wasPressed && !pressed; }
  void Advance(float strength, float seconds);
};

struct ActionState {
  float value = 0;  // -1 to 1
  ButtonState positive, negative;

  const ButtonState& side(bool isNegative) const { return isNegative ? negative : positive; }
};

// A player with controllers, and maps of its own for each of them. Several players may hold the same controller.
class InputPlayer {
 public:
  // `defaults` are the maps that a controller starts with; they outlive the player.
  InputPlayer(int id, std::string name, std::size_t actionCount, const std::vector<ControllerMap>& defaults);

  const int id;
  const std::string name;
  bool playing = false;  // for the game to set and read: input works the same either way

  // --- actions
  const ActionState& state(int action) const { return action < 0 ? kInactive : m_states[std::size_t(action)]; }
  std::vector<Controller*> ControllersTriggering(int action) const;  // the controllers that trigger the action now
  void Advance(float seconds);                                       // reads the controllers: once a frame
  // Ignores the keys and buttons that are pressed for it, in all actions, until they are released.
  void ConsumePress(int action);

  // --- controllers
  struct ControllerMaps {
    Controller* controller;
    std::vector<ControllerMap> maps;
  };
  const std::vector<ControllerMaps>& controllers() const { return m_controllers; }
  bool Has(const Controller& controller) const { return maps(controller) != nullptr; }
  Controller* LastUsedController(ControllerType type) const;  // else the first; null when it holds none
  void Add(Controller& controller);
  void Remove(const Controller& controller);
  void RemoveAll(ControllerType type);

  // --- maps
  std::vector<ControllerMap>* maps(const Controller& controller);  // null for a controller that it doesn't hold
  const std::vector<ControllerMap>* maps(const Controller& controller) const;
  void LoadDefaultMaps(ControllerType type);
  void SetMapsEnabled(std::string_view category, bool enabled);  // also for controllers that the player gets later
  std::vector<LayoutRule> layoutRules;                           // if two apply to a category, the first one counts

 private:
  static constexpr ActionState kInactive{};
  bool IsInUse(const ControllerMap& map) const;
  std::vector<ControllerMap> DefaultsFor(ControllerType type) const;

  const std::vector<ControllerMap>* m_defaultMaps;
  std::vector<ControllerMaps> m_controllers;
  std::vector<std::string> m_disabled;            // categories
  std::vector<ActionState> m_states;              // by action
  std::vector<std::array<float, 2>> m_strengths;  // by action: the strengths of its positive and its negative side
};

}  // namespace rt
