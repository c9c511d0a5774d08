#include "engine/effects/auto_effect.h"

#include "runtime/anim/clip_player.h"
#include "runtime/audio/audio_source.h"
#include "runtime/core/clock.h"
#include "runtime/core/peer.h"
#include "runtime/render/particle_system.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(AutoEffect) {
  RT_EDITOR(_DestroyDelay, _AutoUpdate);
}

static rt::PerPeer<rt::Ref<rt::AudioGroup>> s_audioMixerGroup;

static AutoEffect* Activate(AutoEffect* effect) {
  if (effect && !effect->object().activeSelf()) effect->object().SetActive(true);
  return effect;
}

AutoEffect* AutoEffect::Create(const rt::Ref<AutoEffect>& autoEffect, const rt::Ref<rt::Transform>& transform,
                               const rt::Ref<rt::Transform>& parent) {
  if (!autoEffect) return nullptr;
  const rt::Transform& place = autoEffect->GetT(transform);
  return Create(autoEffect, place.position(), place.rotation(), parent);
}

AutoEffect* AutoEffect::Create(const rt::Ref<AutoEffect>& autoEffect, rt::Vec3 pos, rt::Quat rot,
                               const rt::Ref<rt::Transform>& parent) {
  return autoEffect ? Activate(rt::World::current().Copy(*autoEffect, pos, rot, parent.get())) : nullptr;
}

AutoEffect* AutoEffect::CreateParented(const rt::Ref<AutoEffect>& autoEffect, const rt::Ref<rt::Transform>& parent) {
  return autoEffect ? Activate(rt::World::current().Copy(*autoEffect, parent.get())) : nullptr;
}

rt::AudioGroup* AutoEffect::audioMixerGroup() {
  return s_audioMixerGroup->get();
}

void AutoEffect::SetAudioMixerGroup(rt::AudioGroup* group) {
  *s_audioMixerGroup = group;
}

rt::Transform& AutoEffect::GetT(const rt::Ref<rt::Transform>& t) const {
  return t ? *t : transform();
}

void AutoEffect::OnCreate() {
  m_delay = _DestroyDelay;
  if (m_delay <= 0 || _AutoUpdate) Measure();
  if (!_AutoUpdate) rt::Destroy(&object(), m_delay);
}

void AutoEffect::Measure() {
  for (auto* system : object().GetAllInChildren<rt::ParticleSystem>(false)) {
    UpdateDelay(system->_StartDelay + system->_Duration + system->_Lifetime, m_delay);
    if (_AutoUpdate) m_particles.emplace_back(system);
  }
  for (auto* player : object().GetAllInChildren<rt::ClipPlayer>(false))
    if (player->_PlayAutomatically && player->_Clip) UpdateDelay(player->_Clip->length, m_delay);
  for (auto* source : object().GetAllInChildren<rt::AudioSource>(false)) {
    if (!source->_Clip) continue;
    if (!source->_Group) source->_Group = audioMixerGroup();
    UpdateDelay(source->_Clip->length(), m_delay);
  }
  if (m_delay <= 0) m_delay = 1;
}

void AutoEffect::OnUpdate() {
  if (!_AutoUpdate) return;
  float dt = rt::Clock::current().unscaledDelta;
  m_time += dt;
  for (auto& system : m_particles)
    if (system) system->Advance(dt);
  if (m_time >= m_delay) rt::Destroy(&object());
}
