#pragma once

#include "runtime/scene/component.h"

namespace rt {
class ParticleSystem;
}

namespace vald {

// What is missing is passed over.
class Particles {
 public:
  static void EnableEmitParticles(const rt::Ref<rt::ParticleSystem>& ps);
  static void DisableEmitParticles(const rt::Ref<rt::ParticleSystem>& ps);

  // A copy of a template that goes after the duration of its first particle system.
  static void InstantiateParticles(const rt::Ref<rt::SceneObject>& particles, rt::Vec3 pos);
  static void EmitParticles(const rt::Ref<rt::SceneObject>& particles, rt::Vec3 pos) {
    InstantiateParticles(particles, pos);
  }
};

namespace utils {

// Moves the particle systems on its object and below by real time, so that they go on in a pause.
class ParticlesUpdater : public rt::Component {
  RT_CLASS(ParticlesUpdater, rt::Component)
 public:
  void Play();  // all from the start

  void OnCreate() override;
  void OnUpdate() override;

 private:
  std::vector<rt::Ref<rt::ParticleSystem>> m_particles;
  bool m_looped = false, m_isPlaying = false;
  float m_duration = 0, m_time = 0;
};

}  // namespace utils
}  // namespace vald
