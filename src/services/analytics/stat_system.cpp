#include "services/analytics/stat_system.h"

#include "foundation/log.h"
#include "runtime/core/peer.h"

namespace vald::stat {

namespace {

struct StatSystems {
  bool initialized = false;
  std::vector<std::shared_ptr<IStatisticsSystem>> systems;
};
rt::PerPeer<StatSystems> s_systems;

}  // namespace

std::string EventProperty::GetValueAsString() const {
  switch (valueType()) {
    case ValueType::Float: return fmt::format("{}", floatValue());
    case ValueType::Int: return std::to_string(intValue());
    case ValueType::Bool: return boolValue() ? "True" : "False";
    default: return stringValue();
  }
}

// --- EventPropertyCollection

void EventPropertyCollection::AddProperty(std::string_view propertyName, EventProperty::Value value) {
  EventProperty property(std::string(propertyName), std::move(value));
  if (!property.GetValueAsString().empty() && CheckName(propertyName)) m_properties[propertyName] = std::move(property);
}

void EventPropertyCollection::AddSubproperties(std::string_view name, EventPropertyCollection sub) {
  if (CheckName(name)) m_subproperties[name] = std::make_shared<EventPropertyCollection>(std::move(sub));
}

bool EventPropertyCollection::CheckName(std::string_view name) const {
  if (m_properties.contains(name)) LOG::ErrorF("stat: properties {0} already exists", name);
  else if (m_subproperties.contains(name)) LOG::ErrorF("stat: subproperties {0} already exists", name);
  else return !name.empty();
  return false;
}

// --- StatSystem

void StatSystem::Init() {
  s_systems->initialized = true;
}

void StatSystem::AddSystem(std::shared_ptr<IStatisticsSystem> statSystem) {
  if (!statSystem || !s_systems->initialized) return;
  if (std::ranges::count(s_systems->systems, statSystem)) return LOG::Error("stat system already exist");
  s_systems->systems.push_back(std::move(statSystem));
}

void StatSystem::SendEvent(std::string_view eventName, const EventPropertyCollection* collection) {
  if (s_systems->initialized && eventName.empty()) return LOG::Error("STAT: empty event name");
  for (const auto& system : s_systems->systems) system->SendEvent(eventName, collection);
}

void StatSystem::OnPause(bool pause) {
  for (const auto& system : s_systems->systems) system->OnPause(pause);
}

void StatSystem::OnQuit() {
  for (const auto& system : s_systems->systems) system->OnQuit();
}

}  // namespace vald::stat
