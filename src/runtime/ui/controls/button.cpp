#include "runtime/ui/controls/button.h"

namespace rt {

RT_DESCRIBE(rt::Button) {
  type.editor("_OnClick", &Button::_OnClick).call("Click", &Button::Click);
}

void Button::Click() {
  _OnClick.Invoke();
  onClick();
}

void Button::OnSubmit() {
  if (!canBeUsed()) return;
  PlaySound();
  Click();
}

}  // namespace rt
