/*
 * Runs a button's click actions; submits and pointer clicks first check that it can be used.
 */
#include "runtime/ui/controls/button.h"

namespace rt {

RT_DESCRIBE(rt::Button) {
  RT_EDITOR(_OnClick);
  RT_CALL(Click);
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
