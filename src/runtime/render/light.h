#pragma once

#include "runtime/scene/component.h"
#include "runtime/scene/resources.h"

namespace rt {

// Lights its surroundings, together with the light slots that the game fills itself (rt::Lighting).
class Light : public Component {
  RT_CLASS(Light, Component)
 public:
  Color _Color{1, 1, 1, 1};
  float _Intensity = 1;
  float _Range = 10;   // 0: a sun, which shines along the object's forward axis
  float _Flicker = 0;  // how strongly its brightness flickers, 0 to 1

  Color emittedColor() const;  // colour and brightness, now
};

// The game's lighting settings, from "Shaders/lighting" in its content.
class Lighting : public Asset {
  RT_CLASS(Lighting, Asset)
 public:
  // The names of the shader parameters with which the game controls the light; all but the last are global.
  struct Names {
    RT_STRUCT(Names)
    // Two lists of vectors, and how many entries are in use. A place's w is 1 / range². With w = 0 the light is a sun,
    // and the place is the direction towards it.
    std::string slotPlaces, slotColors, slotCount;
    std::string ambient, brightest, outline;  // these override the values below
    std::string highlight;                    // a colour that is added to the surface's own colour
  };
  Names names;

  Color ambient{0.4f, 0.4f, 0.4f, 1};
  float brightest = 4;  // all lights together make nothing brighter than this
  float outline = 0;    // width of outlines, as a share of the picture's height
  float shadow = 1;     // how dark the sun's shadows are, 0 to 1
  // The default sun, for scenes that have no sun and for which nobody has set an ambient colour. In scenes with an
  // ambient colour but no sun, faint shadows still fall away from `toSun`.
  Color daylight{0.6f, 0.6f, 0.6f, 1};
  Vec3 toSun{-0.4f, 1, -0.5f};

  static const Lighting& current();
};

}  // namespace rt
