#include "runtime/audio/audio_source.h"

#include "runtime/core/clock.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

namespace rt {

RT_DESCRIBE(rt::AudioSource) {
  RT_EDITOR(_Clip, _Loop, _PlayOnActivation, _Volume, _Group, _Priority, _Positional, _NearDistance, _FarDistance);
  RT_CALL(Play, Stop);
}

RT_DESCRIBE(rt::AudioListener) {}

// --- Sound

double AudioSource::Sound::elapsed() const {
  return Clock::current().unscaledTime - start;
}

bool AudioSource::Sound::isPlaying() const {
  return clip && (loop || elapsed() < clip->length());
}

float AudioSource::Sound::position() const {
  if (!clip || clip->length() == 0 || elapsed() < 0) return 0;
  return float(loop ? std::fmod(elapsed(), clip->length()) : std::min<double>(elapsed(), clip->length()));
}

AudioSource::Sound AudioSource::NewSound(AudioClip* clip, float delay, bool loop) {
  static PerPeer<std::uint64_t> s_count;
  return {clip, Clock::current().unscaledTime + std::max(0.0f, delay), loop, ++*s_count};
}

// --- AudioSource

// Doesn't use isRunning(): that is still false when a creation callback of another component plays a sound.
bool AudioSource::canPlay() const {
  return alive() && enabled() && object().scene() && object().activeInHierarchy();
}

bool AudioSource::PlayDelayed(float seconds) {
  if (!canPlay()) return false;
  m_sound = NewSound(_Clip.get(), seconds, _Loop);
  return bool(_Clip);
}

bool AudioSource::PlayOneShot(AudioClip* clip) {
  if (!clip || !canPlay()) return false;
  std::erase_if(m_oneShots, [](const Sound& sound) { return !sound.isPlaying(); });
  m_oneShots.push_back(NewSound(clip, 0, false));
  return true;
}

float AudioSource::GainAt(float distance) const {
  float gain = std::clamp(_Volume, 0.0f, 1.0f) * (_Group ? _Group->gain() : 1);
  if (!_Positional || distance <= _NearDistance) return gain;
  if (distance >= _FarDistance) return 0;
  float nearness = (_FarDistance - distance) / (_FarDistance - _NearDistance);
  return gain * nearness * nearness;
}

void AudioSource::OnEnable() {
  if (_PlayOnActivation && !isPlaying()) Play();
}

void AudioSource::OnDisable() {
  Stop();
  m_oneShots.clear();
}

// --- AudioListener

AudioListener* AudioListener::current() {
  for (AudioListener* listener : World::current().All<AudioListener>())
    if (listener->isRunning()) return listener;
  return nullptr;
}

void AudioListener::OnEnable() {
  if (std::ranges::count_if(World::current().All<AudioListener>(), &Component::isRunning) > 1)
    LogWarning("there is more than one audio listener: only {} hears", current()->object().path());
}

}  // namespace rt
