#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/actions.h"
#include "runtime/scene/component.h"

namespace vald::engine {

// On a trigger: when something enters or leaves, emits a signal and then runs the template's actions.
class TriggerActions : public rt::Component {
  RT_CLASS(TriggerActions, rt::Component)
 public:
  enum class RuleType { None, Regex };
  RT_NESTED_ENUM(RuleType, None, Regex)
  using SceneObjects = std::vector<rt::Ref<rt::SceneObject>>;

  RuleType _TriggerRuleType = RuleType::None;
  std::string _TriggerRuleValue;  // must match somewhere in the object's name; an empty one never does
  bool _Cumulative = false;       // reacts only to the first that enters and the last that leaves
  rt::Actions _OnEnter, _OnExit;

  rt::Signal<rt::Collider&> onEnterActions, onExitActions;

  void OnCreate() override;
  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;

 protected:
  static bool AddOnce(SceneObjects& list, rt::SceneObject& object);  // false if the object was in the list already

 private:
  bool Accepts(const rt::Collider& other) const;

  std::function<bool(const std::string&)> m_regex;
  SceneObjects m_gameObjects;  // the objects inside, only with _Cumulative
};

// Also lists all objects that are inside, whatever the rule says.
class TriggerDetector : public TriggerActions {
  RT_CLASS(TriggerDetector, TriggerActions)
 public:
  const SceneObjects& triggedGameObjects() const;  // in the order in which they entered, without destroyed ones
  int triggedGameObjectCount() const { return int(triggedGameObjects().size()); }

  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;

 private:
  // m_inside: the objects that physics has reported; m_present: those of them that still touch the trigger
  mutable SceneObjects m_inside, m_present;
};

}  // namespace vald::engine
