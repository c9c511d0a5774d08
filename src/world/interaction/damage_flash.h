#pragma once

#include "stage/lights/object_highlighter.h"

namespace rt {
class AudioClip;
}

namespace rpg::gameobject {

// Highlight and sound with which an object that is no creature shows a hit.
class DamageFlash {
 public:
  void Init(const std::vector<rt::Ref<rt::Renderer>>& renderers);
  void Show(rt::AudioClip* sound, rt::Vec3 position);
  void Update() { m_highlighter.Update(); }

 private:
  ObjectHighlighter m_highlighter;
};

}  // namespace rpg::gameobject
