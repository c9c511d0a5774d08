#include "runtime/input/binding_mapper.h"

#include <SDL2/SDL_gamecontroller.h>
#include <SDL2/SDL_scancode.h>

#include "runtime/input/devices.h"
#include "runtime/input/element_names.h"
#include "runtime/input/input_mapping.h"

namespace rt {

static bool AreActiveTogether(const InputConfig& config, const ControllerMap& one, const ControllerMap& other) {
  if (one.category == other.category) return one.layout == other.layout;
  auto names = [&](auto& category, auto& name) {
    return std::ranges::count(config.FindCategory(category)->heardWith, name);
  };
  return names(one.category, other.category) || names(other.category, one.category);
}

bool BindingMapper::Start(Target target) {
  if (m_target) return false;
  m_target = std::move(target);
  m_secondsWaited = 0;
  m_pressedBefore = m_target->controller->lastPressed();
  const ControllerMap* map = TargetMap();
  if (!map || !map->userAssignable) m_target.reset();
  return m_target.has_value();
}

void BindingMapper::Cancel() {
  if (m_target) Finish(End::Cancelled);
}

void BindingMapper::Advance(float seconds) {
  if (!m_target) return;
  ControllerMap* map = TargetMap();
  if (!map) return Finish(End::Error);  // the map's gamepad was unplugged

  constexpr Source kEscape{SDL_SCANCODE_ESCAPE};
  auto cancels = [](Element& key) {
    if (!key.wentDown(false)) return false;
    key.IgnoreUntilReleased();
    return true;
  };
  if (!IsDefault(kEscape) && cancels(Devices::current().keyboard.elements()[kEscape.element])) return Cancel();

  for (const InputPlayer::ControllerMaps& held : m_target->player->controllers()) {
    Controller& device = *held.controller;
    if (device.type != map->device) {
      // A player with a gamepad in his hands may have no Escape key within reach.
      constexpr int kButtonB = kFirstPadButton + SDL_CONTROLLER_BUTTON_B;
      if (device.type == ControllerType::Joystick && cancels(device.elements()[kButtonB])) return Cancel();
      continue;
    }
    std::optional<Source> source = device.pressed();
    if (!source) continue;
    device.elements()[std::size_t(source->element)].IgnoreUntilReleased();  // so that it triggers no action as well
    if (!Bind(*source, *map)) continue;
    onMapped();
    return Finish(End::Stopped);
  }

  m_secondsWaited += seconds;
  if (m_target->timeOut > 0 && m_secondsWaited >= m_target->timeOut) Finish(End::TimedOut);
}

ControllerMap* BindingMapper::TargetMap() const {
  if (std::vector<ControllerMap>* maps = m_target->player->maps(*m_target->controller))
    for (ControllerMap& map : *maps)
      if (map.category == m_target->category && map.layout == m_target->layout) return &map;
  return nullptr;
}

// Whether the action has this key by default. If Escape was its key, it can be bound again instead of cancelling.
bool BindingMapper::IsDefault(Source key) const {
  if (m_target->controller->type != ControllerType::Keyboard) return false;
  for (const ControllerMap& map : InputMapping::current().defaultMaps())
    for (const Binding& binding : map.bindings)
      if (map.device == ControllerType::Keyboard && binding.source == key && binding.action == m_target->action)
        return true;
  return false;
}

bool BindingMapper::Bind(Source source, ControllerMap& map) {
  // Ignores the second half of a double click or double press that called Start.
  constexpr float kDoublePressSeconds = 0.5f;
  if (m_secondsWaited < kDoublePressSeconds && source == m_pressedBefore) return false;
  const InputConfig& config = InputMapping::current().config();
  const Binding wanted{m_target->action, m_target->direction == Direction::Negative, source};

  std::vector<ControllerMap*> conflicts;
  for (ControllerMap& other : *m_target->player->maps(*m_target->controller)) {
    if (!AreActiveTogether(config, map, other)) continue;
    conflicts.push_back(&other);
    for (const Binding& binding : other.bindings) {
      if (binding.source != source || binding == wanted) continue;
      const bool isProtected = !other.userAssignable || config.actions[std::size_t(binding.action)].isProtected;
      if (onConflict && onConflict(isProtected) == Answer::Ignore) return false;
    }
  }

  // The new binding takes the place of the old one: the first of an action is the one that is shown.
  if (m_target->replace == wanted) return true;
  for (ControllerMap* rival : conflicts)
    std::erase_if(rival->bindings, [&](const Binding& binding) { return binding.source == source; });
  auto old = std::ranges::find(map.bindings, m_target->replace.value_or(wanted));
  if (old != map.bindings.end()) *old = wanted;
  else map.bindings.push_back(wanted);
  return true;
}

void BindingMapper::Finish(End end) {
  m_target.reset();
  onEnded(end);
}

}  // namespace rt
