#include "runtime/ui/controls/toggle.h"

#include "runtime/scene/scene_object.h"

namespace rt {

RT_DESCRIBE(rt::Toggle) {
  RT_EDITOR(_On, _Mark, _Page, _OnChange, _OnTurnedOn);
  RT_CALL(SetOn);
}

void Toggle::SetOn(bool on) {
  if (_On == on) return;
  _On = on;
  if (auto* group = object().GetInParents<ToggleGroup>()) {
    if (!group->_AllowNone && !group->current()) _On = true;
    for (Toggle* other : group->toggles())
      if (_On && other != this && other->alive()) other->SetOn(false);
  }
  if (alive()) NotifyChange();
}

void Toggle::ShowValue() {
  if (_Mark) _Mark->SetActive(_On);
  if (_Page) _Page->SetActive(_On);
}

void Toggle::NotifyChange() {
  bool on = _On;
  ShowValue();
  _OnChange.Invoke();
  if (on) _OnTurnedOn.Invoke();
  onChange(on);
}

void Toggle::OnSubmit() {
  if (!canBeUsed()) return;
  PlaySound();
  SetOn(!_On);
}

RT_DESCRIBE(rt::ToggleGroup) {
  RT_EDITOR(_AllowNone);
}

std::vector<Toggle*> ToggleGroup::toggles() const {
  std::vector<Toggle*> all = object().GetAllInChildren<Toggle>();
  std::erase_if(all, [&](Toggle* toggle) { return toggle->object().GetInParents<ToggleGroup>() != this; });
  return all;
}

Toggle* ToggleGroup::current() const {
  for (Toggle* toggle : toggles())
    if (toggle->on()) return toggle;
  return nullptr;
}

}  // namespace rt
