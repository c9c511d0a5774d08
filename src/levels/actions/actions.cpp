#include "levels/actions/actions.h"

#include "engine/sound/auto_sound.h"
#include "foundation/game_time.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rpg::Actions) {
  type.editor("_Actions", &Actions::_Actions)
      .editor("_DoOnAwake", &Actions::_DoOnAwake)
      .call("DoActions", &Actions::DoActions);
}

RT_DESCRIBE(rpg::TimedActions) {
  type.editor("_Delay", &TimedActions::_Delay)
      .editor("_Actions", &TimedActions::_Actions)
      .call("SetDelay", &TimedActions::SetDelay)
      .call("Reset", &TimedActions::Reset);
}

RT_DESCRIBE(rpg::TQAudioSource) {
  type.editor("_Clip", &TQAudioSource::_Clip)
      .editor("_SoundRange", &TQAudioSource::_SoundRange)
      .editor("_PlayOnAwake", &TQAudioSource::_PlayOnAwake)
      .editor("_Loop", &TQAudioSource::_Loop)
      .editor("_KeepAlive", &TQAudioSource::_KeepAlive)
      .call("Play", &TQAudioSource::Play)
      .call("PlayDelayed", &TQAudioSource::PlayDelayed)
      .call("Fade", &TQAudioSource::Fade)
      .call("Play2D", &TQAudioSource::Play2D);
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
