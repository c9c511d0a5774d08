#pragma once

#include "runtime/anim/rig.h"
#include "runtime/scene/component.h"

namespace rt {

// What Animator and ClipPlayer share: one clip that runs, poses the objects below and raises its events on this object.
// Frozen while it is disabled or its object is inactive.
class AnimationPlayer : public Component {
  RT_CLASS(AnimationPlayer, Component)
 public:
  float _Speed = 1;        // 0 or more
  bool _RealTime = false;  // goes on at time scale 0: for the interface

  // Looks for the clip's objects anew, after they were added or moved here.
  void Rebind();

  void OnEnable() override;

 protected:
  // The frame's step, with the speed in it.
  virtual void Advance(float seconds) = 0;

  void Begin(AnimationClip* clip, float fade);  // none: a clip without length
  // Runs the clip and raises its events, each once, no further than to its end; returns the seconds that are left over.
  // Breaks off, with none left, when a handler begins another clip or switches the player off.
  float Run(float seconds);
  bool atEnd() const;
  bool Repeat();             // from the end to the start; false for a clip that does not loop
  void Show(float seconds);  // the pose, with the fade so much further on

  AnimationClip* clip() const { return m_clip.get(); }
  float clipLength() const { return m_clip ? m_clip->length : 0; }
  bool fading() const { return m_faded < m_fade; }

  float m_time = 0;  // within the clip

 private:
  static void AdvanceAll();

  Rig m_rig;
  Ref<AnimationClip> m_clip;
  std::size_t m_nextEvent = 0;
  std::uint32_t m_begun = 0;      // counts the calls of Begin
  float m_fade = 0, m_faded = 0;  // seconds
};

}  // namespace rt
