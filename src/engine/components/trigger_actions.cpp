#include "engine/components/trigger_actions.h"

#include <regex>

#include "foundation/collections.h"
#include "runtime/physics/collider.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(vald::engine::TriggerActions) {
  RT_EDITOR(_TriggerRuleType, _TriggerRuleValue, _Cumulative, _OnEnter, _OnExit);
}

RT_DESCRIBE(vald::engine::TriggerDetector) {}

namespace vald::engine {

void TriggerActions::OnCreate() {
  if (_TriggerRuleType != RuleType::Regex || _TriggerRuleValue.empty()) return;
  m_regex = [rule = std::regex(_TriggerRuleValue)](const std::string& name) { return std::regex_search(name, rule); };
}

bool TriggerActions::Accepts(const rt::Collider& other) const {
  return _TriggerRuleType != RuleType::Regex || (m_regex && m_regex(other.name()));
}

bool TriggerActions::AddOnce(SceneObjects& list, rt::SceneObject& object) {
  if (std::ranges::count(list, rt::Ref(&object))) return false;
  list.emplace_back(&object);
  return true;
}

void TriggerActions::OnTriggerEnter(rt::Collider& other) {
  if (!Accepts(other)) return;
  if (_Cumulative) {
    bool added = AddOnce(m_gameObjects, other.object());
    utils::Array::UnstableRemoveDead(m_gameObjects);
    if (m_gameObjects.size() > (added ? 1 : 0)) return;
  }
  onEnterActions(other);
  _OnEnter.Invoke();
}

void TriggerActions::OnTriggerExit(rt::Collider& other) {
  if (!Accepts(other)) return;
  if (_Cumulative) {
    std::erase(m_gameObjects, &other.object());
    utils::Array::UnstableRemoveDead(m_gameObjects);
    if (!m_gameObjects.empty()) return;
  }
  onExitActions(other);
  _OnExit.Invoke();
}

static bool Touches(const rt::SceneObject& visitor, const rt::Bounds& room) {
  return std::ranges::any_of(visitor.components(), [&](const auto& component) {
    const auto* collider = dynamic_cast<const rt::Collider*>(component.get());
    return collider && collider->alive() && collider->bounds().Intersects(room);
  });
}

// Objects that are disabled inside, or become triggers there, may leave without an exit event: so this returns only
// those that still touch the zone. The others stay in m_inside: when the zone itself jumps, they may be inside again
// before the next physics step, and then there is no new enter event.
const TriggerActions::SceneObjects& TriggerDetector::triggedGameObjects() const {
  const auto* zone = Get<rt::Collider>();
  std::erase(m_inside, nullptr);
  m_present.clear();
  std::ranges::copy_if(m_inside, std::back_inserter(m_present), [&](const rt::Ref<rt::SceneObject>& visitor) {
    return !zone || Touches(*visitor, zone->bounds());
  });
  return m_present;
}

void TriggerDetector::OnTriggerEnter(rt::Collider& other) {
  std::erase(m_inside, nullptr);
  AddOnce(m_inside, other.object());
  TriggerActions::OnTriggerEnter(other);
}

void TriggerDetector::OnTriggerExit(rt::Collider& other) {
  std::erase(m_inside, &other.object());
  TriggerActions::OnTriggerExit(other);
}

}  // namespace vald::engine
