#include "runtime/ui/focus.h"

#include "runtime/scene/world.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/text_field.h"
#include "runtime/ui/group.h"
#include "runtime/ui/interface.h"

namespace rt {
namespace {

struct Pointer {
  PointerEvent event;
  bool down = false, dragging = false;
  Ref<SceneObject> pressed, clicked;      // the objects that got the press, and that would get the click
  std::vector<Ref<SceneObject>> hovered;  // the hit and all above it
};

void KeepMouseCurrent();

struct FocusState {
  Ref<SceneObject> selected;
  bool showsRing = true, isPointing = false;
  bool isMouseIdle = false;         // since the last use of a key or a gamepad
  std::map<int, Pointer> pointers;  // never erased: a handler may send new pointer events while one is in use

  FocusState() { World::current().RegisterStep(World::Stage::EndOfFrame, &KeepMouseCurrent); }
};
PerPeer<FocusState> s_focus;

template <class Handler>
Handler* AsRunningHandler(Component& component) {
  return component.isRunning() ? dynamic_cast<Handler*>(&component) : nullptr;
}

template <class Handler>
SceneObject* NearestHandler(SceneObject* object) {
  for (; object; object = object->parent())
    for (const auto& component : object->components())
      if (AsRunningHandler<Handler>(*component)) return object;
  return nullptr;
}

template <class Handler, class... Event>
void Dispatch(Ref<SceneObject> object, void (Handler::*operation)(const Event&...),
              std::type_identity_t<Event>... event) {
  if (!object) return;
  // Handlers may destroy the components, but their memory stays.
  for (Component* component : object->GetAll<Component>())
    if (auto* handler = AsRunningHandler<Handler>(*component))
      CatchAndLog(component->type().name, [&] { (handler->*operation)(event...); });
}

void Hover(Pointer& pointer, SceneObject* hit) {
  pointer.event.hit = hit;
  if (pointer.hovered.empty() ? !hit : hit && pointer.hovered.front() == hit) return;
  std::vector<Ref<SceneObject>> now;
  for (SceneObject* object = hit; object; object = object->parent()) now.emplace_back(object);
  std::vector<Ref<SceneObject>> before = std::exchange(pointer.hovered, now);
  for (const auto& object : before)
    if (!std::ranges::count(now, object)) Dispatch(object, &IHoverHandler::OnPointerExit, pointer.event);
  for (const auto& object : now)
    if (!std::ranges::count(before, object)) Dispatch(object, &IHoverHandler::OnPointerEnter, pointer.event);
}

void KeepMouseCurrent() {
  auto mouse = s_focus->pointers.find(PointerEvent::kMouseID);
  if (mouse == s_focus->pointers.end() || std::isnan(mouse->second.event.position.x)) return;
  // While keys or a gamepad are used, an idle mouse highlights nothing new. What it points at keeps its highlight until
  // they move the selection: some keys act on it.
  SceneObject* hit = Focus::HitAt(mouse->second.event.position);
  const bool isHighlighted = s_focus->isPointing && (!s_focus->isMouseIdle || hit == mouse->second.event.hit.get());
  Hover(mouse->second, isHighlighted ? hit : nullptr);
}

void Release(Pointer& pointer, bool isCompleted) {
  if (!std::exchange(pointer.down, false)) return;
  PointerEvent event = pointer.event;
  Ref<SceneObject> pressed = std::exchange(pointer.pressed, {}), clicked = std::exchange(pointer.clicked, {});
  pointer.event.dragged = {};
  bool dragging = std::exchange(pointer.dragging, false);
  if (dragging && isCompleted && event.dragged)
    Dispatch(NearestHandler<IDropHandler>(event.hit.get()), &IDropHandler::OnDrop, event);
  if (dragging) Dispatch(event.dragged, &IDragHandler::OnEndDrag, event);
  Dispatch(pressed, &IPressHandler::OnPointerUp, event);
  if (isCompleted && !dragging && clicked == NearestHandler<IClickHandler>(event.hit.get()))
    Dispatch(clicked, &IClickHandler::OnPointerClick, event);
}

TextField* EditedField() {
  TextField* field = s_focus->selected ? s_focus->selected->Get<TextField>() : nullptr;
  return field && field->isEditing() ? field : nullptr;
}

}  // namespace

// --- the selection

SceneObject* Focus::selected() {
  return s_focus->selected.get();
}

Control* Focus::selectedControl() {
  return selected() ? selected()->Get<Control>() : nullptr;
}

bool Focus::isRingVisible() {
  return s_focus->showsRing;
}

void Focus::ShowRing() {
  s_focus->showsRing = s_focus->isMouseIdle = true;
}

SceneObject* Focus::hoveredOrSelected() {
  auto mouse = s_focus->pointers.find(PointerEvent::kMouseID);
  SceneObject* hit = s_focus->isPointing && mouse != s_focus->pointers.end() ? mouse->second.event.hit.get() : nullptr;
  return hit && hit->GetInParents<Control>() ? hit : selected();
}

void Focus::Select(SceneObject* object) {
  Ref<SceneObject> next = object;
  if (selected() == next.get()) return;
  Dispatch(std::exchange(s_focus->selected, next), &ISelectHandler::OnDeselect);
  if (s_focus->selected == next) Dispatch(next, &ISelectHandler::OnSelect);
}

void Focus::Move(Side side) {
  s_focus->showsRing = true;
  s_focus->isPointing = false;
  if (Control* control = selectedControl()) CatchAndLog(control->type().name, [&] { control->OnMove(side); });
}

void Focus::Submit() {
  Dispatch(s_focus->selected, &ISubmitHandler::OnSubmit);
}

bool Focus::Cancel() {
  for (SceneObject* object = selected(); object; object = object->parent())
    if (Control* control = object->Get<Control>(); control && control->isRunning() && control->OnCancel()) return true;
  return false;
}

// --- pointers

SceneObject* Focus::HitAt(Vec2 position) {
  const auto& all = Interface::CollectShownElements();
  for (auto shown = all.rbegin(); shown != all.rend(); ++shown) {
    const Group* group = shown->rect->parts().group;
    if (shown->IsHit(position) || (group && group->_Modal && shown->takesPointer)) return &shown->rect->object();
  }
  return nullptr;
}

void Focus::PointerMove(Vec2 position, int id) {
  constexpr float kDragThreshold = 12;  // units
  Pointer& pointer = s_focus->pointers[id];
  PointerEvent& event = pointer.event;
  event.id = id;
  event.step = pointer.down ? position - event.position : Vec2{};
  event.position = position;
  if (id == PointerEvent::kMouseID) {
    s_focus->isPointing = true;
    s_focus->isMouseIdle = false;
  }
  Hover(pointer, HitAt(position));
  if (!pointer.down || !event.dragged || event.step == Vec2{}) return;
  if (!pointer.dragging) {
    if ((position - event.pressPosition).Length() < kDragThreshold * Canvas::pixelsPerUnit()) return;
    pointer.dragging = true;
    event.step = position - event.pressPosition;
    Dispatch(event.dragged, &IDragHandler::OnBeginDrag, event);
  }
  Dispatch(event.dragged, &IDragHandler::OnDrag, event);
}

void Focus::PointerDown(Vec2 position, int id) {
  Pointer& pointer = s_focus->pointers[id];
  Release(pointer, false);
  PointerMove(position, id);
  PointerEvent& event = pointer.event;
  SceneObject* hit = event.hit.get();
  pointer.down = true;
  pointer.pressed = NearestHandler<IPressHandler>(hit);
  pointer.clicked = NearestHandler<IClickHandler>(hit);
  event.pressPosition = position;
  event.dragged = NearestHandler<IDragHandler>(hit);

  // A press beside all controls keeps the selection, so that keys and gamepads can go on from there.
  Ref<Control> control = hit ? hit->GetInParents<Control>() : nullptr;
  if (TextField* field = EditedField(); field && control != field) field->EndEdit();
  if (control && control->canBeUsed() && control->_Links.mode != Links::Mode::None) Select(&control->object());
  s_focus->showsRing = false;
  Dispatch(pointer.pressed, &IPressHandler::OnPointerDown, event);
}

void Focus::PointerUp(Vec2 position, int id) {
  PointerMove(position, id);
  Release(s_focus->pointers[id], true);
  if (id != PointerEvent::kMouseID) Hover(s_focus->pointers[id], nullptr);
}

void Focus::PointerLost(int id) {
  Pointer& pointer = s_focus->pointers[id];
  Release(pointer, false);
  Hover(pointer, nullptr);
  pointer.event.position = {NAN, NAN};
}

void Focus::Wheel(Vec2 position, float notches) {
  SceneObject* hit = HitAt(position);
  s_focus->isMouseIdle = false;
  Dispatch(NearestHandler<IWheelHandler>(hit), &IWheelHandler::OnWheel,
           {.position = position, .step = {0, notches}, .hit = hit});
}

void Focus::Click(SceneObject& object) {
  PointerEvent event{.hit = &object};
  Dispatch(event.hit, &IPressHandler::OnPointerDown, event);
  Dispatch(event.hit, &IClickHandler::OnPointerClick, event);
}

// --- typing

bool Focus::isTyping() {
  return EditedField() != nullptr;
}

void Focus::BeginTyping() {
  if (TextField* field = s_focus->selected ? s_focus->selected->Get<TextField>() : nullptr) field->BeginEditOnce();
}

void Focus::Tab(bool back) {
  SceneObject* among = selected();
  if (!among) return;
  auto isWindow = [](const SceneObject& object) { return object.Get<Group>() && object.Get<Group>()->_Modal; };
  while (among->parent() && !isWindow(*among)) among = among->parent();
  std::vector<Control*> stops = among->GetAllInChildren<Control>(false);
  std::erase_if(stops,
                [](Control* control) { return !control->canBeUsed() || control->_Links.mode == Links::Mode::None; });
  auto at = std::ranges::find(stops, selectedControl());
  if (at == stops.end()) return;
  s_focus->showsRing = true;
  s_focus->isPointing = false;
  std::ranges::rotate(stops, back ? at : at + 1);
  (back ? stops.back() : stops.front())->Select();
}

void Focus::Type(std::string_view text) {
  if (TextField* field = EditedField()) field->Type(text);
}

void Focus::Edit(EditKey key) {
  if (TextField* field = EditedField()) field->Edit(key);
}

}  // namespace rt
