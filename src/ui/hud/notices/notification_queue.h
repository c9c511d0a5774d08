#pragma once

#include <deque>
#include <string>

namespace rpg {

struct NotificationData {
  enum class IconType { Default, Task };

  std::string text;
  IconType iconType = IconType::Default;
  bool answer = false;  // to what the player does: it shows over a window, too; all else waits until that has closed
};

}  // namespace rpg

namespace rpg::ui {

class UINotification;

// The messages that wait for the banner.
class NotificationQueue {
 public:
  static constexpr double NOTIFICATION_DUPLICATE_TIME = 3;

  void Add(NotificationData n);  // unless it is empty, or what has just been shown
  void Feed(UINotification& banner, float dt, bool onlyAnswers);

 private:
  std::deque<NotificationData> m_notifications;
  std::string m_lastNotificationText;
  double m_lastNotificationTime = 0;
};

}  // namespace rpg::ui
