#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/component.h"

namespace rpg::gameobject {

class GameItemObject;

// A trigger that knows which GameItemObjects are inside it. It notices only trigger colliders on an object's root. An
// object is inside until the collider with which it entered leaves.
class TriggerGameObjectDetector : public rt::Component {
  RT_CLASS(TriggerGameObjectDetector, rt::Component)
 public:
  bool _DetectTriggers = false;  // false: the detector notices nothing

  rt::Signal<GameItemObject&> onEnter;
  rt::Signal<const rt::Ref<GameItemObject>&> onExit;  // null for an object that was destroyed inside

  // In no order. A destroyed object is null here until the next update.
  const std::vector<rt::Ref<GameItemObject>>& triggedGameObjects() const { return m_gameObjects; }
  int triggedGameObjectCount() const { return int(m_gameObjects.size()); }

  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;
  void OnUpdate() override;

 private:
  void Remove(std::size_t index);

  std::vector<rt::Ref<GameItemObject>> m_gameObjects;
  std::vector<rt::Ref<rt::Collider>> m_colliders;  // the collider with which each object entered
};

}  // namespace rpg::gameobject
