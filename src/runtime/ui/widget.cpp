#include "runtime/ui/widget.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/rect.h"

namespace rt {

RT_DESCRIBE(rt::Widget) {
  type.afterRead(&Widget::EnsureRect);
}

void Widget::EnsureRect() {
  rect();
}

Rect& Widget::rect() const {
  Rect* own = Get<Rect>();
  return own ? *own : object().Add<Rect>();
}

void Widget::MarkLayout() {
  transform().MarkTreeChanged();
}

}  // namespace rt
