#include "ui/framework/ui.h"

#include "engine/platform.h"
#include "input/game_input.h"
#include "runtime/core/clock.h"
#include "runtime/core/peer.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/scroll_view.h"
#include "ui/framework/hints/control_hint.h"

namespace rpg::ui {

using namespace rt;

namespace {

struct State {
  int reselectFrame = 0;
  Ref<SceneObject> objectToSelect, objectToDelayedSelect;
  Ref<IInputActions> input, owner;
  // The device that each player used last: its type, and a gamepad's id. The last entry is for the open window.
  std::array<std::pair<InputType, int>, GameInput::kMaxPlayerInputs + 1> devices;
};
PerPeer<State> s;

SceneObject* ObjectOf(const Ref<Component>& component) {
  return component ? &component->object() : nullptr;
}

}  // namespace

bool UI::delayedSelection() {
  using vald::engine::Platform;
  return !Platform::console() && !Platform::desktop() && !GameInput::isGamepadPresent();
}

void UI::Select(const Ref<SceneObject>& object) {
  if (!delayedSelection()) return DoSelect(object);
  Ref<SceneObject> waiting = object;  // a copy: handlers of the deselection may change the caller's reference
  ClearSelection();
  s->objectToDelayedSelect = waiting;
}

void UI::Select(const Ref<Component>& component) {
  Select(ObjectOf(component));
}

void UI::DoSelect(const Ref<SceneObject>& object) {
  Ref<SceneObject> next = object;
  s->objectToDelayedSelect = {};
  s->reselectFrame = Clock::current().frame;
  Focus::Select(nullptr);
  s->objectToSelect = next;
  if (next) Focus::Select(next.get());
}

void UI::ForceSelect(const Ref<Component>& control) {
  DoSelect(ObjectOf(control));
}

void UI::ClearSelection() {
  s->objectToSelect = s->objectToDelayedSelect = {};
  Focus::Select(nullptr);
}

void UI::Deselect(const Transform& part, const Ref<SceneObject>& before) {
  const SceneObject* selected = selectedOrDealyedGameObject();
  if (!selected || selected->transform().IsChildOf(part)) Select(before);
}

Control* UI::selected() {
  return Focus::selectedControl();
}

SceneObject* UI::selectedGameObject() {
  return Focus::selected();
}

SceneObject* UI::selectedOrDealyedGameObject() {
  return Focus::selected() ? Focus::selected() : s->objectToDelayedSelect.get();
}

int UI::selectedFrameCount() {
  return Clock::current().frame - s->reselectFrame;
}

IInputActions* UI::input() {
  return s->input.get();
}

// While the owner's gamepad is lost or asleep, another player controls the window. If the owner has done nothing for a
// minute, the window goes to a player who has pressed and released something in the last `maxSecondsSincePress`
// seconds.
static void HandOverWindow(double maxSecondsSincePress) {
  auto hasDevice = [](IInputActions* input) { return input && (input->hasKeyboard() || input->hasJoystick()); };
  auto hasPressed = [&](IInputActions* input) {
    return input && input->idleSeconds() > 0 && input->idleSeconds() < maxSecondsSincePress;
  };
  const Ref<IInputActions> owner = s->owner;
  if (!owner) return;
  IInputActions* player = owner->isAway() && hasDevice(UI::input()) ? UI::input() : owner.get();
  for (IInputActions* other : GameInput::assignedPlayerInputs())
    if (!hasDevice(player) || (player->isAway() && hasPressed(other))) player = other;
  if (player == UI::input() || !hasDevice(player)) return;
  GameInput::SetInputTo(player);
  s->owner = owner;
}

void UI::SetInput(IInputActions* actions) {
  s->input = s->owner = actions;
  HandOverWindow(IInputActions::kMaxIdleSeconds);  // if the owner is already away, he can't be reading the new window
}

void UI::ChooseInput() {
  HandOverWindow(0.5);  // the owner may be reading, so a friend's first press only takes the window over
}

IInputActions* UI::owner() {
  return s->owner.get();
}

static void UpdateHintsOfChangedDevices() {
  auto deviceOf = [](const IInputActions* player) {
    return player ? std::pair(player->lastUsed(), player->lastUsedGamepad()) : std::pair(InputType::None, -1);
  };
  decltype(State::devices) devices;
  std::ranges::transform(GameInput::assignedPlayerInputs(), devices.begin(), deviceOf);
  devices.back() = deviceOf(UI::input() ? UI::input() : GameInput::singlePlayerInput());
  if (std::exchange(s->devices, devices) != devices) ControlHint::UpdateAllHints(false);
}

void UI::Update() {
  UpdateHintsOfChangedDevices();

  // Drops a delayed selection while the player is typing: it would take the focus from the text field.
  if (Focus::isTyping()) s->objectToSelect = s->objectToDelayedSelect = {};

  if (s->objectToSelect) {
    if (selectedFrameCount() < 2) return;
    Ref<SceneObject> again = std::exchange(s->objectToSelect, {});
    if (Focus::selected() && Focus::selected() != again.get()) return;  // the player has moved on
    Focus::Select(nullptr);
    Focus::Select(again.get());
  } else if (s->objectToDelayedSelect && input() && (input()->uiNavigation().up() || input()->submit().up())) {
    DoSelect(s->objectToDelayedSelect);
  }
}

void UI::UpdateScroll_Vertical(const Ref<ScrollView>& view, float dt) {
  if (!view || !input()) return;
  float push = input()->verticalScroll().value(), whole = view->content().size().y;
  if (push == 0 || whole <= 0) return;
  float step = view->viewport().size().y / whole * push * view->_Sensitivity * dt;
  view->SetVerticalPosition(std::clamp(view->position().y + step, 0.0f, 1.0f));
}

}  // namespace rpg::ui
