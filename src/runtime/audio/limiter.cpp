#include "runtime/audio/limiter.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace rt {

void Limiter::Apply(std::span<float> samples) {
  for (float& sample : samples) {
    const std::size_t inBlock = m_delayIndex % (2 * kBlockSize);
    if (inBlock == 0) BeginBlock();
    const float progress = float(inBlock / 2) / kBlockSize;
    m_peak = std::max(m_peak, std::abs(sample));
    sample = std::exchange(m_delayLine[m_delayIndex], sample) * (m_gain + (m_nextGain - m_gain) * progress);
    m_delayIndex = (m_delayIndex + 1) % m_delayLine.size();
  }
}

void Limiter::BeginBlock() {
  // Each block restores this share of the gain that the limiter has taken away: the full gain is back within half a
  // second.
  constexpr float kRecoveryPerBlock = 0.01f;
  const float leaving = m_safeGain;
  m_safeGain = std::min(1.0f, kCeiling / std::max(std::exchange(m_peak, 0.0f), kCeiling));
  m_gain = m_nextGain;
  m_nextGain = std::min({leaving, m_safeGain, m_gain + (1 - m_gain) * kRecoveryPerBlock});
}

}  // namespace rt
