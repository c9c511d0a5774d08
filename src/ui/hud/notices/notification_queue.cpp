#include "ui/hud/notices/notification_queue.h"

#include <algorithm>

#include "foundation/game_time.h"
#include "ui/hud/notices/ui_notification.h"

namespace rpg::ui {

namespace {

// Whether it was added in the last 0.2 s. A new task isn't shown earlier, since the completed one has to come first: a
// script may announce them in any order, a frame or two apart.
bool IsNew(const NotificationData& n) {
  return vald::GameTime::realTime() - n.addedAt < 0.2;
}

}  // namespace

void NotificationQueue::Add(NotificationData n) {
  const bool isShown = n.text == m_shown.text && vald::GameTime::realTime() - m_shownAt < NOTIFICATION_DUPLICATE_TIME;
  if (n.text.empty() || (isShown && n.iconType == m_shown.iconType)) return;
  // A task that is complete while the banner still announces it is ticked off at once, like an answer.
  if (isShown) n.answer = true;
  // Removes a waiting notification with the same text in three cases. A completed task needs no announcement any more.
  // An answer is shown once, however often the player presses. And if many are waiting, players who join and leave all
  // the time could fill the queue.
  constexpr std::size_t kManyWaiting = 3;
  if (n.iconType == NotificationData::IconType::Task || n.answer || m_notifications.size() >= kManyWaiting)
    std::erase_if(m_notifications, [&](const NotificationData& waiting) { return waiting.text == n.text; });
  n.addedAt = vald::GameTime::realTime();
  const auto place = std::ranges::find_if(m_notifications, [&](const NotificationData& waiting) {
    return n.iconType == NotificationData::IconType::Task && waiting.iconType != n.iconType && IsNew(waiting);
  });
  m_notifications.insert(place, std::move(n));
}

// Nobody understands an answer that comes seconds after the press. So it replaces the notification on the banner, which
// is shown again later if there was no time to read it. Only another answer, maybe to another player, stays for a
// second.
void NotificationQueue::ShowNext(UINotification& banner, float dt, bool onlyAnswers) {
  banner.ManualUpdate(dt);
  auto next = std::ranges::find_if(m_notifications, &NotificationData::answer);
  const bool isAnswer = next != m_notifications.end();
  if (!isAnswer) next = m_notifications.begin();
  if (!isAnswer && (onlyAnswers || !banner.hidden() || m_notifications.empty() || IsNew(*next))) return;
  const double now = vald::GameTime::realTime();
  const double secondsToRead = m_shown.answer ? 1 : 2;
  const bool isUnread = !banner.hidden() && now - m_shownAt < secondsToRead;
  if (isUnread && m_shown.answer) return;

  NotificationData before = std::exchange(m_shown, std::move(*next));
  m_notifications.erase(next);
  if (isUnread && before.text != m_shown.text) m_notifications.push_front(std::move(before));
  m_shownAt = now;
  banner.Show(m_shown);
}

}  // namespace rpg::ui
