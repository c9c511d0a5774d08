#include "runtime/render/scene_quality.h"

#include <algorithm>

#include "runtime/render/graphics.h"

namespace rt {

using Level = SceneQuality::Level;

// Estimates how long a level takes to draw, compared with others. Low quality counts as a third of full quality. It may
// take longer, but if it counted for more, the scene would return to full quality without enough time for it.
static float WorkOf(const Level& level) {
  const float pixels = float(level.rows) * float(level.rows);
  return pixels * (1 + 0.15f * float(level.samples)) * (level.lowQuality ? 0.33f : 1.0f);
}

void SceneQuality::SetDisplay(const Display& display, bool isSoftwareRendered) {
  constexpr int kMaxSoftwareRows = 540;
  const float oldWork = WorkOf(level());
  m_levels.clear();
  auto add = [&](int samples, bool lowQuality, int maxRows, float minRows) {
    for (float rows = float(maxRows); rows > minRows; rows *= 0.95f)
      m_levels.push_back({std::max(1, int(rows)), samples, lowQuality});
  };
  const int softwareRows = std::clamp(display.height * 2 / 3, 1, kMaxSoftwareRows);
  // All rows in low quality look better than few in full quality.
  if (!display.lowQuality) add(display.samples, false, display.height, 0.75f * float(display.height));
  add(0, true, display.lowQuality && isSoftwareRendered ? softwareRows : display.height, 0.55f * float(softwareRows));

  if (m_current > 0)
    m_current = std::size_t(std::ranges::find_if(m_levels, [&](const Level& l) { return WorkOf(l) <= oldWork; }) -
                            m_levels.begin());
  m_current = std::min(m_current, m_levels.size() - 1);
  m_times.clear();
  m_tooEarly.reset();
}

// The longest that a frame may take.
float SceneQuality::MaxMillisecondsOf(std::size_t level) const {
  constexpr std::size_t kSoftLevels = 6;  // the last ones look softer: they are for frames that are nearly late
  return level + kSoftLevels < m_levels.size() ? 15 : 16;
}

bool SceneQuality::HasTimeForFinerLevel(float milliseconds) const {
  constexpr float kReserve = 0.5f;  // milliseconds
  if (m_current == 0) return false;
  const float estimate = milliseconds * WorkOf(m_levels[m_current - 1]) / WorkOf(level());
  return estimate < MaxMillisecondsOf(m_current - 1) - kReserve;
}

void SceneQuality::AddFrameTime(float milliseconds, const Level& drawn) {
  constexpr std::size_t kRound = 30, kMinRound = 3;  // frames
  constexpr float kMaxRoundTime = 500;               // milliseconds; a slow machine is judged by fewer frames
  constexpr float kSlowFrameTolerance = 2;           // one frame in ten may take so much longer
  constexpr int kFastRounds = 3, kMaxFastRounds = 96;
  if (drawn != level()) return;
  m_times.push_back(milliseconds);
  const float fastest = std::ranges::min(m_times);
  const bool isFull = m_times.size() == kRound;
  if (!isFull && (m_times.size() < kMinRound || fastest * float(m_times.size()) < kMaxRoundTime)) return;
  // The few frames that take long because something is loaded don't change the median.
  std::ranges::sort(m_times);
  const float median = m_times[m_times.size() / 2];
  const float took = isFull ? std::max(median, m_times[kRound * 9 / 10] - kSlowFrameTolerance) : median;
  m_times.clear();

  const float maxMilliseconds = MaxMillisecondsOf(m_current);
  if (took > maxMilliseconds) {
    if (std::exchange(m_justRaised, false)) {
      m_tooEarly = m_current;
      m_roundsToRetry = std::min(m_roundsToRetry * 2, kMaxFastRounds);
    }
    // One level, or, if even the fastest frame was too slow, as many as the estimate says.
    const float work = WorkOf(level()) * std::min(maxMilliseconds / fastest, 1.0f);
    do m_current = std::min(m_current + 1, m_levels.size() - 1);
    while (WorkOf(level()) > work && m_current + 1 < m_levels.size());
    m_fastRounds = 0;
    return;
  }
  m_fastRounds = HasTimeForFinerLevel(took) ? m_fastRounds + 1 : 0;
  const bool isRetry = m_tooEarly && m_current == *m_tooEarly + 1;
  if (m_fastRounds < (isRetry ? m_roundsToRetry : took < maxMilliseconds / 2 ? 1 : kFastRounds)) return;
  --m_current;
  m_fastRounds = 0;
  m_justRaised = true;
}

}  // namespace rt
