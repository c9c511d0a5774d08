#include "characters/creatures/enemy_sounds.h"

#include "engine/sound/sound.h"
#include "foundation/random.h"
#include "runtime/audio/audio_source.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::gameobject::EnemySounds) {
  RT_EDITOR(_CustomAudioSource, _Activation, _Idle, _BattleCry, _WinCry, _Cast, _RangeAttack, _RangeAttack2, _Melee,
            _Melee2, _Damage, _Death);
}

namespace rpg::gameobject {

void EnemySounds::OnCreate() {
  m_audio = _CustomAudioSource ? rt::World::current().Copy(*_CustomAudioSource) : Sound::CreateDefaulAudioSource();
  if (!m_audio) return;
  m_audio->transform().SetParent(&transform());
  m_audio->transform().SetLocalPosition({});
}

rt::AudioSource* EnemySounds::audioSource() const {
  return m_audio.get();
}

rt::AudioClip* EnemySounds::GetSound(SoundType soundType) const {
  const Clips* byType[] = {nullptr, &_Idle,   &_RangeAttack, &_Melee,      &_BattleCry, &_Damage,
                           &_Death, &_WinCry, &_Cast,        &_Activation, &_Melee2,    &_RangeAttack2};
  const Clips* clips = std::size_t(soundType) < std::size(byType) ? byType[std::size_t(soundType)] : nullptr;
  const int count = clips ? int(std::ranges::count_if(*clips, [](const auto& clip) { return bool(clip); })) : 0;
  if (count == 0) return nullptr;
  // A single idle clip needs no random number. Drawing one for every idle sound would change the results of all later
  // fights and drops.
  int skipped = soundType == SoundType::Idle && count == 1 ? 0 : vald::math::Random::Default.Next(count);
  return std::ranges::find_if(*clips, [&](const auto& clip) { return clip && skipped-- == 0; })->get();
}

bool EnemySounds::Play(rt::AudioClip* clip) {
  if (!clip || !m_audio) return false;
  m_audio->PlayOneShot(clip);
  return true;
}

bool EnemySounds::PlayLooped(SoundType soundType) {
  rt::AudioClip* clip = m_audio ? GetSound(soundType) : nullptr;
  if (!clip) return false;
  m_audio->_Clip = clip;
  m_audio->_Loop = true;
  m_audio->Play();
  return true;
}

void EnemySounds::Stop() {
  if (m_audio) m_audio->Stop();
}

}  // namespace rpg::gameobject
