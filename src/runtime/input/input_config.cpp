#include "runtime/input/input_config.h"

#include "runtime/input/input_mapping.h"

RT_DESCRIBE(rt::InputAction) {
  RT_EDITOR(name, positive, negative);
  type.editor("protected", &InputAction::isProtected);
}

RT_DESCRIBE(rt::MapCategory) {
  RT_EDITOR(name, userAssignable, heardWith);
}

RT_DESCRIBE(rt::PlayerConfig) {
  RT_EDITOR(name, keyboard, mouse, layoutRules);
}

RT_DESCRIBE(rt::InputConfig) {
  RT_EDITOR(players, actions, categories, maps);
}

RT_DESCRIBE(rt::InputManager) {
  RT_EDITOR(_Config);
}

namespace rt {

int InputConfig::FindAction(std::string_view name) const {
  if (name.empty()) return -1;
  auto found = std::ranges::find(actions, name, &InputAction::name);
  if (found == actions.end())
    found =
        std::ranges::find_if(actions, [&](auto& action) { return action.positive == name || action.negative == name; });
  return found != actions.end() ? int(found - actions.begin()) : -1;
}

Direction InputConfig::DirectionOf(int action, std::string_view name) const {
  const InputAction& named = actions.at(std::size_t(action));
  return name == named.positive ? Direction::Positive : name == named.negative ? Direction::Negative : Direction::Whole;
}

const MapCategory* InputConfig::FindCategory(std::string_view name) const {
  auto found = std::ranges::find(categories, name, &MapCategory::name);
  return found != categories.end() ? &*found : nullptr;
}

void InputManager::OnCreate() {
  InputMapping::current().Start(_Config);
}

}  // namespace rt
