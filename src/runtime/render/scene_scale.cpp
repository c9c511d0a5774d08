#include "runtime/render/scene_scale.h"

#include <algorithm>
#include <iterator>
#include <numeric>

namespace rt {

void SceneScale::AddFrameTime(float milliseconds) {
  constexpr float kLoadingHitch = 100;  // a frame this long was loading something: ignored
  // Milliseconds. A scene of less than kSharpScale looks softer, so it only gets that small when frames are nearly
  // late.
  constexpr float kSharpScale = 0.75f;
  const float maxMilliseconds = share() > kSharpScale ? 15 : 16, timeForMore = share() < kSharpScale ? 14 : 13;
  constexpr float kMuchTooSlow = 20;
  constexpr float kSlowFrameTolerance = 2;  // one frame in ten may take so much longer than those limits
  constexpr int kMaxFastRounds = 96;
  if (milliseconds > kLoadingHitch) return;
  m_times[m_frameCount] = milliseconds;
  if (++m_frameCount < m_times.size()) return;
  m_frameCount = 0;
  std::ranges::sort(m_times);
  const float mean = std::accumulate(m_times.begin(), m_times.end(), 0.0f) / float(m_times.size());
  const float took = std::max(mean, m_times[m_times.size() * 9 / 10] - kSlowFrameTolerance);

  if (took > maxMilliseconds) {
    if (m_justRaised) m_fastRoundsNeeded = std::min(m_fastRoundsNeeded * 2, kMaxFastRounds);
    m_step = std::min(m_step + (took > kMuchTooSlow ? 2 : 1), std::size(kScales) - 1);
    m_justRaised = false;
  }
  m_fastRounds = took < timeForMore ? m_fastRounds + 1 : 0;
  if (m_step == 0 || m_fastRounds < m_fastRoundsNeeded) return;
  --m_step;
  m_fastRounds = 0;
  m_justRaised = true;
}

}  // namespace rt
