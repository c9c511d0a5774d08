#pragma once

#include "runtime/input/controller.h"

namespace rt {

// The mouse's buttons are SDL's, less one; a notch of the wheel is a tap on one of two more.
constexpr int kWheelUp = 5, kWheelDown = 6;
// A pad's six axes come first, then its buttons, both in SDL's order. Icons are found by these numbers.
constexpr int kFirstPadButton = 6;

int ElementCount(ControllerType type);
std::string ElementName(ControllerType type, int element);  // "Left Stick X"

// As maps write it, by its place: "W" is the key above "S" on every keyboard, "A" the pad's button that confirms.
std::string SourceName(ControllerType type, Source source);  // "Left Stick Up"
std::optional<Source> FindSource(ControllerType type, std::string_view name);

// As it is printed on this device: "Z" for that key on a French keyboard, "Cross" for that button on some pads.
std::string ShownName(const Controller& controller, Source source);

}  // namespace rt
