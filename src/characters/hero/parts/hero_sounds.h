#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rt {
class AudioSource;
}

namespace rpg::gameobject {

// Steps and digging are loops that follow the hero, one at a time. All else is heard once, where it stands.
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
  void PlaySound(SoundType soundType);  // a loop that plays goes on
  void StopSounds();

 private:
  rt::AudioClip* ClipOf(SoundType soundType) const;
  static rt::AudioClip* GetClip(const std::vector<rt::Ref<rt::AudioClip>>& clips);  // by chance

  rt::Ref<rt::AudioSource> m_audioSource;
};

}  // namespace rpg::gameobject
