#pragma once

#include <span>

#include "runtime/core/math.h"

namespace rpg {

// What all of the game's shaders share.
class Shaders {
 public:
  static void Init();
  // Takes the light that fits this kind of place from the global parameters.
  static void SetShaderParams(bool dungeon, bool interior, bool storyComplete, bool gloamfen);
  static void SetAmbientColor(rt::Color color);  // after that
  // Of those who must be seen, whatever stands before them; w: 1, or 0 where there is nobody.
  static void SetHeroPlaces(std::span<const rt::Vec4> places);
  static int highlightColor();  // the number of that shader property
};

}  // namespace rpg
