#pragma once

#include "runtime/core/type.h"
#include "runtime/scene/routine.h"

namespace rt {

class Collider;
class SceneObject;
class Transform;
struct Collision;

// A part of a scene object's behaviour. The frame calls only those callbacks that a class overrides. Overrides must be
// public, so that CallbacksOf finds them.
class Component : public Object {
  RT_CLASS(Component, Object)
 public:
  static constexpr bool kHasCallbacks = true;
  static constexpr bool kCreatedOnlyByContent = true;  // a save or a peer can't create one

  SceneObject& object() const { return *m_object; }
  Transform& transform() const;
  const std::string& name() const;  // the object's

  bool enabled() const { return m_enabled; }
  void SetEnabled(bool enabled);
  // Enabled, on an object that is active in its hierarchy.
  bool isRunning() const;

  template <class T>
  T* Get() const;  // the first component of a class, base class or interface on the same object

  // Starts a routine, whose first step runs inside this call. The routine ends with the component, or when the object
  // is deactivated.
  RoutineHandle Start(Routine routine);
  void StopRoutines();
  void RunAfter(float seconds, std::function<void()> action);  // scaled time

  // In the order of a component's life
  virtual void OnCreate() {}  // once, at the first activation, parents first; inside the call that made the object
  virtual void OnEnable() {}  // at every activation
  virtual void OnStart() {}   // once, before the first update
  virtual void OnFixedUpdate() {}
  virtual void OnUpdate() {}
  virtual void OnLateUpdate() {}
  virtual void OnDisable() {}  // at every deactivation, and before OnDestroy
  virtual void OnDestroy() {}  // once, also when the object has never been active

  // Called after the fixed step that found the contact.
  virtual void OnTriggerEnter(Collider&) {}
  virtual void OnTriggerStay(Collider&) {}
  virtual void OnTriggerExit(Collider&) {}
  virtual void OnCollisionEnter(const Collision&) {}
  virtual void OnCollisionExit(const Collision&) {}

  virtual void OnBecameVisible() {}    // a renderer of the object came into the view of a camera
  virtual void OnBecameInvisible() {}  // no camera sees the object any more
  virtual void OnApplicationPause(bool) {}
  virtual void OnApplicationQuit() {}
  // Called when the object's place in the world, its ancestors or its layer have changed, if SceneObject::ReportChanges
  // was called before. The change is still going on, so only take note of it here.
  virtual void OnObjectChanged() {}

 protected:
  Component() = default;

 private:
  friend class SceneObject;
  friend class World;
  friend class ComponentList;
  SceneObject* m_object = nullptr;
  std::vector<RoutineHandle> m_routines;
  std::uint32_t m_creationOrder = 0;  // serial number among a peer's components: the order of creation
  bool m_enabled = true;
  bool m_created = false, m_started = false, m_ending = false;
  bool m_enableCalled = false;  // OnEnable has run, OnDisable not yet
};

enum Callback : std::uint32_t {
  kFixedUpdate = 1,
  kUpdate = 2,
  kLateUpdate = 4,
  kTriggerEnter = 8,
  kTriggerStay = 16,
  kTriggerExit = 32,
  kCollisionEnter = 64,
  kVisibility = 128,
};

template <class C>
std::uint32_t CallbacksOf() {
  std::uint32_t result = 0;
  auto add = [&]<class Own, class Base>(Own, Base, Callback bit) {
    if (!std::is_same_v<Own, Base>) result |= bit;
  };
  add(&C::OnFixedUpdate, &Component::OnFixedUpdate, kFixedUpdate);
  add(&C::OnUpdate, &Component::OnUpdate, kUpdate);
  add(&C::OnLateUpdate, &Component::OnLateUpdate, kLateUpdate);
  add(&C::OnTriggerEnter, &Component::OnTriggerEnter, kTriggerEnter);
  add(&C::OnTriggerStay, &Component::OnTriggerStay, kTriggerStay);
  add(&C::OnTriggerExit, &Component::OnTriggerExit, kTriggerExit);
  add(&C::OnCollisionEnter, &Component::OnCollisionEnter, kCollisionEnter);
  add(&C::OnCollisionExit, &Component::OnCollisionExit, kCollisionEnter);
  add(&C::OnBecameVisible, &Component::OnBecameVisible, kVisibility);
  add(&C::OnBecameInvisible, &Component::OnBecameInvisible, kVisibility);
  return result;
}

}  // namespace rt
