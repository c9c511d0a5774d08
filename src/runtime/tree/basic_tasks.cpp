// The basic leaf tasks of behaviour trees. Only tree files name them.

#include "runtime/anim/animator.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/tree/behavior_tree.h"
#include "runtime/tree/comparison.h"

namespace rt::tree {

// Compares a variable with a value: "$phase < 2". With a variable alone, "$dead", asks whether it is anything but
// false, 0 or empty.
class Compare : public Conditional {
  RT_CLASS(Compare, Conditional)
 public:
  Bound<AnySlot> _Variable;
  std::optional<Comparison> _Operation;
  AnySlot _Value;

  const char* ValidationError() const override {
    if (_Operation.has_value() != _Value.isBound()) return "a comparison needs a sign and a value";
    return !_Operation || asksForEquality() || NumberIn(*_Variable) ? nullptr : "only numbers have an order";
  }

  Status OnUpdate() override {
    const Type& type = _Variable->kind->type();
    void* held = _Variable->held.get();
    if (!_Operation) return SuccessIf(type.list ? type.list->size(held) > 0 : !IsDefault(type, held));
    if (!asksForEquality()) return SuccessIf(Holds(*NumberIn(*_Variable), *_Operation, *NumberIn(*_Value)));
    return SuccessIf(Equal(type, held, _Value->held.get()) == (_Operation == Comparison::Equal));
  }

 private:
  bool asksForEquality() const { return _Operation == Comparison::Equal || _Operation == Comparison::NotEqual; }

  static std::optional<double> NumberIn(const Variable& variable) {
    switch (variable.kind->type().kind) {
      case Kind::Int32: return *static_cast<int*>(variable.held.get());
      case Kind::Float: return *static_cast<float*>(variable.held.get());
      case Kind::Double: return *static_cast<double*>(variable.held.get());
      default: return {};
    }
  }
};
RT_DESCRIBE(rt::tree::Compare) {
  RT_EDITOR(_Variable, _Operation, _Value);
}

// Copies a value into a variable: "Set $dead true", "Set $goal $home"
class Set : public Calculation {
  RT_CLASS(Set, Calculation)
 public:
  Bound<AnySlot> _Variable;
  AnySlot _Value;

  const char* ValidationError() const override { return _Value.isBound() ? nullptr : "Set needs a value"; }
  Status OnUpdate() override {
    _Variable->CopyFrom(*_Value);
    return Status::Success;
  }
};
RT_DESCRIBE(rt::tree::Set) {
  RT_EDITOR(_Variable, _Value);
}

// Makes a variable false, 0 or empty.
class Clear : public Calculation {
  RT_CLASS(Clear, Calculation)
 public:
  Bound<AnySlot> _Variable;

  Status OnUpdate() override { return SuccessIf(_Variable->Set({})); }
};
RT_DESCRIBE(rt::tree::Clear) {
  RT_EDITOR(_Variable);
}

// Stores the position of an object in a variable: "GetPosition $here"
class GetPosition : public Calculation {
  RT_CLASS(GetPosition, Calculation)
 public:
  Bound<SharedVector> _Position;
  SharedObject _GameObject;  // null: the tree's own object

  Status OnUpdate() override {
    _Position = ObjectOrOwn(_GameObject).transform().position();
    return Status::Success;
  }
};
RT_DESCRIBE(rt::tree::GetPosition) {
  RT_EDITOR(_Position, _GameObject);
}

// Sends an event to its own tree, with a variable as its argument or without one.
class Send : public Action {
  RT_CLASS(Send, Action)
 public:
  SharedText _Event;
  AnySlot _Argument;

  const char* ValidationError() const override { return _Event.isUnbound() ? "Send needs an event" : nullptr; }
  Status OnUpdate() override {
    if (_Argument.isBound()) tree().SendEvent(*_Event, _Argument->Get());
    else tree().SendEvent(*_Event);
    return Status::Success;
  }
};
RT_DESCRIBE(rt::tree::Send) {
  RT_EDITOR(_Event, _Argument);
}

// Runs until it is interrupted.
class Forever : public Action {
  RT_CLASS(Forever, Action)
 public:
  Status OnUpdate() override { return Status::Running; }
};
RT_DESCRIBE(rt::tree::Forever) {}

// Runs until it is interrupted, and keeps the object in place: drops its agent's path, and meanwhile gives its animator
// another speed, 0 for somebody who is frozen.
class StandStill : public Forever {
  RT_CLASS(StandStill, Forever)
 public:
  SharedFloat _AnimatorSpeed = 1;

  void OnStart() override {
    if (auto* agent = object().Get<NavAgent>()) agent->ResetPath();
    if (auto* animator = object().Get<Animator>()) m_ownSpeed = std::exchange(animator->_Speed, *_AnimatorSpeed);
  }
  void OnEnd() override {
    if (auto* animator = object().Get<Animator>()) animator->_Speed = m_ownSpeed;
  }

 private:
  float m_ownSpeed = 1;
};
RT_DESCRIBE(rt::tree::StandStill) {
  RT_EDITOR(_AnimatorSpeed);
}

}  // namespace rt::tree
