#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rt {
class AudioSource;
}

namespace rpg::gameobject {

// Plays the hero's sounds. Steps and digging are loops that follow the hero, one at a time. All others play once, at
// the hero's position.
class HeroSounds : public HeroPart {
 public:
  enum class SoundType {
    None,
    Steps,
    Damage,
    DamageBlocked,
    DrownDamage,
    FireDamage,
    Digging,
    Death,
    DrownDeath,
    Drop,
    Fall,
    GetUp
  };

  using HeroPart::HeroPart;

  void Init();
  void PlaySound(SoundType soundType);  // doesn't restart a loop that is playing
  void StopSounds();

 private:
  rt::AudioClip* ClipOf(SoundType soundType) const;
  static rt::AudioClip* GetClip(const std::vector<rt::Ref<rt::AudioClip>>& clips);  // a random one

  rt::Ref<rt::AudioSource> m_audioSource;
};

}  // namespace rpg::gameobject
