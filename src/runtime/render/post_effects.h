#pragma once

#include "runtime/scene/component.h"

namespace rt {

// Post-processing for the camera on the same object.
class PostEffects : public Component {
  RT_CLASS(PostEffects, Component)
 public:
  struct Grading {
    RT_STRUCT(Grading)
    bool enabled = true;
    float saturation = 1.08f, contrast = 1.04f;
    float vignette = 0.25f;  // how much darker the corners are
    Color tint{1, 1, 1, 1};
  };
  struct Bloom {
    RT_STRUCT(Bloom)
    bool enabled = true;
    float threshold = 0.88f;  // things brighter than this glow
    float intensity = 0.7f;
  };
  std::optional<Grading> _Grading;
  std::optional<Bloom> _Bloom;
};

}  // namespace rt
