#pragma once

#include "runtime/scene/component.h"

namespace rt {
class ParticleSystem;
}

namespace vald {

// Null arguments are ignored.
class Particles {
 public:
  static void EnableEmitParticles(const rt::Ref<rt::ParticleSystem>& ps);
  static void DisableEmitParticles(const rt::Ref<rt::ParticleSystem>& ps);

  // Creates a copy of a template, which is destroyed after the duration of its first particle system.
  static void InstantiateParticles(const rt::Ref<rt::SceneObject>& particles, rt::Vec3 pos);
  static void EmitParticles(const rt::Ref<rt::SceneObject>& particles, rt::Vec3 pos) {
    InstantiateParticles(particles, pos);
  }
};

namespace utils {

// Advances the particle systems on its object and below in unscaled time, so that they run on in a pause.
class ParticlesUpdater : public rt::Component {
  RT_CLASS(ParticlesUpdater, rt::Component)
 public:
  void Play();  // restarts all of them

  void OnCreate() override;
  void OnUpdate() override;

 private:
  std::vector<rt::Ref<rt::ParticleSystem>> m_particles;
  bool m_looped = false, m_isPlaying = false;
  float m_duration = 0, m_time = 0;
};

}  // namespace utils
}  // namespace vald
