#pragma once

#include <array>
#include <span>

namespace rt {

// Look-ahead limiter: lowers the volume just before a passage that would be too loud, and raises it slowly again, so
// that nothing is clipped. Delays the sound by 3 ms.
class Limiter {
 public:
  // The highest value of a sample. Between two samples the wave may rise a little higher, but still stays 1 dB below
  // the maximum.
  static constexpr float kCeiling = 0.8f;

  void Apply(std::span<float> samples);  // interleaved stereo, any number of pairs

 private:
  static constexpr std::size_t kBlockSize = 64;  // pairs

  void BeginBlock();

  // A ring buffer of two blocks. While one is played, the other is complete, so its peak is known. New samples take the
  // place of those just played.
  // The gain changes linearly between two values that are both low enough for the block being played, so all values
  // between them are, too.
  std::array<float, 4 * kBlockSize> m_delayLine{};
  std::size_t m_delayIndex = 0;      // where in m_delayLine the next sample is played, and then replaced
  float m_peak = 0;                  // the peak of the block that is coming in
  float m_safeGain = 1;              // the gain that the last complete block allows
  float m_gain = 1, m_nextGain = 1;  // at the beginning and at the end of the block being played
};

}  // namespace rt
