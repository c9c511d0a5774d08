#include "ui/hud/notices/notification_queue.h"

#include "foundation/game_time.h"
#include "ui/hud/notices/ui_notification.h"

namespace rpg::ui {

void NotificationQueue::Add(NotificationData n) {
  bool recent = vald::GameTime::realTime() - m_lastNotificationTime < NOTIFICATION_DUPLICATE_TIME;
  if (n.text.empty() || (recent && n.text == m_lastNotificationText)) return;
  if (n.iconType == NotificationData::IconType::Task)  // what is done is no longer announced
    std::erase_if(m_notifications, [&](const NotificationData& waiting) { return waiting.text == n.text; });
  m_notifications.push_back(std::move(n));
}

void NotificationQueue::Feed(UINotification& banner, float dt) {
  banner.ManualUpdate(dt);
  if (m_notifications.empty() || !banner.hidden()) return;
  banner.Show(m_notifications.front());
  m_lastNotificationText = std::move(m_notifications.front().text);
  m_lastNotificationTime = vald::GameTime::realTime();
  m_notifications.pop_front();
}

}  // namespace rpg::ui
