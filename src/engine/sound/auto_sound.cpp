/*
 * Plays one clip and manages the lifetime of its own object. Init sets up the source, starts it
 * and schedules the destruction; until then m_audioSource is null, which turns the other methods
 * into no-ops. Fade hands over to a coroutine that lowers the volume frame by frame.
 */
#include "engine/sound/auto_sound.h"

#include "foundation/game_time.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(AutoSound) {
  RT_EDITOR(_AudioSource);
  RT_CALL(Play, Stop, Fade);
}

void AutoSound::Init(rt::AudioClip* clip, rt::Vec3 position, float delay, float volume, bool loop,
                     rt::AudioGroup* group, bool keepAlive) {
  if (m_audioSource) return;
  if (!clip) return rt::Destroy(&object());
  transform().SetPosition(position);
  m_audioSource = _AudioSource ? _AudioSource.get() : Get<rt::AudioSource>();
  m_audioSource->_Clip = clip;
  m_audioSource->_Volume = volume;
  m_audioSource->_Loop = loop;
  if (group) m_audioSource->_Group = group;
  m_audioSource->PlayDelayed(delay);
  m_keepAlive = keepAlive;
  // Counts the delay in: a clip of 2 seconds with a delay of 0.5 keeps its object for 2.5 seconds.
  if (!loop && !keepAlive) rt::Destroy(&object(), clip->length() + delay);
}

void AutoSound::Play() {
  if (m_audioSource) m_audioSource->Play();
}

void AutoSound::Stop() {
  if (m_audioSource) m_audioSource->Stop();
}

void AutoSound::Fade(float duration) {
  if (m_audioSource && m_audioSource->isPlaying() && !m_fade.isRunning()) m_fade = Start(FadeOut(duration));
}

rt::Routine AutoSound::FadeOut(float duration) {
  float fromVolume = m_audioSource->_Volume;
  // The source is checked again after each wait, since it may be gone by then. A duration of 0
  // skips the loop, and with it the division.
  for (float time = 0; m_audioSource && m_audioSource->isPlaying() && time < duration;) {
    time += vald::GameTime::gameDeltaTime();
    // From volume 0.8 over 2 seconds, the volume after 0.5 seconds is 0.8 * 0.75 = 0.6.
    m_audioSource->_Volume = fromVolume * (1 - std::clamp(time / duration, 0.0f, 1.0f));
    co_await rt::NextFrame();
  }
  if (m_audioSource) m_audioSource->_Volume = 0;
  Stop();
  if (!m_keepAlive) rt::Destroy(&object());
}

// Restarts a kept loop when its object becomes active again; one-shot sounds stay silent.
void AutoSound::OnEnable() {
  if (m_audioSource && m_audioSource->_Loop && m_keepAlive) Play();
}
