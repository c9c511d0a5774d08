#include "world/interaction/damage_flash.h"

#include "data/global_params.h"
#include "engine/sound/sound.h"
#include "runtime/render/renderer.h"

namespace rpg::gameobject {

void DamageFlash::Init(const std::vector<rt::Ref<rt::Renderer>>& renderers) {
  for (auto& renderer : renderers)
    if (renderer) m_highlighter.AddHighglight(std::array{renderer.get()});
}

void DamageFlash::Show(rt::AudioClip* sound, rt::Vec3 position) {
  m_highlighter.Highlight(GlobalParams::game().damageHighlightColor, GlobalParams::game().damageHighlightDuration);
  Sound::PlaySoundAtPoint(sound, position);
}

}  // namespace rpg::gameobject
