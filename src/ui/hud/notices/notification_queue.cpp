#include "ui/hud/notices/notification_queue.h"

#include <algorithm>

#include "foundation/game_time.h"
#include "ui/hud/notices/ui_notification.h"

namespace rpg::ui {

namespace {

// A completed task is shown before the next one, though a script's threads may announce them the other way round, and a
// frame or two apart.
bool IsNew(const NotificationData& n) {
  return vald::GameTime::realTime() - n.addedAt < 0.2;
}

}  // namespace

void NotificationQueue::Add(NotificationData n) {
  bool recent = vald::GameTime::realTime() - m_lastNotificationTime < NOTIFICATION_DUPLICATE_TIME;
  if (n.text.empty() || (recent && n.text == m_lastNotificationText)) return;
  // If a task is complete, drops its announcement if that is still waiting. If many notifications are waiting, adds no
  // text that already waits: otherwise players who come and go all the time would fill the queue.
  constexpr std::size_t kManyWaiting = 3;
  if (n.iconType == NotificationData::IconType::Task || m_notifications.size() >= kManyWaiting)
    std::erase_if(m_notifications, [&](const NotificationData& waiting) { return waiting.text == n.text; });
  n.addedAt = vald::GameTime::realTime();
  const auto place = std::ranges::find_if(m_notifications, [&](const NotificationData& waiting) {
    if (n.answer) return !waiting.answer && !IsNew(waiting);  // nobody understands an answer that comes seconds later
    return n.iconType == NotificationData::IconType::Task && waiting.iconType != n.iconType && IsNew(waiting);
  });
  m_notifications.insert(place, std::move(n));
}

void NotificationQueue::ShowNext(UINotification& banner, float dt, bool onlyAnswers) {
  banner.ManualUpdate(dt);
  auto next = std::ranges::find_if(m_notifications, [&](const auto& n) { return n.answer || !onlyAnswers; });
  if (next == m_notifications.end() || !banner.hidden() || (IsNew(*next) && !next->answer)) return;
  banner.Show(*next);
  m_lastNotificationText = std::move(next->text);
  m_lastNotificationTime = vald::GameTime::realTime();
  m_notifications.erase(next);
}

}  // namespace rpg::ui
