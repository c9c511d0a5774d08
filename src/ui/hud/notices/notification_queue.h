#pragma once

#include <deque>
#include <string>

namespace rpg {

struct NotificationData {
  enum class IconType { Default, Task };

  std::string text;
  IconType iconType = IconType::Default;
  // A reply to a player's press: shown at once, also over an open window. All other notifications wait.
  bool answer = false;
  double addedAt = 0;  // real time, set by the queue
};

}  // namespace rpg

namespace rpg::ui {

class UINotification;

// The notifications that wait for the banner.
class NotificationQueue {
 public:
  static constexpr double NOTIFICATION_DUPLICATE_TIME = 3;  // seconds

  void Add(NotificationData n);  // skips empty notifications, and one that has been shown just now
  void ShowNext(UINotification& banner, float dt, bool onlyAnswers);

 private:
  std::deque<NotificationData> m_notifications;
  NotificationData m_shown;  // the latest
  double m_shownAt = 0;      // real time
};

}  // namespace rpg::ui
