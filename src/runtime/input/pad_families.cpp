#include "runtime/input/pad_families.h"

#include <SDL2/SDL_gamecontroller.h>

namespace rt {
namespace {

struct Label {
  std::string_view element, printed;
};
constexpr Label kShapeLabels[] = {{"A", "Cross"},
                                  {"B", "Circle"},
                                  {"X", "Square"},
                                  {"Y", "Triangle"},
                                  {"Left Shoulder", "L1"},
                                  {"Right Shoulder", "R1"},
                                  {"Left Trigger", "L2"},
                                  {"Right Trigger", "R2"},
                                  {"Left Stick Button", "L3"},
                                  {"Right Stick Button", "R3"}};
constexpr Label kPlusMinusLabels[] = {{"Left Shoulder", "L"},  {"Right Shoulder", "R"}, {"Left Trigger", "ZL"},
                                      {"Right Trigger", "ZR"}, {"Back", "Minus"},       {"Start", "Plus"}};

constexpr Label kNumberedLabels[] = {
    {"Left Shoulder", "L1"}, {"Right Shoulder", "R1"}, {"Left Trigger", "L2"}, {"Right Trigger", "R2"}};

constexpr Guid kStandardized{0x04c23ab3'2b99'4404, 0xa5c4'f0df7e62938f};
// SDL has no type for the pads that are made for iOS, and lists them all under one vendor.
constexpr Guid kForIOS{0x3d919cfa'468e'49f4, 0xbce9'f6c43f2e7e62};
constexpr int kIOSVendor = 0x05ac;

struct Family {
  SDL_GameControllerType type;
  Guid guid;
  std::span<const Label> labels;
};
constexpr Family kFamilies[] = {
    {SDL_CONTROLLER_TYPE_XBOX360, {0xd74a350e'fe8b'4e9e, 0xbbcd'efff16d34115}},
    {SDL_CONTROLLER_TYPE_XBOXONE, {0x19002688'7406'4f4a, 0x8340'8d25335406c8}},
    {SDL_CONTROLLER_TYPE_PS3, {0x71dfe6c8'9e81'428f, 0xa58e'c7e664b7fbed}, kShapeLabels},
    {SDL_CONTROLLER_TYPE_PS4, {0xcd9718bf'a87a'44bc, 0x8716'60a0def28a9f}, kShapeLabels},
    {SDL_CONTROLLER_TYPE_PS5, {0xcd9718bf'a87a'44bc, 0x8716'60a0def28a9f}, kShapeLabels},
    {SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_PRO, {0x7bf3154b'9db8'4d52, 0x950f'cd0eed8a5819}, kPlusMinusLabels},
    {SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_JOYCON_PAIR, {0x521b808c'0248'4526, 0xbc10'f1d16ee76bf1}, kPlusMinusLabels},
    {SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_JOYCON_LEFT, {0x3eb01142'da0e'4a86, 0x8ae8'a15c2b1f2a04}},
    {SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_JOYCON_RIGHT, {0x605dc720'1b38'473d, 0xa459'67d5857aa6ea}},
    {SDL_CONTROLLER_TYPE_AMAZON_LUNA, kStandardized},
    {SDL_CONTROLLER_TYPE_GOOGLE_STADIA, kStandardized},
    {SDL_CONTROLLER_TYPE_NVIDIA_SHIELD, kStandardized},
    {SDL_CONTROLLER_TYPE_UNKNOWN, kForIOS, kNumberedLabels},  // PadFamily finds this row by the vendor
};

}  // namespace

Guid PadFamily(int sdlType, int vendor) {
  if (sdlType == SDL_CONTROLLER_TYPE_UNKNOWN || sdlType == SDL_CONTROLLER_TYPE_VIRTUAL)
    return vendor == kIOSVendor ? kForIOS : Guid();
  const Family* family = std::ranges::find(kFamilies, SDL_GameControllerType(sdlType), &Family::type);
  return family != std::end(kFamilies) ? family->guid : Guid();
}

std::string_view PadLabel(Guid guid, std::string_view name) {
  const Family* family = std::ranges::find(kFamilies, guid, &Family::guid);
  if (family == std::end(kFamilies)) return name;
  auto label = std::ranges::find(family->labels, name, &Label::element);
  return label != family->labels.end() ? label->printed : name;
}

}  // namespace rt
