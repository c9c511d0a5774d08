/*
 * Checks a clip's keys after it is read, and later turns them into a Pose for a given time.
 * Prepare sorts each list of the clip's own tracks, rejects times outside the clip, extends the
 * keys of a loop past both ends, and then adds the tracks of the base. Track::At relies on this
 * order: it searches the keys by time, and knows nothing of loops or bases.
 */
#include "runtime/anim/animation_clip.h"

#include <stdexcept>

namespace rt {

RT_DESCRIBE_NESTED(rt::AnimationClip, Key) {
  RT_EDITOR(time, x, y, z);
}

RT_DESCRIBE_NESTED(rt::AnimationClip, Switch) {
  RT_EDITOR(time, active);
}

RT_DESCRIBE_NESTED(rt::AnimationClip, Fade) {
  RT_EDITOR(time, alpha);
}

RT_DESCRIBE_NESTED(rt::AnimationClip, Track) {
  RT_EDITOR(position, rotation, scale, active, alpha, linear);
}

RT_DESCRIBE_NESTED(rt::AnimationClip, Event) {
  RT_EDITOR(time, call, argument);
}

RT_DESCRIBE(rt::AnimationClip) {
  RT_EDITOR(length, loop);
  type.editor("base", &AnimationClip::m_base);
  RT_EDITOR(tracks, events);
  type.afterRead(&AnimationClip::Prepare);
}

using Key = AnimationClip::Key;

// Before the first key and after the last one, that key holds.
static Vec3 ValueAt(const std::vector<Key>& keys, float time, bool linear) {
  auto value = [](const Key& key) { return Vec3{key.x, key.y, key.z}; };
  // Finds the first key later than `time`, so of two keys at the same time the second counts, and
  // the divisor below is above 0.
  auto next = std::ranges::upper_bound(keys, time, {}, &Key::time);
  if (next == keys.begin()) return value(keys.front());
  if (next == keys.end()) return value(keys.back());
  const Key& last = next[-1];
  float t = (time - last.time) / (next->time - last.time);
  return Lerp(value(last), value(*next), linear ? t : t * t * (3 - 2 * t));
}

Pose AnimationClip::Track::At(float time) const {
  Pose pose;
  if (!position.empty()) pose.position = ValueAt(position, time, linear);
  if (!rotation.empty()) pose.rotation = Quat::Euler(ValueAt(rotation, time, linear));
  if (!scale.empty()) pose.scale = ValueAt(scale, time, linear);
  // Before the first switch `active` stays unset.
  for (const Switch& key : active)
    if (key.time <= time) pose.active = key.active;
  if (!alpha.empty()) pose.alpha = alpha.front().alpha;
  for (std::size_t i = 1; i < alpha.size() && alpha[i - 1].time <= time; ++i) {
    // Every segment that has begun overwrites the one before. Two keys at the same time have no
    // span, and the later one takes over at once.
    float span = alpha[i].time - alpha[i - 1].time;
    pose.alpha = Lerp(alpha[i - 1].alpha, alpha[i].alpha, span > 0 ? (time - alpha[i - 1].time) / span : 1);
  }
  return pose;
}

void AnimationClip::Prepare() {
  // Animator repeats a loop until the frame's time is used up, which a loop without length would
  // never do.
  if (length < (loop ? 0.01f : 0)) throw std::runtime_error("the clip is too short");
  auto order = [&](auto& timed, const std::string& what) {
    std::ranges::stable_sort(timed, {}, [](auto& entry) { return entry.time; });
    if (!timed.empty() && (timed.front().time < 0 || timed.back().time > length))
      throw std::runtime_error(what + " lies outside the clip's length");
  };
  order(events, "an event");
  for (auto& [path, track] : tracks) {
    order(track.active, "a key of " + path);
    order(track.alpha, "a key of " + path);
    for (std::vector<Key>* keys : {&track.position, &track.rotation, &track.scale}) {
      order(*keys, "a key of " + path);
      if (!loop || keys->empty()) continue;
      // With length 1 and keys at 0.2 and 0.8, the copies get the times -0.2 and 1.2. Time 0.1
      // then lies three quarters of the way from the last key to the first. They are added after
      // the check, which would reject them.
      Key before = keys->back(), after = keys->front();
      before.time -= length;
      after.time += length;
      keys->insert(keys->begin(), before);
      keys->push_back(after);
    }
  }
  if (!m_base) return;
  if (m_base->length != 0 && m_base->length != length) throw std::runtime_error("its base has another length");
  for (auto& [path, track] : m_base->tracks)
    if (!tracks.contains(path)) tracks[path] = track;
}

}  // namespace rt
