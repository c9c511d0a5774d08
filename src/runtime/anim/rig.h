#pragma once

#include "runtime/anim/animation_clip.h"

namespace rt {

class Transform;

// The objects that a clip moves. It writes only what changes, and gives an object back at its rest when no clip wants
// it any more.
class Rig {
 public:
  // Finds the objects of a clip (or of none) below `root`. What is shown now is what the next poses fade from.
  void Bind(SceneObject& root, const AnimationClip* clip);
  // Shows the bound clip at a time; `weight` 0 is all the pose from before, 1 all the clip's.
  void Show(const AnimationClip* clip, float time, float weight);

 private:
  struct Bone {
    Ref<Transform> transform;
    std::optional<std::size_t> track;  // none: on its way back to the rest
    Pose rest;                         // the transform's own values
    Pose from, shown;
  };
  static void Place(Bone& bone, const Pose& pose);

  std::vector<Bone> m_bones;
};

}  // namespace rt
