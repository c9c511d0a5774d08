#pragma once

#include "runtime/scene/actions.h"
#include "runtime/scene/component.h"
#include "ui/hud/notices/notification_queue.h"

namespace rt {
class Animator;
class Text;
}  // namespace rt

namespace rpg::ui {

// The notification banner at the top of the screen: it appears, stays for DISPLAY_TIME, and disappears.
class UINotification : public rt::Component {
  RT_CLASS(UINotification, rt::Component)
 public:
  static constexpr float DISPLAY_TIME = 3;  // seconds

  rt::Ref<rt::Text> _Text;
  rt::Ref<rt::SceneObject> _DefaultIcon, _TaskIcon;
  rt::Actions _ShowActions, _HideActions;
  rt::Ref<rt::Animator> _Animator;  // the bool "display" switches between "NotificationOn" and "NotificationOff"

  bool hidden() const { return m_state == State::Hidden; }
  bool Show(const NotificationData& n);  // false without a text. Only an answer replaces a visible one.
  void ManualUpdate(float dt);

 private:
  enum class State { Show, Display, Hidding, Hidden };

  void Display(bool display);
  bool HasPlayed(std::string_view state) const;

  State m_state = State::Hidden;
  float m_time = 0;
};

}  // namespace rpg::ui
