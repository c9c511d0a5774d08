#include "runtime/anim/rig.h"

#include <cstring>

#include "runtime/scene/scene_object.h"
#include "runtime/ui/group.h"

namespace rt {

void Rig::Bind(SceneObject& root, const AnimationClip* clip) {
  for (Bone& bone : m_bones) {
    bone.track.reset();
    bone.from = bone.shown;
  }
  if (!clip) return;
  for (std::size_t track = 0; track < clip->tracks.size(); ++track) {
    SceneObject* object = root.Find(clip->tracks.begin()[track].first);
    if (!object) continue;
    Transform& place = object->transform();
    auto known = std::ranges::find(m_bones, &place, [](const Bone& bone) { return bone.transform.get(); });
    if (known != m_bones.end()) known->track = track;
    else
      m_bones.push_back(
          {&place, track, {place.localPosition(), place.localRotation(), place.localScale(), object->activeSelf()}});
  }
}

void Rig::ShowPose(const AnimationClip* clip, float time, float weight) {
  std::vector<std::pair<Ref<SceneObject>, bool>> switches;
  for (Bone& bone : m_bones) {
    if (!bone.transform) continue;
    Pose pose = clip && bone.track ? clip->tracks.begin()[*bone.track].second.At(time) : Pose{};
    if (weight < 1) {
      pose.position = Lerp(bone.from.position, pose.position, weight);
      pose.rotation = Quat::Slerp(bone.from.rotation, pose.rotation, weight);
      pose.scale = Lerp(bone.from.scale, pose.scale, weight);
      pose.alpha = Lerp(bone.from.alpha, pose.alpha, weight);
    }
    if (pose.active != bone.shown.active)
      switches.emplace_back(&bone.transform->object(), pose.active.value_or(*bone.restPose.active));
    Place(bone, pose);
  }
  if (weight >= 1) std::erase_if(m_bones, [](const Bone& bone) { return !bone.track || !bone.transform; });
  for (auto& [object, active] : switches)  // last: their callbacks may call Bind, which changes m_bones
    if (object) object->SetActive(active);
}

// Compares exactly: the == of these types has a tolerance, and slow movements go in smaller steps.
template <class T>
static bool Differ(const T& a, const T& b) {
  return std::memcmp(&a, &b, sizeof(T)) != 0;
}

void Rig::Place(Bone& bone, const Pose& pose) {
  Transform& place = *bone.transform;
  Pose before = std::exchange(bone.shown, pose);
  if (Differ(before.position, pose.position)) place.SetLocalPosition(bone.restPose.position + pose.position);
  if (Differ(before.rotation, pose.rotation)) place.SetLocalRotation(pose.rotation * bone.restPose.rotation);
  if (Differ(before.scale, pose.scale)) place.SetLocalScale(Scale(bone.restPose.scale, pose.scale));
  if (Group* group = before.alpha != pose.alpha ? place.Get<Group>() : nullptr) group->_Alpha = pose.alpha;
}

}  // namespace rt
