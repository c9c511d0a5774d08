#include "engine/components/actions.h"

#include "engine/sound/auto_sound.h"
#include "foundation/game_time.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rpg::Actions) {
  RT_EDITOR(_Actions, _DoOnAwake);
  RT_CALL(DoActions);
}

RT_DESCRIBE(rpg::TimedActions) {
  RT_EDITOR(_Delay, _Actions);
  RT_CALL(SetDelay, Reset);
}

RT_DESCRIBE(rpg::TQAudioSource) {
  RT_EDITOR(_Clip, _SoundRange, _PlayOnAwake, _Loop, _KeepAlive);
  RT_CALL(Play, PlayDelayed, Fade, Play2D);
}

namespace rpg {

void Actions::OnCreate() {
  if (_DoOnAwake) DoActions();
}

void TimedActions::Reset() {
  m_done = false;
  m_time = 0;
}

void TimedActions::OnUpdate() {
  if (m_done) return;
  m_time += vald::GameTime::gameDeltaTime();
  if (m_time < m_delay) return;
  m_done = true;  // before Invoke, since one of the actions may call Reset
  _Actions.Invoke();
}

void TQAudioSource::OnStart() {
  if (_PlayOnAwake) Play();
}

void TQAudioSource::PlayDelayed(float delay) {
  if (m_sound && _KeepAlive) return m_sound->Play();
  m_sound = Sound::PlaySoundAtPoint(_Clip.get(), transform().position(), delay, _Loop, _SoundRange, _KeepAlive);
  if (m_sound) m_sound->transform().SetParent(&transform());
}

void TQAudioSource::Fade(float duration) {
  if (m_sound) m_sound->Fade(duration);
}

void TQAudioSource::Play2D() {
  Sound::Play2DSound(_Clip.get());
}

}  // namespace rpg
