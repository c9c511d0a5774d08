/*
 * Dresses and poses an avatar, renders it into a texture that is kept between calls, and copies
 * the pixels to the caller's picture. Init makes that texture, so Render returns false before it
 * and again after Deinit.
 */
#include "ui/menus/pictures/hero_render.h"

#include "characters/hero/hero_avatar.h"
#include "foundation/log.h"
#include "levels/shaders.h"
#include "runtime/anim/clip_player.h"
#include "runtime/render/camera.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rpg::ui::HeroRender) {
  RT_EDITOR(_Camera, _HeroAvatar, _HeroAnimation, _Ambient, _AmbientMultiplier);
}

namespace rpg::ui {

// A second call keeps the first texture; another size needs Deinit before it.
void HeroRender::Init(int textureSize) {
  if (!m_renderTexture) m_renderTexture = rt::RenderTexture::Make(textureSize, textureSize);
}

bool HeroRender::Render(const gameitem::Hero* hero, rt::Texture& picture) {
  if (!hero || !m_renderTexture) return false;
  bool drawn = false;
  try {
    _HeroAvatar->object().SetActive(true);
    _HeroAvatar->Setup(hero);
    _HeroAnimation->Sample();
    const float m = _AmbientMultiplier;
    Shaders::SetAmbientColor({_Ambient.r * m, _Ambient.g * m, _Ambient.b * m, _Ambient.a * m});
    _Camera->_Aspect = 1;
    _Camera->_Target = m_renderTexture.get();
    _Camera->Render();
    picture.ReadFrom(*m_renderTexture, 0, 0, m_renderTexture->width(), m_renderTexture->height());
    picture.clamp = picture.mipmaps = true;
    picture.Upload(false);
    drawn = true;
  } catch (const std::exception&) {
    vald::LOG::Exception("HeroRender.Render:");
  }
  // Reached after an exception too, so that the avatar doesn't stay active; `drawn` is still false
  // then.
  _HeroAvatar->object().SetActive(false);
  return drawn;
}

}  // namespace rpg::ui
