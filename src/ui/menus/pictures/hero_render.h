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

// Core/HeroRender: renders pictures of dressed heroes, at a place far below the scene.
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
  // Returns false, and leaves the picture unchanged, without a hero or before Init. Changes the ambient colour and
  // doesn't restore it.
  bool Render(const gameitem::Hero* hero, rt::Texture& picture);

 private:
  std::unique_ptr<rt::RenderTexture> m_renderTexture;
};

}  // namespace rpg::ui
