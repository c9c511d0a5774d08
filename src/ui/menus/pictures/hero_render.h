#pragma once

#include <memory>

#include "runtime/render/texture.h"
#include "runtime/scene/component.h"

namespace rt {
class Camera;
class ClipPlayer;
}  // namespace rt

namespace rpg::gameitem {
class Hero;
}
namespace rpg::gameobject {
class HeroAvatar;
}

namespace rpg::ui {

// Core/HeroRender: takes pictures of dressed heroes, far below the scene.
class HeroRender : public rt::Component {
  RT_CLASS(HeroRender, rt::Component)
 public:
  rt::Ref<rt::Camera> _Camera;
  rt::Ref<gameobject::HeroAvatar> _HeroAvatar;  // inactive between pictures
  rt::Ref<rt::ClipPlayer> _HeroAnimation;
  rt::Color _Ambient{1, 1, 1, 1};
  float _AmbientMultiplier = 1;

  void Init(int textureSize);  // once
  void Deinit() { m_renderTexture.reset(); }
  // False, with the picture as it was, without a hero or before Init. It leaves the ambient colour at its own.
  bool Render(const gameitem::Hero* hero, rt::Texture& picture);

 private:
  std::unique_ptr<rt::RenderTexture> m_renderTexture;
};

}  // namespace rpg::ui
