// Tasks for scene objects and their components.

#include "ai/generic/operated_object.h"
#include "ai/generic/variables.h"
#include "foundation/log.h"
#include "runtime/anim/animator.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/scene/world.h"

using namespace rt::tree;
using namespace vald::behaviortree::engine;

namespace vald::behaviortree::tasks::engine {

namespace behaviour {

// Supports only BehaviourType::NavMeshAgent, and fails for all others.
class GetBehaviour : public Calculation {
  RT_CLASS(GetBehaviour, Calculation)
 public:
  SharedObject _GameObject;
  SharedBehaviourType _BehaviourType;
  SharedAnyObject _StoreResult;

  Status OnUpdate() override {
    // Without a variable to take the result there is nothing to do, so this fails before any
    // search.
    if (_StoreResult.isUnbound() || *_BehaviourType != BehaviourType::NavMeshAgent) return Status::Failure;
    // Stored even when no agent is found: the variable then holds null, not the agent of an
    // earlier run, and the task fails.
    _StoreResult = ObjectOrOwn(_GameObject).Get<rt::NavAgent>();
    return SuccessIf(bool(*_StoreResult));
  }
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::behaviour::GetBehaviour) {
  RT_EDITOR(_GameObject, _BehaviourType, _StoreResult);
}

// Collects the components that it switches only when the operated object changes, not at each run.
class SetBehaviourEnabled : public Action_OperatedObject {
  RT_CLASS(SetBehaviourEnabled, Action_OperatedObject)
 public:
  SharedBehaviourType _BehaviourType;
  // all such components of the object and its active children, instead of only the object's first
  SharedBool _Recursive;
  SharedBool _Enabled;

  void OnLoad() override {
    // Subscribes before the base class loads, so that an object announced during its OnLoad is
    // already collected from.
    onOperatedObjectUpdated.Add(this, [this] { CollectComponents(); });
    Action_OperatedObject::OnLoad();
  }
  Status OnUpdate() override {
    // Components destroyed since they were collected are skipped. The task succeeds even if none
    // is left or none was found. _Enabled is read at each run, unlike the two other settings,
    // which count only when collecting.
    for (const rt::Ref<rt::Component>& component : m_components)
      if (component) component->SetEnabled(*_Enabled);
    return Status::Success;
  }

 private:
  void CollectComponents() {
    // Cleared before the early return, so that without an object or a known kind the components of
    // the former object aren't switched any more.
    m_components.clear();
    const rt::Type* kind = Common::GetBehaviourType(*_BehaviourType);
    if (!kind || !operatedObject) return;
    // The kind is known only at run time, so all components are fetched and filtered by type.
    // Without _Recursive, the test for an empty list lets only the first match in: of three
    // matching components, one is kept.
    for (rt::Component* component :
         *_Recursive ? operatedObject->GetAllInChildren<rt::Component>(false) : operatedObject->GetAll<rt::Component>())
      if (component->type().Is(*kind) && (*_Recursive || m_components.empty())) m_components.push_back(component);
  }

  std::vector<rt::Ref<rt::Component>> m_components;
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::behaviour::SetBehaviourEnabled) {
  RT_EDITOR(_BehaviourType, _Recursive, _Enabled);
}

}  // namespace behaviour

namespace helpers {

// Points from the first object to the second. With `horizontal` the height is dropped before any
// length is taken: (3, 7, 4) becomes (3, 0, 4), whose length is 5 and not about 8.6.
static rt::Vec3 OffsetBetween(const rt::SceneObject& from, const rt::SceneObject& to, bool horizontal) {
  rt::Vec3 offset = to.transform().position() - from.transform().position();
  if (horizontal) offset.y = 0;
  return offset;
}

class GetDistance : public Calculation {
  RT_CLASS(GetDistance, Calculation)
 public:
  SharedObject _Object1, _Object2;
  SharedBool _Horizontal;
  SharedFloat _Result;

  Status OnUpdate() override {
    if (_Result.isUnbound()) return Status::Failure;
    // The same object on both sides is no error here and gives 0, while GetDirection fails for it.
    _Result = OffsetBetween(ObjectOrOwn(_Object1), ObjectOrOwn(_Object2), *_Horizontal).Length();
    return Status::Success;
  }
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::helpers::GetDistance) {
  RT_EDITOR(_Object1, _Object2, _Horizontal, _Result);
}

class GetDirection : public Calculation {
  RT_CLASS(GetDirection, Calculation)
 public:
  SharedObject _FromObject, _ToObject;
  SharedBool _Horizontal;
  SharedVector _Result;

  Status OnUpdate() override {
    const rt::SceneObject &from = ObjectOrOwn(_FromObject), &to = ObjectOrOwn(_ToObject);
    // An object has no direction to itself, so this fails and leaves the former result in place.
    if (_Result.isUnbound() || &from == &to) return Status::Failure;
    // The height is dropped before the scaling to length 1, so a horizontal direction has full
    // length too: an offset of (3, 7, 4) gives (0.6, 0, 0.8).
    _Result = OffsetBetween(from, to, *_Horizontal).Normalized();
    return Status::Success;
  }
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::helpers::GetDirection) {
  RT_EDITOR(_FromObject, _ToObject, _Horizontal, _Result);
}

// Copies a template to where the operated object is.
class Instantiate : public Action_OperatedObject {
  RT_CLASS(Instantiate, Action_OperatedObject)
 public:
  SharedObject _Prefab, _StoreResult;

  Status OnUpdate() override {
    // Both are needed below: `*_Prefab` is the reference in the variable, and `**_Prefab` the
    // object itself, which must exist to be copied.
    if (!*_Prefab || !operatedObject) return Status::Failure;
    const rt::Transform& place = operatedObject->transform();
    // Only the position and the rotation are taken from the operated object.
    _StoreResult = rt::World::current().Copy(**_Prefab, place.position(), place.rotation());
    return Status::Success;
  }
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::helpers::Instantiate) {
  RT_EDITOR(_Prefab, _StoreResult);
}

class IsInTransitionOrState : public Conditional {
  RT_CLASS(IsInTransitionOrState, Conditional)
 public:
  SharedObject _GameObject;
  SharedInt _LayerIndex;  // animators have only the layer 0
  SharedText _State, _Transition;

  Status OnUpdate() override {
    // Looked up at each update and not kept, so a change of _GameObject or of its animator counts
    // at once.
    auto* animator = ObjectOrOwn(_GameObject).Get<rt::Animator>();
    if (!animator) LOG::Warning("Animator is null");
    // A missing animator was warned about above; another layer than 0 fails without a word. The
    // return also makes sure that the animator exists for the line below.
    if (!animator || *_LayerIndex != 0) return Status::Failure;
    // Either one is enough: the task succeeds during the named transition, and also in the named
    // state without any transition.
    return SuccessIf(animator->InTransition(*_Transition) || animator->state().IsName(*_State));
  }
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::helpers::IsInTransitionOrState) {
  RT_EDITOR(_GameObject, _LayerIndex, _State, _Transition);
}

}  // namespace helpers
}  // namespace vald::behaviortree::tasks::engine
