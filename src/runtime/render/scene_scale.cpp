#include "runtime/render/scene_scale.h"

#include <algorithm>
#include <iterator>
#include <numeric>

namespace rt {

void SceneScale::Took(float milliseconds) {
  constexpr float kHitch = 100;  // a frame this long was loading something: ignored
  // Milliseconds. A scene of less than kSharp looks softer, so it only gets that small when frames are nearly late.
  constexpr float kSharp = 0.75f;
  const float most = share() > kSharp ? 15 : 16, timeForMore = share() < kSharp ? 14 : 13;
  constexpr float kFarTooMuch = 20;
  constexpr float kMoreForSlow = 2;  // one frame in ten may take so much longer than those limits
  constexpr int kMostPatience = 96;
  if (milliseconds > kHitch) return;
  m_times[m_pictures] = milliseconds;
  if (++m_pictures < m_times.size()) return;
  m_pictures = 0;
  std::ranges::sort(m_times);
  const float mean = std::accumulate(m_times.begin(), m_times.end(), 0.0f) / float(m_times.size());
  const float took = std::max(mean, m_times[m_times.size() * 9 / 10] - kMoreForSlow);

  if (took > most) {
    if (m_grown) m_patience = std::min(m_patience * 2, kMostPatience);
    m_step = std::min(m_step + (took > kFarTooMuch ? 2 : 1), std::size(kSteps) - 1);
    m_grown = false;
  }
  m_calm = took < timeForMore ? m_calm + 1 : 0;
  if (m_step == 0 || m_calm < m_patience) return;
  --m_step;
  m_calm = 0;
  m_grown = true;
}

}  // namespace rt
