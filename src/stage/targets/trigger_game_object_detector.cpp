#include "stage/targets/trigger_game_object_detector.h"

#include "runtime/physics/collider.h"
#include "stage/game_item_object.h"

RT_DESCRIBE(rpg::gameobject::TriggerGameObjectDetector) {
  RT_EDITOR(_DetectTriggers);
}

namespace rpg::gameobject {

void TriggerGameObjectDetector::OnTriggerEnter(rt::Collider& other) {
  auto* gio = _DetectTriggers && other.isTrigger() ? other.Get<GameItemObject>() : nullptr;
  if (!gio || std::ranges::count(m_gameObjects, gio, &rt::Ref<GameItemObject>::get) > 0) return;
  m_gameObjects.emplace_back(gio);
  m_colliders.emplace_back(&other);
  onEnter(*gio);
}

void TriggerGameObjectDetector::OnTriggerExit(rt::Collider& other) {
  if (!_DetectTriggers || !other.isTrigger()) return;
  auto found = std::ranges::find(m_colliders, &other, &rt::Ref<rt::Collider>::get);
  if (found != m_colliders.end()) Remove(std::size_t(found - m_colliders.begin()));
}

// Removes objects that were deactivated or destroyed inside the trigger: they cause no OnTriggerExit.
void TriggerGameObjectDetector::OnUpdate() {
  for (std::size_t i = 0; i < m_colliders.size();) {
    if (m_colliders[i] && m_colliders[i]->isRunning()) ++i;
    else Remove(i);
  }
}

void TriggerGameObjectDetector::Remove(std::size_t index) {
  rt::Ref<GameItemObject> gone = std::exchange(m_gameObjects[index], m_gameObjects.back());
  m_colliders[index] = m_colliders.back();
  m_gameObjects.pop_back();
  m_colliders.pop_back();
  onExit(gone);
}

}  // namespace rpg::gameobject
