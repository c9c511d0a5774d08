#pragma once

#include "runtime/scene/component.h"

namespace rt {

// Lights its surroundings. A game that fills the light slots itself ("_LightsPos", "_LightsColor") may mix both.
class Light : public Component {
  RT_CLASS(Light, Component)
 public:
  Color _Color{1, 1, 1, 1};
  float _Intensity = 1;
  float _Range = 10;  // 0: everywhere, like the sun
};

// What is done to the finished picture of the camera on the same object.
class PostEffects : public Component {
  RT_CLASS(PostEffects, Component)
 public:
  struct Grading {
    RT_STRUCT(Grading)
    bool enabled = true;
    float saturation = 1.1f, contrast = 1.05f, exposure = 1;
    float vignette = 0.25f;  // how much darker the corners are
    Color tint{1, 1, 1, 1};
  };
  struct Bloom {
    RT_STRUCT(Bloom)
    bool enabled = true;
    float threshold = 0.8f;  // brightness from which on things shine
    float intensity = 0.6f;
  };
  std::optional<Grading> _Grading;
  std::optional<Bloom> _Bloom;
};

}  // namespace rt
