#pragma once

#include "runtime/core/type.h"

class AutoSound;
namespace rt {
class AudioClip;
class AudioGroup;
class AudioMixer;
class AudioSource;
class SceneObject;
}  // namespace rt

namespace rpg {

enum class Sound3DRange { Default, Near, Far };  // how far the sound carries
RT_ENUM(Sound3DRange, Default, Near, Far)

// Volumes, the listener, and sounds that end by themselves. A null clip plays nothing.
class Sound {
 public:
  // The templates that 3D sounds are copied from, by their range: objects with an AutoSound. The global parameters name
  // them.
  struct Templates {
    rt::Ref<rt::SceneObject> default3D, near3D, far3D;
  };
  static void Init(rt::AudioMixer* mixer, Templates templates);
  static rt::AudioGroup* soundsGroup();
  static rt::AudioGroup* musicGroup();

  // Volumes run from 0 to 1, as on a slider; the mixer counts decibels, from -80 to 0.
  static float soundVolume() { return GetVolume("sound_volume"); }
  static float musicVolume() { return GetVolume("music_volume"); }
  static void SetSoundVolume(float volume) { SetVolume("sound_volume", volume); }
  static void SetMusicVolume(float volume) { SetVolume("music_volume", volume); }
  static float GetVolume(std::string_view paramName);
  static void SetVolume(std::string_view paramName, float volume);
  static float ToDb(float v);
  static float FromDb(float db);

  // Ducking, on top of those volumes: lowers the music near a fight, silences it under a fanfare, and lowers everything
  // else in a dialogue.
  static void UpdateDucking(bool inDialogue, float dt);  // call it every frame, with the unscaled step
  static void OnHitLanded(rt::Vec3 place);               // call it when a hit lands at `place`

  static void SetListenerPos(rt::Vec3 pos, rt::Quat rot);

  static AutoSound* PlaySoundAtPoint(rt::AudioClip* clip, rt::Vec3 position, float delay, bool loop, Sound3DRange range,
                                     bool keepAlive);
  static void PlaySoundAtPoint(rt::AudioClip* clip, rt::Vec3 position, Sound3DRange range = Sound3DRange::Default);
  static void PlaySoundAtPoint(rt::AudioClip* clip, rt::Vec3 position, bool loop);
  static void Play2DSound(rt::AudioClip* clip);  // a score is played as a fanfare
  // Plays a short piece of music. Silences the other music meanwhile, which is in another key, and ends the previous
  // fanfare.
  static void PlayFanfare(rt::AudioClip* clip, float delay);
  static rt::AudioSource* CreateDefaulAudioSource();  // on a new object of the scene, which the caller owns
};

}  // namespace rpg
