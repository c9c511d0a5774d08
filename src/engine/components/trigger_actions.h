#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/actions.h"
#include "runtime/scene/component.h"

namespace vald::engine {

// On a trigger: tells code, and then runs the template's calls, when something comes or goes.
class TriggerActions : public rt::Component {
  RT_CLASS(TriggerActions, rt::Component)
 public:
  enum class RuleType { None, Regex };
  RT_NESTED_ENUM(RuleType, None, Regex)
  using SceneObjects = std::vector<rt::Ref<rt::SceneObject>>;

  RuleType _TriggerRuleType = RuleType::None;
  std::string _TriggerRuleValue;  // must match somewhere in the object's name; an empty one never does
  bool _Cumulative = false;       // only the first that comes and the last that goes
  rt::Actions _OnEnter, _OnExit;

  rt::Signal<rt::Collider&> onEnterActions, onExitActions;

  void OnCreate() override;
  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;

 protected:
  static bool AddOnce(SceneObjects& list, rt::SceneObject& object);  // false: it was there

 private:
  bool Accepts(const rt::Collider& other) const;

  std::function<bool(const std::string&)> m_regex;
  SceneObjects m_gameObjects;  // inside, when it is cumulative
};

// Also knows all that is inside, whatever the rule says.
class TriggerDetector : public TriggerActions {
  RT_CLASS(TriggerDetector, TriggerActions)
 public:
  const SceneObjects& triggedGameObjects() const;  // in the order of their coming; none that has ended
  int triggedGameObjectCount() const { return int(triggedGameObjects().size()); }

  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;

 private:
  mutable SceneObjects m_inside, m_present;  // as told by physics; those of them who are there now
};

}  // namespace vald::engine
