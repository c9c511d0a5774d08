#pragma once

#include "runtime/anim/animation_clip.h"

namespace rt {

class Transform;

// The objects that a clip animates. Writes only values that change. An object that no clip animates any more is
// returned to its rest pose and forgotten.
class Rig {
 public:
  // Finds the objects of a clip (null: none) below `root`. The pose that is shown now is where the next cross-fade
  // starts.
  void Bind(SceneObject& root, const AnimationClip* clip);
  // Shows the bound clip at a time. `weight`: 0 is the pose from before, 1 the clip's.
  void ShowPose(const AnimationClip* clip, float time, float weight);

 private:
  struct Bone {
    Ref<Transform> transform;
    std::optional<std::size_t> track;  // none: the object is returning to its rest pose
    Pose restPose;                     // the transform's own values
    Pose from, shown;
  };
  static void Place(Bone& bone, const Pose& pose);

  std::vector<Bone> m_bones;
};

}  // namespace rt
