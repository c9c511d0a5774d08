#include "runtime/render/scene_quality.h"

#include <algorithm>

#include "runtime/render/graphics.h"

namespace rt {

using Level = SceneQuality::Level;

// Estimates how long a level takes to draw, compared with others.
static float WorkOf(const Level& level) {
  const float pixels = float(level.rows) * float(level.rows);
  return pixels * (1 + 0.15f * float(level.samples)) * (level.lowQuality ? 0.5f : 1.0f);
}

static int LowQualityRows(int displayRows) {
  constexpr int kMaxRows = 540;
  return std::max(1, std::min(displayRows * 2 / 3, kMaxRows));
}

void SceneQuality::SetDisplay(const Display& display) {
  const float oldWork = WorkOf(level());
  const int lowRows = LowQualityRows(display.height);
  m_levels.clear();
  if (!display.lowQuality) {
    constexpr float kStep = 0.95f, kSmoothShare = 0.75f;  // with fewer rows than kSmoothShare, two samples must do
    m_levels.push_back({display.height, display.samples, false});
    for (float share = kStep; float(display.height) * share > float(lowRows); share *= kStep)
      m_levels.push_back({int(float(display.height) * share),
                          share > kSmoothShare ? display.samples : std::min(display.samples, 2), false});
  }
  for (float share : {1.0f, 0.95f, 0.9f, 0.85f, 0.8f, 0.75f, 0.71f, 0.67f, 0.63f, 0.59f, 0.55f})
    m_levels.push_back({std::max(1, int(float(lowRows) * share)), 0, true});

  if (m_current > 0)
    m_current = std::size_t(std::ranges::find_if(m_levels, [&](const Level& l) { return WorkOf(l) <= oldWork; }) -
                            m_levels.begin());
  m_current = std::min(m_current, m_levels.size() - 1);
  m_times.clear();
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
  constexpr int kMaxFastRounds = 96;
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
    if (m_justRaised) m_fastRoundsNeeded = std::min(m_fastRoundsNeeded * 2, kMaxFastRounds);
    m_justRaised = false;
    // One level, or, if even the fastest frame was too slow, as many as the estimate says.
    const float work = WorkOf(level()) * std::min(maxMilliseconds / fastest, 1.0f);
    do m_current = std::min(m_current + 1, m_levels.size() - 1);
    while (WorkOf(level()) > work && m_current + 1 < m_levels.size());
    m_fastRounds = 0;
    return;
  }
  const int rounds = took < maxMilliseconds / 2 ? 3 : 1;  // the more time there is, the sooner
  m_fastRounds = HasTimeForFinerLevel(took) ? m_fastRounds + rounds : 0;
  if (m_fastRounds < m_fastRoundsNeeded) return;
  --m_current;
  m_fastRounds = 0;
  m_justRaised = true;
}

}  // namespace rt
