// Tasks that ask what has entered a trigger. They also notice what comes and goes while they aren't running.

#include "ai/generic/operated_object.h"
#include "ai/generic/variables.h"
#include "engine/components/trigger_actions.h"
#include "runtime/physics/collider.h"
#include "runtime/scene/world.h"

using namespace rt::tree;
using vald::engine::TriggerActions;
using vald::engine::TriggerDetector;

namespace vald::behaviortree::tasks::engine {

// Without any names, accepts all objects. A name that is no layer matches no object.
class LayerFilter {
 public:
  void Load(const SharedStringList& names) {
    for (const std::string& name : *names) m_layers.push_back(rt::World::LayerNumber(name));
  }
  bool Accepts(const rt::SceneObject& object) const {
    return m_layers.empty() || std::ranges::count(m_layers, object.layer()) > 0;
  }

 private:
  std::vector<int> m_layers;
};

namespace physics {

// Succeeds if something has entered the tree's own trigger since the task last ended.
class OnEnterTrigger : public Conditional {
  RT_CLASS(OnEnterTrigger, Conditional)
 public:
  SharedStringList _Layers;
  SharedObjects _AllTriggers;  // always holds the objects that are inside the trigger now

  void OnLoad() override { m_filter.Load(_Layers); }
  Status OnUpdate() override { return SuccessIf(m_entered); }
  void OnEnd() override { m_entered = false; }

  void OnTriggerEnter(rt::Collider& other) override {
    if (!m_filter.Accepts(other.object())) return;
    if (_AllTriggers.isBound()) _AllTriggers->push_back(&other.object());
    m_entered = true;
  }
  void OnTriggerExit(rt::Collider& other) override {
    if (!_AllTriggers.isBound()) return;
    auto found = std::ranges::find(*_AllTriggers, &other.object(), &rt::Ref<rt::SceneObject>::get);
    if (found != _AllTriggers->end()) _AllTriggers->erase(found);
  }

 private:
  LayerFilter m_filter;
  bool m_entered = false;
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::physics::OnEnterTrigger) {
  RT_EDITOR(_Layers, _AllTriggers);
}

// Succeeds if something has entered or left the tree's own trigger since the task last ended.
class OnTrigger : public Conditional {
  RT_CLASS(OnTrigger, Conditional)
 public:
  SharedBool _DetectEnter, _DetectExit;
  SharedStringList _Layers;

  void OnLoad() override { m_filter.Load(_Layers); }
  Status OnUpdate() override { return SuccessIf((m_entered && *_DetectEnter) || (m_exited && *_DetectExit)); }
  void OnEnd() override { m_entered = m_exited = false; }

  void OnTriggerEnter(rt::Collider& other) override { m_entered |= m_filter.Accepts(other.object()); }
  void OnTriggerExit(rt::Collider& other) override { m_exited |= m_filter.Accepts(other.object()); }

 private:
  LayerFilter m_filter;
  bool m_entered = false, m_exited = false;
};
RT_DESCRIBE(vald::behaviortree::tasks::engine::physics::OnTrigger) {
  RT_EDITOR(_DetectEnter, _DetectExit, _Layers);
}

}  // namespace physics

// Inside this namespace, "vald" no longer means the outer one, which the generated names need. So these classes are
// described with their names as texts.
namespace vald {

// Like OnTrigger, but for the TriggerActions of the operated object, and of earlier operated objects.
class TriggerActions_OnTrigger : public Conditional_OperatedObject {
  RT_CLASS(TriggerActions_OnTrigger, Conditional_OperatedObject)
 public:
  SharedBool _DetectEnter, _DetectExit;
  SharedStringList _Layers;

  void OnLoad() override {
    m_filter.Load(_Layers);
    onOperatedObjectUpdated.Add(this, [this] {
      auto* trigger = operatedObject ? operatedObject->Get<TriggerActions>() : nullptr;
      if (!trigger) return;
      Watch(trigger->onEnterActions, _DetectEnter, m_entered);
      Watch(trigger->onExitActions, _DetectExit, m_exited);
    });
    Conditional_OperatedObject::OnLoad();
  }
  Status OnUpdate() override { return SuccessIf((m_entered && *_DetectEnter) || (m_exited && *_DetectExit)); }
  void OnEnd() override { m_entered = m_exited = false; }

 private:
  void Watch(rt::Signal<rt::Collider&>& signal, const SharedBool& detect, bool& seen) {
    if (!*detect) return;
    signal.Remove(this);
    signal.Add(this, [&, this](rt::Collider& other) { seen |= *detect && m_filter.Accepts(other.object()); });
  }

  LayerFilter m_filter;
  bool m_entered = false, m_exited = false;
};
RT_DESCRIBE_AS(TriggerActions_OnTrigger, "vald::behaviortree::tasks::engine::vald::TriggerActions_OnTrigger") {
  RT_EDITOR(_DetectEnter, _DetectExit, _Layers);
}

// Succeeds while something is inside a detector.
class TriggerDetector_OnAnyTrigger : public Conditional {
  RT_CLASS(TriggerDetector_OnAnyTrigger, Conditional)
 public:
  SharedObject _TriggerDetectorObject;
  SharedStringList _Layers;

  void OnLoad() override {
    m_filter.Load(_Layers);
    m_detector = ObjectOrOwn(_TriggerDetectorObject).Get<TriggerDetector>();
  }
  Status OnUpdate() override {
    auto accepted = [&](const rt::Ref<rt::SceneObject>& inside) { return m_filter.Accepts(*inside); };
    return SuccessIf(m_detector && std::ranges::any_of(m_detector->triggedGameObjects(), accepted));
  }

 private:
  LayerFilter m_filter;
  rt::Ref<TriggerDetector> m_detector;
};
RT_DESCRIBE_AS(TriggerDetector_OnAnyTrigger, "vald::behaviortree::tasks::engine::vald::TriggerDetector_OnAnyTrigger") {
  RT_EDITOR(_TriggerDetectorObject, _Layers);
}

}  // namespace vald
}  // namespace vald::behaviortree::tasks::engine
