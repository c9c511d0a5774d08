#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/component.h"

namespace rpg::gameobject {

class GameItemObject;

// A trigger that knows which GameItemObjects are inside it. It sees only their triggers, and only those on their root;
// an object leaves with the first of them that has entered.
class TriggerGameObjectDetector : public rt::Component {
  RT_CLASS(TriggerGameObjectDetector, rt::Component)
 public:
  bool _DetectTriggers = false;  // off, it sees nothing

  rt::Signal<GameItemObject&> onEnter;
  rt::Signal<const rt::Ref<GameItemObject>&> onExit;  // also of one that has been destroyed inside

  // In no order. One that is destroyed reads as none here until the next update.
  const std::vector<rt::Ref<GameItemObject>>& triggedGameObjects() const { return m_gameObjects; }
  int triggedGameObjectCount() const { return int(m_gameObjects.size()); }

  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;
  void OnUpdate() override;

 private:
  void Remove(std::size_t index);

  std::vector<rt::Ref<GameItemObject>> m_gameObjects;
  std::vector<rt::Ref<rt::Collider>> m_colliders;  // through which each has entered
};

}  // namespace rpg::gameobject
