#pragma once

#include <span>

#include "runtime/core/math.h"

namespace rpg {

// Parameters that all of the game's shaders share.
class Shaders {
 public:
  static void Init();
  // Takes the light that fits this kind of place from the global parameters.
  static void SetShaderParams(bool dungeon, bool interior, bool storyComplete, bool gloamfen);
  static void SetAmbientColor(rt::Color color);  // call it after SetShaderParams, which sets this colour, too
  // The places of heroes whom scenery mustn't hide: there shaders cut walls low. w is 1, or 0 for an unused place.
  static void SetHeroPlaces(std::span<const rt::Vec4> places);
  static int highlightColor();  // the id of the shader property "_HighlightColor"
};

}  // namespace rpg
