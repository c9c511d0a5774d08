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
    MeasureLoudness(sample, m_lows[inBlock % 2]);
    sample = std::exchange(m_delayLine[m_delayIndex], sample) * (m_gain + (m_nextGain - m_gain) * progress);
    m_delayIndex = (m_delayIndex + 1) % m_delayLine.size();
  }
}

// Adds a sample to m_power, the treble with 4 dB more: to the ear it is louder than the rest.
void Limiter::MeasureLoudness(float sample, float& lows) {
  constexpr float kTreble = 0.6f, kLowPass = 0.2f, kPerSample = 1 / (0.1f * 2 * 44100);
  lows += kLowPass * (sample - lows);
  const float heard = sample + kTreble * (sample - lows);
  m_power += kPerSample * (2 * heard * heard - m_power);
}

void Limiter::BeginBlock() {
  // Each block restores this share of the gain that the limiter has taken away: the full gain is back within half a
  // second.
  constexpr float kRecoveryPerBlock = 0.01f;
  const float leaving = m_safeGain;
  m_safeGain = std::min(kCeiling / std::max(std::exchange(m_peak, 0.0f), kCeiling),
                        std::sqrt(kMaxPower / std::max(m_power, kMaxPower)));
  m_gain = m_nextGain;
  m_nextGain = std::min({leaving, m_safeGain, m_gain + (1 - m_gain) * kRecoveryPerBlock});
}

}  // namespace rt
