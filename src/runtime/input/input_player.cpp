#include "runtime/input/input_player.h"

namespace rt {

void ButtonState::Advance(float strength, float seconds) {
  // Hysteresis: a stick that trembles at the threshold doesn't press twice.
  constexpr float kPressThreshold = 0.4f, kReleaseThreshold = 0.3f;
  constexpr float kFirstRepeat = 0.4f, kNextRepeat = 0.1f;  // seconds
  wasPressed = pressed;
  pressed = strength > (wasPressed ? kReleaseThreshold : kPressThreshold);
  secondsToRepeat -= seconds;
  repeated = pressed && (!wasPressed || secondsToRepeat <= 0);
  if (repeated) secondsToRepeat = wasPressed ? kNextRepeat : kFirstRepeat;
}

InputPlayer::InputPlayer(int number, std::string playerName, std::size_t actionCount,
                         const std::vector<ControllerMap>& defaults)
    : id(number),
      name(std::move(playerName)),
      m_defaultMaps(&defaults),
      m_states(actionCount),
      m_strengths(actionCount) {}

// --- actions

std::vector<Controller*> InputPlayer::ControllersTriggering(int action) const {
  std::vector<Controller*> sources;
  for (const ControllerMaps& held : m_controllers) {
    auto works = [&](const Binding& binding) {
      return binding.action == action && held.controller->strength(binding.source) > 0;
    };
    auto worksIn = [&](const ControllerMap& map) { return IsInUse(map) && std::ranges::any_of(map.bindings, works); };
    if (std::ranges::any_of(held.maps, worksIn)) sources.push_back(held.controller);
  }
  return sources;
}

void InputPlayer::Advance(float seconds) {
  std::ranges::fill(m_strengths, std::array<float, 2>());
  for (const ControllerMaps& held : m_controllers)
    for (const ControllerMap& map : held.maps) {
      if (!IsInUse(map)) continue;
      for (const Binding& binding : map.bindings) {
        float& push = m_strengths[std::size_t(binding.action)][binding.negative];
        push = std::max(push, held.controller->strength(binding.source));
      }
    }

  for (std::size_t action = 0; action < m_states.size(); ++action) {
    ActionState& state = m_states[action];
    state.value = m_strengths[action][0] - m_strengths[action][1];
    state.positive.Advance(state.value, seconds);
    state.negative.Advance(-state.value, seconds);
  }
}

void InputPlayer::ConsumePress(int action) {
  for (const ControllerMaps& held : m_controllers)
    for (const ControllerMap& map : held.maps)
      for (const Binding& binding : map.bindings)
        if (binding.action == action && IsInUse(map))
          held.controller->elements()[std::size_t(binding.source.element)].IgnoreUntilReleased();
  for (ActionState& state : m_states)
    for (ButtonState* side : {&state.positive, &state.negative}) side->pressed = side->wasPressed;
  Advance(0);
}

// --- controllers

Controller* InputPlayer::LastUsedController(ControllerType type) const {
  Controller* latest = nullptr;
  for (const ControllerMaps& held : m_controllers)
    if (held.controller->type == type && (!latest || held.controller->lastActiveFrame() > latest->lastActiveFrame()))
      latest = held.controller;
  return latest;
}

void InputPlayer::Add(Controller& controller) {
  if (!Has(controller)) m_controllers.push_back({&controller, DefaultsFor(controller.type)});
}

void InputPlayer::Remove(const Controller& controller) {
  std::erase_if(m_controllers, [&](const ControllerMaps& held) { return held.controller == &controller; });
}

void InputPlayer::RemoveAll(ControllerType type) {
  std::erase_if(m_controllers, [&](const ControllerMaps& held) { return held.controller->type == type; });
}

// --- maps

std::vector<ControllerMap>* InputPlayer::maps(const Controller& controller) {
  return const_cast<std::vector<ControllerMap>*>(std::as_const(*this).maps(controller));
}

const std::vector<ControllerMap>* InputPlayer::maps(const Controller& controller) const {
  auto held = std::ranges::find(m_controllers, &controller, &ControllerMaps::controller);
  return held != m_controllers.end() ? &held->maps : nullptr;
}

std::vector<ControllerMap> InputPlayer::DefaultsFor(ControllerType type) const {
  std::vector<ControllerMap> maps;
  std::ranges::copy_if(*m_defaultMaps, std::back_inserter(maps), [&](auto& map) { return map.device == type; });
  return maps;
}

void InputPlayer::LoadDefaultMaps(ControllerType type) {
  for (ControllerMaps& held : m_controllers)
    if (held.controller->type == type) held.maps = DefaultsFor(type);
}

void InputPlayer::SetMapsEnabled(std::string_view category, bool enabled) {
  std::erase(m_disabled, category);
  if (!enabled) m_disabled.emplace_back(category);
}

bool InputPlayer::IsInUse(const ControllerMap& map) const {
  if (std::ranges::count(m_disabled, map.category)) return false;
  for (const LayoutRule& rule : layoutRules)
    if (rule.enabled && rule.category == map.category) return map.layout == rule.layout;
  return map.layout == "Default";
}

}  // namespace rt
