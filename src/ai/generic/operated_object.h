#pragma once

#include "runtime/core/signal.h"
#include "runtime/tree/task.h"

namespace vald::behaviortree::tasks::engine {

// A task that works on one object: the one in a variable, which is read at each start, or else the tree's own object.
template <class Kind>
class OperatedObjectTask : public Kind {
 public:
  rt::tree::SharedObject _GameObject;

  rt::Ref<rt::SceneObject> operatedObject;  // null while the variable is empty
  rt::Signal<> onOperatedObjectUpdated;     // subscribe before this class's OnLoad

  // Null stands for the tree's own object. Returns false if it was that object already.
  bool UpdateOperatedObject(rt::SceneObject* newGameObject) {
    return SetOperatedObject(newGameObject ? newGameObject : &this->object());
  }

  void OnLoad() override {
    if (!_GameObject.isBound()) UpdateOperatedObject(_GameObject->get());
  }
  void OnStart() override {
    if (_GameObject.isBound()) SetOperatedObject(_GameObject->get());
  }

 protected:
  // Keeps `component`, a member of the task, pointing to the operated object's component of that type.
  template <class T>
  void TrackComponent(rt::Ref<T>& component) {
    onOperatedObjectUpdated.Add(
        this, [this, &component] { component = operatedObject ? operatedObject->template Get<T>() : nullptr; });
  }

 private:
  bool SetOperatedObject(rt::SceneObject* object) {
    if (operatedObject.get() == object) return false;
    operatedObject = object;
    onOperatedObjectUpdated();
    return true;
  }
};

class Action_OperatedObject : public OperatedObjectTask<rt::tree::Action> {
  RT_CLASS(Action_OperatedObject, rt::tree::Action)
};

class Conditional_OperatedObject : public OperatedObjectTask<rt::tree::Conditional> {
  RT_CLASS(Conditional_OperatedObject, rt::tree::Conditional)
};

}  // namespace vald::behaviortree::tasks::engine
