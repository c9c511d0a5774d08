#pragma once

#include "stage/lights/object_highlighter.h"

namespace rt {
class AudioClip;
}

namespace rpg::gameobject {

// How a thing that is no creature shows that it has been hit.
class DamageFlash {
 public:
  void Init(const std::vector<rt::Ref<rt::Renderer>>& renderers);
  void Show(rt::AudioClip* sound, rt::Vec3 position);
  void Update() { m_highlighter.Update(); }

 private:
  ObjectHighlighter m_highlighter;
};

}  // namespace rpg::gameobject
