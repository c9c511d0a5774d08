#pragma once

#include "runtime/scene/component.h"

namespace rt {
class AudioGroup;
class ParticleSystem;
}  // namespace rt

// The root of an effect: its object goes when the particles, clips and sounds below it are over.
class AutoEffect : public rt::Component {
  RT_CLASS(AutoEffect, rt::Component)
 public:
  float _DestroyDelay = 0;   // seconds; 0: as long as what it holds
  bool _AutoUpdate = false;  // lives by real time, also in a pause, and at least as long as what it holds

  // An active copy of a template, or none without one. It stands where `transform` does, or else the template.
  static AutoEffect* Create(const rt::Ref<AutoEffect>& autoEffect, const rt::Ref<rt::Transform>& transform = {},
                            const rt::Ref<rt::Transform>& parent = {});
  static AutoEffect* Create(const rt::Ref<AutoEffect>& autoEffect, rt::Vec3 pos, rt::Quat rot,
                            const rt::Ref<rt::Transform>& parent = {});
  // The template's place counts from the parent.
  static AutoEffect* CreateParented(const rt::Ref<AutoEffect>& autoEffect, const rt::Ref<rt::Transform>& parent);

  static rt::AudioGroup* audioMixerGroup();  // for the sounds of effects that name none
  static void SetAudioMixerGroup(rt::AudioGroup* group);

  float destroyDelay() const { return m_delay; }

  void OnCreate() override;
  void OnUpdate() override;

 private:
  rt::Transform& GetT(const rt::Ref<rt::Transform>& t) const;
  static void UpdateDelay(float newDelay, float& delay) { delay = std::max(delay, newDelay); }
  void Measure();

  float m_delay = 0, m_time = 0;
  std::vector<rt::Ref<rt::ParticleSystem>> m_particles;  // that it moves itself
};
