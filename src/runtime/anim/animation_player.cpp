/*
 * Drives all players from one step of the world, and keeps the clock of the clip that each one
 * runs. AdvanceAll computes a player's seconds and hands them to its Advance, which moves the clip
 * with AdvanceClip, may call Repeat at the end, and finishes with ShowPose. Event handlers can
 * interfere at any point, so Begin counts its calls for AdvanceClip to compare.
 */
#include "runtime/anim/animation_player.h"

#include "runtime/core/clock.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

namespace rt {

RT_DESCRIBE(rt::AnimationPlayer) {
  RT_EDITOR(_Speed, _RealTime);
}

void AnimationPlayer::OnEnable() {
  static PerPeer<bool> s_joined;
  // One step serves all players of a peer, so only the first one enabled registers it.
  if (!std::exchange(*s_joined, true)) World::current().RegisterStep(World::Stage::Animate, &AdvanceAll);
}

void AnimationPlayer::AdvanceAll() {
  const Clock& clock = Clock::current();
  for (AnimationPlayer* player : World::current().All<AnimationPlayer>()) {
    if (!player->isRunning() || (clock.timeScale == 0 && !player->_RealTime)) continue;
    float seconds = (player->_RealTime ? clock.unscaledDelta : clock.step()) * std::max(0.0f, player->_Speed);
    CatchAndLog(player->type().name, [&] { player->Advance(seconds); });
  }
  // Also poses what has appeared in a pause, or was just made by a clip's event: without a pose, figures would spread
  // their arms.
  for (AnimationPlayer* player : World::current().All<AnimationPlayer>())
    if (player->isRunning() && !player->m_hasPose) CatchAndLog(player->type().name, [&] { player->Advance(0); });
}

void AnimationPlayer::Rebind() {
  m_rig.Bind(object(), clip());
}

void AnimationPlayer::Begin(AnimationClip* clip, float fade) {
  m_clip = clip;
  m_time = m_fadeElapsed = 0;
  m_fadeLength = fade;
  m_nextEvent = 0;
  ++m_beginCount;
  Rebind();
}

float AnimationPlayer::AdvanceClip(float seconds) {
  // Events at time 0 therefore wait for the first advance above 0.
  if (seconds <= 0 || !isRunning()) return 0;
  const float goal = m_time + seconds;
  const std::uint32_t begun = m_beginCount;
  while (m_clip && m_nextEvent < m_clip->events.size() && m_clip->events[m_nextEvent].time <= goal) {
    AnimationClip::Event event = m_clip->events[m_nextEvent++];  // a copy: a handler may unload the clip
    // Handlers see the event's own time, not the frame's.
    m_time = event.time;
    object().Send(event.call, event.argument);
    if (!isRunning() || m_beginCount != begun) return 0;
  }
  // At 0.5 in a clip of length 0.6, 0.3 seconds stop at 0.6 and leave 0.2.
  m_time = std::min(goal, clipLength());
  return goal - m_time;
}

bool AnimationPlayer::atEnd() const {
  // A clip without length has its time at the end from the start, but its events may still be due.
  return !m_clip || (m_time >= m_clip->length && m_nextEvent == m_clip->events.size());
}

bool AnimationPlayer::Repeat() {
  if (!m_clip || !m_clip->loop) return false;
  // The fade is left alone, so it runs on across the loop.
  m_time = 0;
  m_nextEvent = 0;
  return true;
}

void AnimationPlayer::ShowPose(float seconds) {
  m_hasPose = true;
  // Added first: whenever isFading holds below, m_fadeLength is above 0.
  m_fadeElapsed += seconds;
  m_rig.ShowPose(clip(), m_time, isFading() ? m_fadeElapsed / m_fadeLength : 1);
}

}  // namespace rt
