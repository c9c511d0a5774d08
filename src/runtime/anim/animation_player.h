#pragma once

#include "runtime/anim/rig.h"
#include "runtime/scene/component.h"

namespace rt {

// The common part of Animator and ClipPlayer: runs one clip, which poses the objects below and calls its events on this
// object. Frozen while it is disabled or its object is inactive.
class AnimationPlayer : public Component {
  RT_CLASS(AnimationPlayer, Component)
 public:
  float _Speed = 1;        // 0 or more
  bool _RealTime = false;  // also runs at time scale 0: for the interface

  // To be called after objects that the clip animates were added or moved.
  void Rebind();

  void OnEnable() override;

 protected:
  // Called in every frame. `seconds` are already multiplied by _Speed.
  virtual void Advance(float seconds) = 0;

  void Begin(AnimationClip* clip, float fade);  // null: like a clip without length
  // Advances the clip, but not beyond its end, and calls each event on the way once. Returns the seconds that are left
  // over. Stops and returns 0 when a handler begins another clip or disables the player.
  float AdvanceClip(float seconds);
  bool atEnd() const;
  bool Repeat();                 // starts again; false for a clip that doesn't loop
  void ShowPose(float seconds);  // shows the current pose, and advances the cross-fade by `seconds`

  AnimationClip* clip() const { return m_clip.get(); }
  float clipLength() const { return m_clip ? m_clip->length : 0; }
  bool isFading() const { return m_fadeElapsed < m_fadeLength; }

  float m_time = 0;  // within the clip

 private:
  static void AdvanceAll();

  Rig m_rig;
  Ref<AnimationClip> m_clip;
  std::size_t m_nextEvent = 0;
  std::uint32_t m_beginCount = 0;             // counts the calls of Begin
  float m_fadeLength = 0, m_fadeElapsed = 0;  // seconds: length of the cross-fade, and how much of it has passed
  bool m_hasPose = false;                     // whether a pose has been shown
};

}  // namespace rt
