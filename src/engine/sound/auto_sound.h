#pragma once

#include "runtime/audio/audio_source.h"

// A 3D sound. Its object is destroyed when the sound has ended, unless it loops or is kept alive.
class AutoSound : public rt::Component {
  RT_CLASS(AutoSound, rt::Component)
 public:
  rt::Ref<rt::AudioSource> _AudioSource;  // null: the one on the same object

  // Call it once; before that, nothing else has an effect. Without a group the source keeps its own.
  void Init(rt::AudioClip* clip, rt::Vec3 position, float delay, float volume, bool loop, rt::AudioGroup* group,
            bool keepAlive);
  void Play();  // from the beginning
  void Stop();
  void Fade(float duration);  // fades out in game time, then stops; its object is destroyed unless it is kept alive

  void OnEnable() override;

 private:
  rt::Routine FadeOut(float duration);

  rt::Ref<rt::AudioSource> m_audioSource;
  rt::RoutineHandle m_fade;
  bool m_keepAlive = false;
};
