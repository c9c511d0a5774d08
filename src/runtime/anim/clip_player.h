#pragma once

#include "runtime/anim/animation_player.h"

namespace rt {

// Plays clips without a controller: effects, shakes of the camera, portraits. A clip that has ended keeps its last
// pose.
class ClipPlayer : public AnimationPlayer {
  RT_CLASS(ClipPlayer, AnimationPlayer)
 public:
  Ref<AnimationClip> _Clip;
  bool _PlayAutomatically = true;  // plays _Clip at every activation

  void AddClip(AnimationClip* clip, std::string_view name);  // replaces an earlier clip of this name
  // Starts a clip from its beginning and fades over to it. False, and nothing changes, when there is none of this name.
  bool CrossFade(std::string_view name, float seconds);
  bool isPlaying() const { return m_playing; }

  // Stops, and shows the pose that _Clip has at a time. Calls no events; also works on inactive objects.
  void Sample(float seconds = 0);

  void OnEnable() override;

 private:
  void Advance(float seconds) override;

  OrderedMap<std::string, Ref<AnimationClip>> m_clips;
  bool m_playing = false;
};

}  // namespace rt
