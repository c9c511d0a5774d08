#pragma once

#include "engine/sound/sound.h"
#include "runtime/scene/actions.h"
#include "runtime/scene/component.h"

// Components that run the actions which content defines, and one that plays a sound as such an action.
namespace rpg {

class Actions : public rt::Component {
  RT_CLASS(Actions, rt::Component)
 public:
  rt::Actions _Actions;
  bool _DoOnAwake = false;

  void DoActions() { _Actions.Invoke(); }
  void OnCreate() override;
};

// Runs its actions once, when the object has been active for _Delay seconds of game time.
class TimedActions : public rt::Component {
  RT_CLASS(TimedActions, rt::Component)
 public:
  float _Delay = 0;
  rt::Actions _Actions;

  void SetDelay(float delay) { m_delay = delay; }  // time that has passed already still counts
  void Reset();                                    // starts the delay again, for another run
  void OnCreate() override { m_delay = _Delay; }
  void OnUpdate() override;

 private:
  float m_delay = 0, m_time = 0;
  bool m_done = false;
};

// Plays a sound that moves along with its object.
class TQAudioSource : public rt::Component {
  RT_CLASS(TQAudioSource, rt::Component)
 public:
  rt::Ref<rt::AudioClip> _Clip;
  Sound3DRange _SoundRange = Sound3DRange::Default;
  bool _PlayOnAwake = false, _Loop = false;
  bool _KeepAlive = false;  // playing again restarts the same sound, instead of adding a second one

  void Play() { PlayDelayed(0); }
  void PlayDelayed(float delay);
  void Fade(float duration);
  void Play2D();
  void OnStart() override;

 private:
  rt::Ref<AutoSound> m_sound;
};

}  // namespace rpg
