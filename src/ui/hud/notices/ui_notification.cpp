#include "ui/hud/notices/ui_notification.h"

#include "engine/showing.h"
#include "runtime/anim/animator.h"
#include "runtime/ui/text.h"

RT_DESCRIBE(rpg::ui::UINotification) {
  RT_EDITOR(_Text, _DefaultIcon, _TaskIcon, _ShowActions, _HideActions, _Animator);
}

namespace rpg::ui {

bool UINotification::Show(const NotificationData& n) {
  if (n.text.empty() || !_Text || (!hidden() && !n.answer)) return false;
  _Text->SetText(n.text);
  for (const auto& icon : {_DefaultIcon, _TaskIcon}) rpg::Show(icon, false);  // showing an icon plays its sound
  rpg::Show(n.iconType == NotificationData::IconType::Task ? _TaskIcon : _DefaultIcon, true);
  Display(true);
  return true;
}

void UINotification::ManualUpdate(float dt) {
  m_time += dt;
  if (m_state == State::Show && HasPlayed("NotificationOn")) {
    m_state = State::Display;
    m_time = 0;
  } else if (m_state == State::Display && m_time >= DISPLAY_TIME) {
    Display(false);
  } else if (m_state == State::Hidding && HasPlayed("NotificationOff")) {
    m_state = State::Hidden;
  }
}

void UINotification::Display(bool display) {
  (display ? _ShowActions : _HideActions).Invoke();
  if (_Animator) _Animator->SetBool("display", display);
  m_state = display ? State::Show : State::Hidding;
  m_time = 0;
}

bool UINotification::HasPlayed(std::string_view state) const {
  return !_Animator || (_Animator->state().IsName(state) && _Animator->state().normalizedTime >= 1);
}

}  // namespace rpg::ui
