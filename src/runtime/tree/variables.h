#pragma once

#include "runtime/scene/scene_object.h"

namespace rt::tree {

// A type that a variable can have, under its name in tree files.
struct VariableKind {
  std::string_view name;
  const Type& (*type)();
  std::shared_ptr<void> (*make)();
  bool (*set)(void* held, const Value& value);
  Value (*get)(const void* held);

  static std::vector<const VariableKind*>& all();
};

// One variable of one tree. Copies refer to the same value.
struct Variable {
  const VariableKind* kind = nullptr;
  std::shared_ptr<void> held;

  // An empty value clears it. Converts numbers to wider ones, whole numbers to enumerators and back, and an object or
  // component to the wanted one on the same object; lists come boxed. False, without any change, for what doesn't fit.
  bool Set(const Value& value) const { return kind->set(held.get(), value); }
  Value Get() const { return kind->get(held.get()); }
  void CopyFrom(const Variable& other) const { kind->type().assign(held.get(), other.held.get()); }
};

// A member of a task that its line binds to a variable, fills with a constant or leaves out.
class Slot {
 public:
  bool isBound() const { return m_index >= 0; }                 // to a variable
  bool isUnbound() const { return !isBound() && !m_constant; }  // left out

 protected:
  friend class Reader;
  friend struct Plan;
  Variable m_variable;
  int m_index = -1;  // among the tree's variables
  bool m_constant = false, m_needsVariable = false;
};

// A slot of one kind: *_Speed reads it, _Speed = 2 writes it. Without a variable it has a value of its own.
template <class T>
class Shared : public Slot {
 public:
  using Held = T;

  Shared() = default;
  Shared(T value) : m_own(std::move(value)) { m_constant = true; }

  T& operator*() { return m_variable.held ? *static_cast<T*>(m_variable.held.get()) : m_own; }
  const T& operator*() const { return *const_cast<Shared&>(*this); }
  T* operator->() { return &**this; }
  const T* operator->() const { return &**this; }
  template <class V>
  requires(!std::is_base_of_v<Slot, std::remove_cvref_t<V>>) Shared& operator=(V&& value) {
    **this = std::forward<V>(value);
    return *this;
  }

 private:
  T m_own{};
};

// A slot for a variable of any kind. A task's first one takes only variables, and decides the kind of its others.
class AnySlot : public Slot {
 public:
  const Variable* operator->() const { return &m_variable; }
  const Variable& operator*() const { return m_variable; }
};

// A slot that makes no sense without a variable: a line that gives it none is a mistake.
template <class S>
class Bound : public S {
 public:
  Bound() { this->m_needsVariable = true; }
  using S::operator=;
};

using Objects = std::vector<Ref<SceneObject>>;
using SharedBool = Shared<bool>;                 // bool
using SharedInt = Shared<int>;                   // int
using SharedFloat = Shared<float>;               // float
using SharedText = Shared<std::string>;          // text
using SharedVector = Shared<Vec3>;               // vector
using SharedObject = Shared<Ref<SceneObject>>;   // object
using SharedObjects = Shared<Objects>;           // objects
using SharedTransform = Shared<Ref<Transform>>;  // transform
using SharedAnyObject = Shared<Ref<Object>>;     // anyObject

// Lets tree files declare variables for the slots S. At program start:
//   const rt::tree::RegisteredKind<SharedEnemyState> s_state("EnemyState");
template <class S>
struct RegisteredKind : VariableKind {
  explicit RegisteredKind(std::string_view kindName)
      : VariableKind{kindName, &TypeOf<T>, []() -> std::shared_ptr<void> { return std::make_shared<T>(); }, &SetHeld,
                     &GetHeld} {
    all().push_back(this);
  }

 private:
  using T = typename S::Held;
  static bool SetHeld(void* held, const Value& value);
  static Value GetHeld(const void* held) {
    if constexpr (std::is_constructible_v<Value, T>) return Value(*static_cast<const T*>(held));
    else return Value::Box(*static_cast<const T*>(held));
  }
};

// ---------------------------------------------------------------------------------------------------------------------

bool Convert(const Value& value, const Type& type, void* converted);  // for what Value::To doesn't convert

template <class S>
bool RegisteredKind<S>::SetHeld(void* held, const Value& value) {
  T taken{};
  if (value && !value.To(taken) && !Convert(value, TypeOf<T>(), &taken)) return false;
  *static_cast<T*>(held) = std::move(taken);
  return true;
}

// In reflection, Slot is the base of every slot's type, and the type that the slot holds is its element and only
// member.
const Type& RtTypeOf(Tag<Slot>);
const Type& RtTypeOf(Tag<AnySlot>);

template <class T>
const Type& RtTypeOf(Tag<Shared<T>>) {
  static const Type type = [] {
    Type made = PlainType<Shared<T>>(Kind::Struct, "slot");
    made.base = &TypeOf<Slot>();
    made.element = &TypeOf<T>;
    Shared<T> sample;
    auto offset = reinterpret_cast<const char*>(&*sample) - reinterpret_cast<const char*>(&sample);
    AddMember(made, "value", std::size_t(offset), TypeOf<T>(), kEditor, nullptr);
    return made;
  }();
  return type;
}

template <class S>
const Type& RtTypeOf(Tag<Bound<S>>) {
  return TypeOf<S>();
}

}  // namespace rt::tree
