#pragma once

#include "runtime/core/math.h"

namespace rpg {

// What all of the game's shaders share.
class Shaders {
 public:
  static void Init();
  // Takes the light that fits this kind of place from the global parameters.
  static void SetShaderParams(bool dungeon, bool interior, bool storyComplete, bool gloamfen);
  static void SetAmbientColor(rt::Color color);  // after that
  static int highlightColor();                   // the number of that shader property
};

}  // namespace rpg
