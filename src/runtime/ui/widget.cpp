#include "runtime/ui/widget.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/rect.h"

namespace rt {

RT_DESCRIBE(rt::Widget) {
  type.afterRead(&Widget::BringRect);
}

void Widget::BringRect() {
  rect();
}

Rect& Widget::rect() const {
  Rect* own = Get<Rect>();
  return own ? *own : object().Add<Rect>();
}

void Widget::MarkLayout() {
  transform().MarkTree();
}

}  // namespace rt
