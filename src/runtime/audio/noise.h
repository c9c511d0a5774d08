#pragma once

#include <cmath>
#include <cstdint>
#include <numbers>

namespace rt {

// White noise through a band-pass filter, about as loud as a sine at every pitch. It has its own random numbers:
// playing a sound must not change those of the game.
class Noise {
 public:
  explicit Noise(std::uint32_t seed) : m_randomState(seed * 2654435761u) {}

  void Tune(float cyclesPerSample) {
    m_filterCoefficient = std::tan(std::numbers::pi_v<float> * cyclesPerSample);
    m_damping = 1 / (1 + m_filterCoefficient * (m_filterCoefficient + 1));
    m_gain = 0.7f * std::sqrt((1 + m_filterCoefficient) / m_filterCoefficient);
  }
  float Next() {
    m_randomState = m_randomState * 1664525 + 1013904223;
    float white = float(std::int32_t(m_randomState)) * 0x1p-31f;
    float band = (m_band + m_filterCoefficient * (white - m_low)) * m_damping;
    m_low += 2 * m_filterCoefficient * band;
    m_band = 2 * band - m_band;
    return band * m_gain;
  }

 private:
  std::uint32_t m_randomState;
  float m_filterCoefficient = 0, m_damping = 1, m_gain = 0, m_band = 0, m_low = 0;
};

}  // namespace rt
