#include "ui/hud/notices/notification_queue.h"

#include <algorithm>

#include "foundation/game_time.h"
#include "ui/hud/notices/ui_notification.h"

namespace rpg::ui {

void NotificationQueue::Add(NotificationData n) {
  bool recent = vald::GameTime::realTime() - m_lastNotificationTime < NOTIFICATION_DUPLICATE_TIME;
  if (n.text.empty() || (recent && n.text == m_lastNotificationText)) return;
  // If a task is complete, drops its announcement if that is still waiting. If many notifications are waiting, adds no
  // text that already waits: otherwise players who come and go all the time would fill the queue.
  constexpr std::size_t kManyWaiting = 3;
  if (n.iconType == NotificationData::IconType::Task || m_notifications.size() >= kManyWaiting)
    std::erase_if(m_notifications, [&](const NotificationData& waiting) { return waiting.text == n.text; });
  m_notifications.push_back(std::move(n));
}

void NotificationQueue::ShowNext(UINotification& banner, float dt, bool onlyAnswers) {
  banner.ManualUpdate(dt);
  auto next = std::ranges::find_if(m_notifications, [&](const auto& n) { return n.answer || !onlyAnswers; });
  if (next == m_notifications.end() || !banner.hidden()) return;
  banner.Show(*next);
  m_lastNotificationText = std::move(next->text);
  m_lastNotificationTime = vald::GameTime::realTime();
  m_notifications.erase(next);
}

}  // namespace rpg::ui
