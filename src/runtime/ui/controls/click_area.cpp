#include "runtime/ui/controls/click_area.h"

#include "runtime/ui/controls/button.h"
#include "runtime/ui/rect.h"

namespace rt {

RT_DESCRIBE(rt::ClickArea) {
  RT_EDITOR(_Button);
}

// A modal element also gets the clicks beside it.
void ClickArea::OnPointerClick(const PointerEvent& event) {
  if (_Button && rect().screenArea().Contains(event.position)) _Button->OnSubmit();
}

}  // namespace rt
