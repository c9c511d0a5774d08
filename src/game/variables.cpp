#include "game/variables.h"

#include "foundation/log.h"

RT_DESCRIBE(rpg::game::Variables) {
  type.stored("v", &Variables::v);
}

namespace rpg::game {

void Variables::SetVariable(std::string_view name, rt::Value value) {
  if (IsValidVariableName(name)) v[name] = std::move(value);
}

std::shared_ptr<Variables> Variables::GetVariable_Variables(std::string_view name) const {
  return GetVariable<std::shared_ptr<Variables>>(name);
}

void Variables::DeleteVariable(std::string_view name) {
  if (IsValidVariableName(name)) v.erase(name);
}

bool Variables::IsValidVariableName(std::string_view name) {
  if (name.empty()) vald::LOG::Error("rpg.game.Variables.IsValidVariableName:invalid name ");
  return !name.empty();
}

std::optional<std::int32_t> Variables::LoadedEnumerator(const rt::Value& value, const rt::Type& enumeration) {
  const auto* wide = value.GetIf<std::int64_t>();
  for (const auto& [name, number] : enumeration.enumerators) {
    if (wide && std::int32_t(*wide) == number) return number;
    if (value.text() == name || value.text() == std::to_string(number)) return number;
  }
  return {};
}

}  // namespace rpg::game
