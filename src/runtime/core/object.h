#pragma once

#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>

namespace rt {

struct Type;

// The base of described classes that are used through a pointer to their base: stored records, event data, and
// everything that weak references can refer to (rt::Object).
class Record {
 public:
  virtual ~Record() = default;
  static const Type& StaticType();
  virtual const Type& type() const { return StaticType(); }

 protected:
  Record() = default;
  Record(const Record&) = default;
  Record& operator=(const Record&) = default;
};

// Something that weak references (rt::Ref) can refer to. Once the object has ended they read as null, although its
// memory may be kept until the handlers that are running have returned.
class Object : public Record {
 public:
  Object() = default;
  Object(const Object&) : Record() {}
  Object& operator=(const Object&) { return *this; }
  ~Object() override {
    EndLife();
    if (m_control) Release(m_control);
  }
  static const Type& StaticType();
  const Type& type() const override { return StaticType(); }

  bool alive() const { return !m_ended; }
  std::uint32_t weakReferenceCount() const {
    return m_control ? m_control->referenceCount - 1 : 0;
  }  // the number of references to it

 protected:
  // From now on every reference to it reads as null.
  void EndLife() {
    m_ended = true;
    if (m_control) m_control->alive = false;
  }

 private:
  template <class>
  friend class Ref;
  // Outlives the object for as long as there are references to it.
  struct ControlBlock {
    std::uint32_t referenceCount = 1;
    bool alive = true;
  };
  static void Release(ControlBlock* control) {
    if (--control->referenceCount == 0) delete control;
  }
  ControlBlock* control() const {
    if (!m_control) m_control = new ControlBlock{.referenceCount = 1, .alive = !m_ended};
    return m_control;
  }

  mutable ControlBlock* m_control = nullptr;
  bool m_ended = false;
};

[[noreturn]] void ThrowDeadReference(bool wasSet);

// A weak reference: false and equal to null once the object has ended, but still comparable and usable as a key. T may
// also be an interface that an Object implements. Used on the peer's own thread only.
template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T* object) : m_object(object) {
    if (!object) return;
    if constexpr (std::is_base_of_v<Object, T>) m_control = object->control();
    else m_control = dynamic_cast<const Object&>(*object).control();
    ++m_control->referenceCount;
  }
  Ref(const Ref& other) : m_object(other.m_object), m_control(other.m_control) {
    if (m_control) ++m_control->referenceCount;
  }
  Ref(Ref&& other) noexcept
      : m_object(std::exchange(other.m_object, nullptr)), m_control(std::exchange(other.m_control, nullptr)) {}
  template <class U>
  requires(std::is_convertible_v<U*, T*> && !std::is_same_v<U, T>) Ref(const Ref<U>& other) : Ref(other.get()) {}
  ~Ref() {
    if (m_control) Object::Release(m_control);
  }
  Ref& operator=(Ref other) noexcept {
    std::swap(m_object, other.m_object);
    std::swap(m_control, other.m_control);
    return *this;
  }

  T* get() const { return m_control && m_control->alive ? m_object : nullptr; }
  // Dereferencing null throws; the frame logs the error and goes on.
  T* operator->() const { return &**this; }
  T& operator*() const {
    if (!m_control || !m_control->alive) ThrowDeadReference(m_control != nullptr);
    return *m_object;
  }
  explicit operator bool() const { return get() != nullptr; }

  // Identifies the object that the reference was made for, also when that has ended. Not a pointer to the object.
  const void* identity() const { return m_control; }

  // References to different objects remain different when both have ended, so that they can be keys. A reference to an
  // object that has ended equals one that was never set.
  bool operator==(const Ref& other) const {
    return m_control && other.m_control ? m_control == other.m_control : !get() && !other.get();
  }
  bool operator==(const T* other) const { return get() == other; }
  bool operator==(std::nullptr_t) const { return !get(); }

 private:
  T* m_object = nullptr;
  Object::ControlBlock* m_control = nullptr;
};

}  // namespace rt

// Hashes the identity, so that a key can still be found when its object has ended.
template <class T>
struct std::hash<rt::Ref<T>> {
  std::size_t operator()(const rt::Ref<T>& ref) const noexcept { return std::hash<const void*>()(ref.identity()); }
};
