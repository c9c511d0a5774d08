#include "ui/framework/ui.h"

#include "engine/platform.h"
#include "input/game_input.h"
#include "runtime/core/clock.h"
#include "runtime/core/peer.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/scroll_view.h"

namespace rpg::ui {

using namespace rt;

namespace {

struct State {
  int reselectFrame = 0;
  Ref<SceneObject> objectToSelect, objectToDelayedSelect;
  Ref<IInputActions> input;
};
PerPeer<State> s;

SceneObject* ObjectOf(const Ref<Component>& component) {
  return component ? &component->object() : nullptr;
}

}  // namespace

bool UI::delayedSelection() {
  return !vald::engine::Platform::console() && !GameInput::isGamepadPresent();
}

void UI::Select(const Ref<SceneObject>& object) {
  if (!delayedSelection()) return DoSelect(object);
  Ref<SceneObject> waiting = object;  // who hears of the deselection may change the caller's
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

void UI::SetInput(IInputActions* actions) {
  s->input = actions;
}

void UI::Update() {
  // A selection that comes late would throw the player out of the text being written.
  if (Focus::typing()) s->objectToSelect = s->objectToDelayedSelect = {};

  if (s->objectToSelect) {
    if (selectedFrameCount() < 2) return;
    Ref<SceneObject> again = std::exchange(s->objectToSelect, {});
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
