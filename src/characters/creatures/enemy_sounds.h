#pragma once

#include "runtime/scene/component.h"

namespace rt {
class AudioClip;
class AudioSource;
}  // namespace rt

namespace rpg::gameobject {

// The sounds of a creature: for each occasion some clips, of which a random one plays.
class EnemySounds : public rt::Component {
  RT_CLASS(EnemySounds, rt::Component)
 public:
  // The values are sent to other peers.
  // clang-format off
  enum class SoundType {
    None, Idle, RangeAttack, Melee, BattleCry, Damage, Death, WinCry, Cast, Activation, Melee2, RangeAttack2
  };
  // clang-format on
  RT_NESTED_ENUM(SoundType, None, Idle, RangeAttack, Melee, BattleCry, Damage, Death, WinCry, Cast, Activation, Melee2,
                 RangeAttack2)
  using Clips = std::vector<rt::Ref<rt::AudioClip>>;

  rt::Ref<rt::AudioSource> _CustomAudioSource;  // a template; null: the game's default source
  Clips _Activation, _Idle, _BattleCry, _WinCry, _Cast, _RangeAttack, _RangeAttack2, _Melee, _Melee2, _Damage, _Death;

  rt::AudioSource* audioSource() const;
  rt::AudioClip* GetSound(SoundType soundType) const;

  // False when there is nothing to play.
  bool Play(SoundType soundType) { return Play(GetSound(soundType)); }
  bool Play(rt::AudioClip* clip);
  bool PlayLooped(SoundType soundType);
  void Stop();  // stops the loop

  void OnCreate() override;

 private:
  rt::Ref<rt::AudioSource> m_audio;
};

}  // namespace rpg::gameobject
