#include "stage/auto_effect_rpg.h"

#include "data/localization.h"
#include "engine/sound/sound.h"
#include "engine/space/layers.h"
#include "runtime/anim/clip_player.h"
#include "runtime/audio/audio_source.h"
#include "runtime/render/particle_system.h"
#include "runtime/scene/world.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"
#include "stage/gameplay_base.h"

RT_DESCRIBE(rpg::AutoEffectRPG) {
  RT_EDITOR(_DestroyDelay, _IgnoreRotation);
}

RT_DESCRIBE(rpg::ExperienceEffect) {
  RT_EDITOR(_UI, _ExperienceText);
}

namespace rpg {

AutoEffectRPG* AutoEffectRPG::Create(const rt::Ref<AutoEffectRPG>& effect, rt::Vec3 position, rt::Quat rotation) {
  return effect ? rt::World::current().Copy(*effect, position, effect->_IgnoreRotation ? rt::Quat() : rotation)
                : nullptr;
}

AutoEffectRPG* AutoEffectRPG::Create(const rt::Ref<AutoEffectRPG>& effect, const rt::Ref<rt::Transform>& transform) {
  return transform ? Create(effect, transform->position(), transform->rotation()) : nullptr;
}

void AutoEffectRPG::OnSetGameplay() {
  float lifetime = _DestroyDelay > 0 ? _DestroyDelay : MeasureLifetime();
  Localization::LocalizeUI(&object());
  ProcessUI(transform());
  rt::Destroy(&object(), lifetime);
}

float AutoEffectRPG::MeasureLifetime() const {
  float delay = 0;
  for (auto* system : object().GetAllInChildren<rt::ParticleSystem>(false)) UpdateDelay(system->_Duration, delay);
  for (auto* player : object().GetAllInChildren<rt::ClipPlayer>(false))
    if (player->_PlayAutomatically && player->_Clip) UpdateDelay(player->_Clip->length, delay);
  for (auto* source : object().GetAllInChildren<rt::AudioSource>(false)) {
    source->_Group = Sound::soundsGroup();
    if (source->_PlayOnActivation && source->_Clip) UpdateDelay(source->_Clip->length(), delay);
  }
  return delay > 0 ? delay : 1;
}

void AutoEffectRPG::ProcessUI(rt::Transform& t) {
  for (std::size_t i = t.childCount(); i-- > 0;) {
    rt::Transform& child = t.child(i);
    if (auto* label = child.Get<rt::Rect>(); label && child.object().layer() == Layers::ui()) {
      child.SetForward(rt::kForward);
      if (gameplay()->InitWorldUI(label)) {
        m_uiObjects.emplace_back(&child.object());
        continue;
      }
    }
    ProcessUI(child);
  }
}

void AutoEffectRPG::OnDestroy() {
  for (auto& label : m_uiObjects) rt::Destroy(label.get());
  GameplayObject::OnDestroy();
}

ExperienceEffect* ExperienceEffect::Create(int experience, const rt::Ref<ExperienceEffect>& effect,
                                           const rt::Ref<rt::Transform>& transform) {
  auto* made = dynamic_cast<ExperienceEffect*>(AutoEffectRPG::Create(effect.get(), transform));
  if (made) made->m_experience = experience;
  return made;
}

void ExperienceEffect::OnSetGameplay() {
  AutoEffectRPG::OnSetGameplay();
  if (_ExperienceText && m_experience > 0) _ExperienceText->SetText(std::to_string(m_experience));
  if (auto* canvas = _UI ? _UI->object().GetInChildren<rt::Canvas>() : nullptr)
    ++canvas->_Order;  // puts the label over the other signs
}

}  // namespace rpg
