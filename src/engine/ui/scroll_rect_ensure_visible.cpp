#include "engine/ui/scroll_rect_ensure_visible.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/scroll_view.h"

RT_DESCRIBE(vald::engine::ScrollRectEnsureVisible) {
  RT_EDITOR(contentPanel);
}

namespace vald::engine {

void ScrollRectEnsureVisible::OnStart() {
  m_view = Get<rt::ScrollView>();
  if (!contentPanel) contentPanel = m_view->_Content;
}

void ScrollRectEnsureVisible::OnUpdate() {
  rt::SceneObject* selected = rt::Focus::selected();
  if (_mouseHover || !selected || !contentPanel || lastSelected == selected) return;
  auto* row = selected->parent() == &contentPanel->object() ? selected->Get<rt::Rect>() : nullptr;
  if (!row) return;
  rt::Rect& content = m_view->content();
  rt::Vec3 topLeft = row->corners()[1];
  m_view->SetOffset({m_view->offset().x, content.area().max.y - content.transform().ToLocal(topLeft).y});
  lastSelected = selected;
}

}  // namespace vald::engine
