#include "characters/hero/parts/hero_sounds.h"

#include "characters/hero/parts/hero_parts.h"
#include "engine/sound/sound.h"
#include "foundation/random.h"
#include "runtime/audio/audio_source.h"

namespace rpg::gameobject {

void HeroSounds::Init() {
  m_audioSource = Sound::CreateDefaulAudioSource();
  if (!m_audioSource) return;
  m_audioSource->transform().SetParent(&m_hero.transform());
  m_audioSource->transform().SetLocalPosition({});
}

void HeroSounds::PlaySound(SoundType soundType) {
  rt::AudioClip* clip = ClipOf(soundType);
  if (!clip) return;
  if (soundType != SoundType::Steps && soundType != SoundType::Digging)
    return Sound::PlaySoundAtPoint(clip, position());

  if (!m_audioSource || m_audioSource->IsPlayingClip(clip)) return;
  m_audioSource->_Clip = clip;
  m_audioSource->_Loop = true;
  m_audioSource->Play();
}

void HeroSounds::StopSounds() {
  if (m_audioSource) m_audioSource->Stop();
}

rt::AudioClip* HeroSounds::ClipOf(SoundType soundType) const {
  switch (soundType) {
    case SoundType::Steps:
      if (m_parts.body.isOnSwamp()) return m_hero._SwampStepsSound.get();
      return (m_hero.isCarrying() || m_parts.IsIn(State::PushPull) ? m_hero._TreasureStepsSound : m_hero._StepsSound)
          .get();
    case SoundType::Damage: return GetClip(m_hero._DamageSounds);
    case SoundType::DamageBlocked: return m_hero._DamageBlockedSound.get();
    case SoundType::DrownDamage: return m_hero._DrownDamageSound.get();
    case SoundType::FireDamage: return m_hero._FireDamageSound.get();
    case SoundType::Digging: return m_hero._DiggingSound.get();
    case SoundType::Death: return m_hero._DeathSound.get();
    case SoundType::DrownDeath: return m_hero._DrownDeathSound.get();
    case SoundType::Drop: return m_hero._DropSound.get();
    case SoundType::Fall: return m_hero._FallSound.get();
    case SoundType::GetUp: return m_hero._GetUpSound.get();
    default: return nullptr;
  }
}

rt::AudioClip* HeroSounds::GetClip(const std::vector<rt::Ref<rt::AudioClip>>& clips) {
  return clips.empty() ? nullptr : clips[vald::math::Random::Default.Next(int(clips.size()))].get();
}

}  // namespace rpg::gameobject
