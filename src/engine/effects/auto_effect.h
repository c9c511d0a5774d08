#pragma once

#include "runtime/scene/component.h"

namespace rt {
class AudioGroup;
class ParticleSystem;
}  // namespace rt

// The root of an effect. Its object is destroyed when the particles, clips and sounds below it have ended.
class AutoEffect : public rt::Component {
  RT_CLASS(AutoEffect, rt::Component)
 public:
  float _DestroyDelay = 0;   // seconds; 0: as long as its longest particles, clip or sound
  bool _AutoUpdate = false;  // runs in unscaled time, also in a pause, and at least as long as its longest child

  // Creates an active copy of a template at `transform`, or where the template stands when that is null. Null without a
  // template.
  static AutoEffect* Create(const rt::Ref<AutoEffect>& autoEffect, const rt::Ref<rt::Transform>& transform = {},
                            const rt::Ref<rt::Transform>& parent = {});
  static AutoEffect* Create(const rt::Ref<AutoEffect>& autoEffect, rt::Vec3 pos, rt::Quat rot,
                            const rt::Ref<rt::Transform>& parent = {});
  // Here the position of the template is relative to the parent.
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
  // the particle systems that this component advances itself, with _AutoUpdate
  std::vector<rt::Ref<rt::ParticleSystem>> m_particles;
};
