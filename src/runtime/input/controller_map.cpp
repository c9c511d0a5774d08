#include "runtime/input/controller_map.h"

#include "runtime/core/json.h"
#include "runtime/input/element_names.h"
#include "runtime/input/input_config.h"

RT_DESCRIBE(rt::MapRecord) {
  type.field("device", &MapRecord::device)
      .field("category", &MapRecord::category)
      .field("layout", &MapRecord::layout)
      .field("bindings", &MapRecord::bindings);
}

RT_DESCRIBE(rt::LayoutRule) {
  RT_EDITOR(tag, category, layout, enabled);
}

namespace rt {

[[noreturn]] static void ThrowUnknown(std::string_view kind, std::string_view name) {
  throw std::runtime_error(fmt::format("there is no {} {:?}", kind, name));
}

ControllerMap ControllerMap::FromRecord(const MapRecord& record, const InputConfig& config) {
  const MapCategory* category = config.FindCategory(record.category);
  if (!category) ThrowUnknown("category", record.category);
  ControllerMap map{record.device, record.category, record.layout, category->userAssignable};
  for (auto& [name, sources] : record.bindings) {
    const int action = config.FindAction(name);
    if (action < 0) ThrowUnknown("action", name);
    for (const std::string& sourceName : sources) {
      std::optional<Source> source = FindSource(record.device, sourceName);
      if (!source) ThrowUnknown("key or button", sourceName);
      map.bindings.push_back({action, config.DirectionOf(action, name) == Direction::Negative, *source});
    }
  }
  return map;
}

ControllerMap ControllerMap::FromText(std::string_view json, const InputConfig& config) {
  MapRecord record;
  ReadRecord(TypeOf<MapRecord>(), &record, json);
  return FromRecord(record, config);
}

std::string ControllerMap::ToText(const InputConfig& config) const {
  MapRecord record{device, category, layout};
  for (const Binding& binding : bindings) {
    const InputAction& action = config.actions[std::size_t(binding.action)];
    const std::string& side = binding.negative ? action.negative : action.positive;
    record.bindings[side.empty() ? action.name : side].push_back(SourceName(device, binding.source));
  }
  return WriteRecord(TypeOf<MapRecord>(), &record, TypeTags::Auto);
}

}  // namespace rt
