#pragma once

#include "runtime/ui/pointer.h"
#include "runtime/ui/rect.h"

namespace vald::engine {

// On a scroll view: brings a newly selected row to the top, as far as the list goes, unless the pointer is over it.
class ScrollRectEnsureVisible : public rt::Component, public rt::IHoverHandler {
  RT_CLASS(ScrollRectEnsureVisible, rt::Component)
 public:
  rt::Ref<rt::Rect> contentPanel;  // its children are the rows; null: the view's content

  void OnStart() override;
  void OnUpdate() override;
  void OnPointerEnter(const rt::PointerEvent&) override { _mouseHover = true; }
  void OnPointerExit(const rt::PointerEvent&) override { _mouseHover = false; }

 private:
  rt::Ref<rt::ScrollView> m_view;
  rt::Ref<rt::SceneObject> lastSelected;
  bool _mouseHover = false;
};

}  // namespace vald::engine
