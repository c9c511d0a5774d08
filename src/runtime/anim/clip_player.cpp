#include "runtime/anim/clip_player.h"

namespace rt {

RT_DESCRIBE(rt::ClipPlayer) {
  RT_EDITOR(_Clip, _PlayAutomatically);
}

void ClipPlayer::OnEnable() {
  AnimationPlayer::OnEnable();
  if (!_PlayAutomatically || !_Clip) return;
  Begin(_Clip.get(), 0);
  m_playing = true;
}

void ClipPlayer::AddClip(AnimationClip* clip, std::string_view name) {
  m_clips[name] = clip;
}

bool ClipPlayer::CrossFade(std::string_view name, float seconds) {
  Ref<AnimationClip>* named = m_clips.Get(name);
  if (!named || !*named) return false;
  Begin(named->get(), seconds);
  m_playing = true;
  return true;
}

void ClipPlayer::Sample(float seconds) {
  m_playing = false;
  Begin(_Clip.get(), 0);
  m_time = std::clamp(seconds, 0.0f, clipLength());
  ShowPose(0);
}

void ClipPlayer::Advance(float seconds) {
  if (!m_playing) return;
  float left = AdvanceClip(seconds);
  while (atEnd() && Repeat()) left = AdvanceClip(left);
  ShowPose(seconds);
  if (atEnd() && !isFading()) m_playing = false;
}

}  // namespace rt
