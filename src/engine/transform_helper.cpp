#include "engine/transform_helper.h"

namespace vald::engine {

void TransformHelper::SetWorld(const rt::Ref<rt::Transform>& t, float rt::Vec3::*axis, float value) {
  if (!t) return;
  rt::Vec3 position = t->position();
  position.*axis = value;
  t->SetPosition(position);
}

void TransformHelper::SetLocal(const rt::Ref<rt::Transform>& t, float rt::Vec3::*axis, float value) {
  if (!t) return;
  rt::Vec3 position = t->localPosition();
  position.*axis = value;
  t->SetLocalPosition(position);
}

void TransformHelper::Set(const rt::Ref<rt::Component>& to, const rt::Ref<rt::Transform>& from) {
  if (to) Set(&to->object(), from);
}

void TransformHelper::Set(const rt::Ref<rt::SceneObject>& to, const rt::Ref<rt::Transform>& from) {
  if (to && from) to->transform().SetPlace(from->position(), from->rotation());
}

void TransformHelper::SetParent(const rt::Ref<rt::Component>& obj, const rt::Ref<rt::Component>& parent) {
  if (obj) SetParent(&obj->object(), parent);
}

void TransformHelper::SetParent(const rt::Ref<rt::SceneObject>& obj, const rt::Ref<rt::Component>& parent) {
  if (obj && parent) obj->transform().SetParent(&parent->transform());
}

}  // namespace vald::engine
