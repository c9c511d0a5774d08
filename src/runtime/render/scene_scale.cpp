#include "runtime/render/scene_scale.h"

#include <algorithm>
#include <iterator>
#include <numeric>

namespace rt {

void SceneScale::Took(float milliseconds) {
  constexpr float kHitch = 100;                                     // a frame this long was loading something: ignored
  constexpr float kMost = 16, kTimeForMore = 14, kFarTooMuch = 20;  // milliseconds
  constexpr float kSharp = 0.75f;    // a scene below this share looks softer: then frames may take a millisecond more
  constexpr float kMoreForSlow = 2;  // milliseconds that one frame in ten may take beyond those limits
  constexpr int kMostPatience = 96;
  if (milliseconds > kHitch) return;
  m_times[m_pictures] = milliseconds;
  if (++m_pictures < m_times.size()) return;
  m_pictures = 0;
  std::ranges::sort(m_times);
  const float mean = std::accumulate(m_times.begin(), m_times.end(), 0.0f) / float(m_times.size());
  const float took = std::max(mean, m_times[m_times.size() * 9 / 10] - kMoreForSlow);
  const float reserve = share() < kSharp ? 0 : 1;

  if (took > kMost - reserve) {
    if (m_grown) m_patience = std::min(m_patience * 2, kMostPatience);
    m_step = std::min(m_step + (took > kFarTooMuch ? 2 : 1), std::size(kSteps) - 1);
    m_grown = false;
  }
  m_calm = took < kTimeForMore - reserve ? m_calm + 1 : 0;
  if (m_step == 0 || m_calm < m_patience) return;
  --m_step;
  m_calm = 0;
  m_grown = true;
}

}  // namespace rt
