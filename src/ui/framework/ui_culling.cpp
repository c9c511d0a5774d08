#include "ui/framework/ui_culling.h"

#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rpg::ui::UICulling) {
  type.editor("m_Rect", &UICulling::rect)
      .editor("m_Viewport", &UICulling::viewport)
      .editor("m_MessageMode", &UICulling::messageMode);
  RT_EDITOR(m_OnVisibleChanged, m_OnBecameVisible, m_OnBecameInvisible);
  RT_CALL(UpdateIsVisible);
}

namespace rpg::ui {

static rt::Area InWorld(rt::Rect& rect) {
  auto corners = rect.corners();
  return {{corners[0].x, corners[0].y}, {corners[2].x, corners[2].y}};
}

void UICulling::UpdateIsVisible() {
  const bool visible = !InWorld(*rect).Intersection(InWorld(*viewport)).empty();
  if (std::exchange(m_IsVisible, visible) == visible) return;
  SendMessage(visible);
  RunVisibilityActions(visible);
}

void UICulling::SendMessage(bool visible) {
  if (messageMode == MessageMode::None) return;
  auto receivers =
      messageMode == MessageMode::Send ? object().GetAll<Component>() : object().GetAllInChildren<Component>(false);
  for (Component* receiver : receivers)
    if (receiver->alive()) visible ? receiver->OnBecameVisible() : receiver->OnBecameInvisible();
}

void UICulling::RunVisibilityActions(bool visible) {
  for (rt::Action& call : m_OnVisibleChanged.list) call.argument = visible;
  m_OnVisibleChanged.Invoke();
  onVisibleChanged(visible);
  (visible ? m_OnBecameVisible : m_OnBecameInvisible).Invoke();
  (visible ? onBecameVisible : onBecameInvisible)();
}

}  // namespace rpg::ui
