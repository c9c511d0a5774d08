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
  float _Flicker = 0;  // how much of its brightness comes and goes, 0 to 1

  Color shine() const;  // colour and brightness, now
};

// How a game lights its pictures: content's "Shaders/lighting".
class Lighting : public Asset {
  RT_CLASS(Lighting, Asset)
 public:
  // The names of the shader parameters by which the game steers the light; all but the last are global.
  struct Names {
    RT_STRUCT(Names)
    // Two lists of vectors and how many of them count. A place's w is 1 / range², or 0 for a sun, which shines from
    // where that place lies as seen from the world's origin.
    std::string slotPlaces, slotColors, slotCount;
    std::string ambient, brightest, outline;  // in place of the values below
    std::string highlight;                    // a colour that is added to a surface's
  };
  Names names;

  Color ambient{0.4f, 0.4f, 0.4f, 1};
  float brightest = 4;  // what all light together can't exceed
  float outline = 0;    // as a share of the picture's height
  float shadow = 1;     // how much of the sun is kept out, 0 to 1
  // The sun of scenes for which nobody has set a light or an ambient colour. Without any sun, faint shadows still fall
  // this way.
  Color daylight{0.6f, 0.6f, 0.6f, 1};
  Vec3 toSun{-0.4f, 1, -0.5f};

  static const Lighting& current();
};

}  // namespace rt
