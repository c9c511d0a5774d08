/*
 * Turns emission on and off, spawns short-lived copies of particle templates, and drives particle
 * systems by hand in unscaled time. The updater collects its systems once in OnCreate, and
 * OnUpdate then advances them until the longest duration has passed. Play rewinds both the systems
 * and the shared clock.
 */
#include "engine/effects/particles.h"

#include "foundation/log.h"
#include "runtime/core/clock.h"
#include "runtime/render/particle_system.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(vald::utils::ParticlesUpdater) {
  RT_CALL(Play);
}

namespace vald {

void Particles::EnableEmitParticles(const rt::Ref<rt::ParticleSystem>& ps) {
  if (ps) ps->_Emitting = true;
}

void Particles::DisableEmitParticles(const rt::Ref<rt::ParticleSystem>& ps) {
  if (ps) ps->_Emitting = false;
}

void Particles::InstantiateParticles(const rt::Ref<rt::SceneObject>& particles, rt::Vec3 pos) {
  rt::SceneObject* copy = particles ? rt::World::current().Copy(*particles, pos, rt::Quat()) : nullptr;
  if (!copy) return;
  auto* system = copy->GetInChildren<rt::ParticleSystem>();
  if (!system) LOG::ErrorF("unable to find particle system in {0}", copy->name());
  // Without a particle system the delay is 0, so a faulty template doesn't leave its copy behind.
  rt::Destroy(copy, system ? system->_Duration : 0);
}

namespace utils {

void ParticlesUpdater::OnCreate() {
  for (auto* system : object().GetAllInChildren<rt::ParticleSystem>(false)) {
    m_particles.emplace_back(system);
    m_isPlaying |= system->_PlayOnActivation;
    m_looped |= system->_Loop;
    m_duration = std::max(m_duration, system->_Duration);
  }
}

void ParticlesUpdater::Play() {
  for (auto& system : m_particles)
    if (system) system->Restart();
  m_time = 0;
  m_isPlaying = !m_particles.empty();
}

void ParticlesUpdater::OnUpdate() {
  if (!m_isPlaying) return;
  float dt = rt::Clock::current().unscaledDelta;
  m_time += dt;
  for (auto& system : m_particles)
    if (system) system->Advance(dt);  // without children: the list contains them, too
  // One looped system keeps the whole list running. Otherwise the longest decides: with durations
  // of 1 and 3 seconds, updates end once m_time reaches 3.
  m_isPlaying = m_looped || m_time < m_duration;
}

}  // namespace utils
}  // namespace vald
