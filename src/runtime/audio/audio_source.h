#pragma once

#include "runtime/audio/audio_clip.h"
#include "runtime/audio/audio_mixer.h"
#include "runtime/scene/component.h"

namespace rt {

// Plays a clip, and any number of one-shots beside it. Whether and where they play depends on the unscaled clock alone:
// also without a sound card, and at time scale 0. All of them end when the source is disabled or its object
// deactivated.
class AudioSource : public Component {
  RT_CLASS(AudioSource, Component)
 public:
  // Changes to these count from the next Play on
  Ref<AudioClip> _Clip;
  bool _Loop = false;
  bool _PlayOnActivation = true;

  // Changes to these are heard at once
  float _Volume = 1;  // 0 to 1
  Ref<AudioGroup> _Group;
  int _Priority = 128;       // where too many sounds play at once, the smallest numbers are heard
  bool _Positional = false;  // 3D sound, from the object's position; otherwise equally loud everywhere
  float _NearDistance = 2;   // full volume up to here
  float _FarDistance = 25;   // silence from here on

  // Plays _Clip from its beginning, and stops what Play started before. Returns false without a clip, and while the
  // source is disabled or inactive.
  bool Play() { return PlayDelayed(0); }
  bool PlayDelayed(float seconds);
  void Stop() { m_sound = {}; }                           // one-shots play on to their end
  bool isPlaying() const { return m_sound.isPlaying(); }  // true also during the delay; one-shots don't count
  bool IsPlayingClip(const AudioClip* clip) const { return isPlaying() && m_sound.clip == clip; }
  float playPosition() const { return m_sound.position(); }  // seconds; a clip that has run out stays at its end

  bool PlayOneShot(AudioClip* clip);  // false as for Play

  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class Audio;
  struct Sound {
    Ref<AudioClip> clip;
    double start = 0;  // on the unscaled clock
    bool loop = false;
    std::uint64_t id = 0;  // serial number among the peer's sounds

    double elapsed() const;  // below 0 during the delay
    bool isPlaying() const;
    float position() const;
  };
  static Sound NewSound(AudioClip* clip, float delay, bool loop);
  bool canPlay() const;
  float GainAt(float distance) const;

  Sound m_sound;
  std::vector<Sound> m_oneShots;
};

// The listener: positional sounds are heard from its object's position; without one, from the world's origin. Only one
// should be active.
class AudioListener : public Component {
  RT_CLASS(AudioListener, Component)
 public:
  static AudioListener* current();  // the oldest that is running

  void OnEnable() override;
};

}  // namespace rt
