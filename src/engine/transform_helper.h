#pragma once

#include "runtime/scene/scene_object.h"

namespace vald::engine {

// Arguments that are null or destroyed are ignored. A component, and so a transform, stands for its object.
class TransformHelper {
 public:
  // One coordinate of the position; the other two stay.
  static void SetX(const rt::Ref<rt::Transform>& t, float x) { SetWorld(t, &rt::Vec3::x, x); }
  static void SetY(const rt::Ref<rt::Transform>& t, float y) { SetWorld(t, &rt::Vec3::y, y); }
  static void SetZ(const rt::Ref<rt::Transform>& t, float z) { SetWorld(t, &rt::Vec3::z, z); }
  static void SetLocalX(const rt::Ref<rt::Transform>& t, float x) { SetLocal(t, &rt::Vec3::x, x); }
  static void SetLocalY(const rt::Ref<rt::Transform>& t, float y) { SetLocal(t, &rt::Vec3::y, y); }
  static void SetLocalZ(const rt::Ref<rt::Transform>& t, float z) { SetLocal(t, &rt::Vec3::z, z); }

  // Copies the position and rotation in world space.
  static void Set(const rt::Ref<rt::Component>& to, const rt::Ref<rt::Transform>& from);
  static void Set(const rt::Ref<rt::SceneObject>& to, const rt::Ref<rt::Transform>& from);

  // Keeps the position, rotation and size in world space.
  static void SetParent(const rt::Ref<rt::Component>& obj, const rt::Ref<rt::Component>& parent);
  static void SetParent(const rt::Ref<rt::SceneObject>& obj, const rt::Ref<rt::Component>& parent);

 private:
  static void SetWorld(const rt::Ref<rt::Transform>& t, float rt::Vec3::*axis, float value);
  static void SetLocal(const rt::Ref<rt::Transform>& t, float rt::Vec3::*axis, float value);
};

}  // namespace vald::engine
