#include "runtime/ui/element.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/rect.h"

namespace rt {

RT_DESCRIBE(rt::Element) {
  type.afterRead(&Element::BringRect);
}

void Element::BringRect() {
  rect();
}

Rect& Element::rect() const {
  Rect* own = Get<Rect>();
  return own ? *own : object().Add<Rect>();
}

void Element::MarkLayout() {
  transform().MarkTree();
}

}  // namespace rt
