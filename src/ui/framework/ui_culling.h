#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/actions.h"
#include "runtime/ui/rect.h"

namespace rpg::ui {

// Reports when a rectangle enters or leaves a viewport, so that a list row can switch expensive parts on and off. The
// initial state is always reported.
class UICulling : public rt::Component {
  RT_CLASS(UICulling, rt::Component)
 public:
  // Which components get OnBecameVisible and OnBecameInvisible: none, those of its object, or also those below it.
  enum class MessageMode { None, Send, Broadcast };
  RT_NESTED_ENUM(MessageMode, None, Send, Broadcast)

  rt::Ref<rt::Rect> rect, viewport;
  MessageMode messageMode = MessageMode::Send;
  rt::Signal<bool> onVisibleChanged;
  rt::Signal<> onBecameVisible, onBecameInvisible;

  bool isVisible() const { return m_IsVisible.value_or(false); }
  void UpdateIsVisible();

  void OnEnable() override { UpdateIsVisible(); }
  void OnLateUpdate() override { UpdateIsVisible(); }

 private:
  void SendMessage(bool visible);
  void RunVisibilityActions(bool visible);

  rt::Actions m_OnVisibleChanged;  // each call gets the new state as its argument
  rt::Actions m_OnBecameVisible, m_OnBecameInvisible;
  std::optional<bool> m_IsVisible;
};

}  // namespace rpg::ui
