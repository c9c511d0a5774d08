#include "runtime/input/element_names.h"

#include <SDL2/SDL_keyboard.h>

#include "runtime/input/pad_families.h"

namespace rt {
namespace {

struct Names {
  std::string_view element, positive, negative;  // only a stick's axis has sides
};

constexpr Names kMouseNames[] = {{"Left Mouse Button"}, {"Middle Mouse Button"}, {"Right Mouse Button"},
                                 {"Mouse Button 4"},    {"Mouse Button 5"},      {"Wheel Up"},
                                 {"Wheel Down"}};

// clang-format off
constexpr Names kPadNames[] = {
    {"Left Stick X", "Left Stick Right", "Left Stick Left"},    {"Left Stick Y", "Left Stick Down", "Left Stick Up"},
    {"Right Stick X", "Right Stick Right", "Right Stick Left"}, {"Right Stick Y", "Right Stick Down", "Right Stick Up"},
    {"Left Trigger"}, {"Right Trigger"},
    {"A"}, {"B"}, {"X"}, {"Y"}, {"Back"}, {"Guide"}, {"Start"},
    {"Left Stick Button"}, {"Right Stick Button"}, {"Left Shoulder"}, {"Right Shoulder"},
    {"D-Pad Up"}, {"D-Pad Down"}, {"D-Pad Left"}, {"D-Pad Right"},
    {"Extra Button"}, {"Paddle 1"}, {"Paddle 2"}, {"Paddle 3"}, {"Paddle 4"}, {"Touchpad"}};
// clang-format on

// A key's name must be unique, but two are called "Return", and some have no name: those get their number.
std::string KeyName(int key) {
  const char* name = SDL_GetScancodeName(SDL_Scancode(key));
  return *name && key != SDL_SCANCODE_RETURN2 ? name : fmt::format("Key {}", key);
}

}  // namespace

int ElementCount(ControllerType type) {
  if (type == ControllerType::Keyboard) return SDL_NUM_SCANCODES;
  return int(type == ControllerType::Mouse ? std::size(kMouseNames) : std::size(kPadNames));
}

std::string ElementName(ControllerType type, int element) {
  if (type == ControllerType::Keyboard) return KeyName(element);
  return std::string((type == ControllerType::Mouse ? kMouseNames : kPadNames)[element].element);
}

std::string SourceName(ControllerType type, Source source) {
  if (type != ControllerType::Joystick || kPadNames[source.element].positive.empty())
    return ElementName(type, source.element);
  return std::string(source.negative ? kPadNames[source.element].negative : kPadNames[source.element].positive);
}

std::optional<Source> FindSource(ControllerType type, std::string_view name) {
  for (int element = 0; element < ElementCount(type); ++element)
    for (bool negative : {false, true})
      if (SourceName(type, {element, negative}) == name) return Source{element, negative};
  return {};
}

std::string PrintedLabelOf(const Controller& controller, Source source) {
  std::string name = SourceName(controller.type, source);
  if (controller.type == ControllerType::Joystick) return std::string(PadLabel(controller.hardwareGuid, name));
  if (controller.type == ControllerType::Mouse) return name;
  return KeyLabel(source.element, SDL_GetKeyFromScancode(SDL_Scancode(source.element)),
                  SDL_GetKeyFromScancode(SDL_SCANCODE_D));
}

std::string KeyLabel(int key, int keycode, int keycodeOfD) {
  // Keyboards for other alphabets have the English letters, digits and signs as well. Hints name those, which can't be
  // mistaken: on a Russian keyboard, the F also has a letter that looks like an A. Every layout has a letter on the D.
  constexpr int kLastLatinLetter = 0x2AF;
  const bool isCharacter = key >= SDL_SCANCODE_A && key <= SDL_SCANCODE_SLASH;
  if (isCharacter && keycodeOfD > kLastLatinLetter) return KeyName(key);
  // A dead key, which only puts an accent on the next letter, has no character as its key code. These are the accents
  // that most keyboards have on these keys.
  constexpr std::pair<int, const char*> kAccents[] = {{SDL_SCANCODE_EQUALS, "\u00B4"},
                                                      {SDL_SCANCODE_GRAVE, "^"},
                                                      {SDL_SCANCODE_LEFTBRACKET, "^"},
                                                      {SDL_SCANCODE_RIGHTBRACKET, "\u00A8"},
                                                      {SDL_SCANCODE_APOSTROPHE, "\u00B4"}};
  const auto accent = std::ranges::find(kAccents, key, &std::pair<int, const char*>::first);
  if (accent != std::end(kAccents) && keycode & SDLK_SCANCODE_MASK) return accent->second;
  std::string label = SDL_GetKeyName(keycode);
  return label.empty() ? KeyName(key) : label;  // SDL knows the keyboard's layout only once there is a window
}

}  // namespace rt
