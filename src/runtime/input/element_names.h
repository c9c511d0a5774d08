#pragma once

#include "runtime/input/controller.h"

namespace rt {

// Mouse buttons have SDL's numbers, minus one. Each notch of the wheel is a short press of one of two further buttons.
constexpr int kWheelUp = 5, kWheelDown = 6;
// A pad's six axes come first, then its buttons, both in SDL's order. Icons are found by these numbers.
constexpr int kFirstTrigger = 4, kFirstPadButton = 6;

int ElementCount(ControllerType type);
std::string ElementName(ControllerType type, int element);  // "Left Stick X"

// The name of a key or button in controller maps, by its position: "W" is the key above "S" on every keyboard, "A" the
// gamepad's button that confirms.
std::string SourceName(ControllerType type, Source source);  // "Left Stick Up"
std::optional<Source> FindSource(ControllerType type, std::string_view name);

// The label that is printed on this device: "Z" for that key on a French keyboard, "Cross" for that button on some
// gamepads.
std::string PrintedLabelOf(const Controller& controller, Source source);
// The same for a key, by its scan code. The key codes are those that the keyboard's layout gives to it and to the D.
std::string KeyLabel(int key, int keycode, int keycodeOfD);

}  // namespace rt
