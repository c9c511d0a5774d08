#pragma once

#include <array>
#include <span>

namespace rt {

// Look-ahead limiter: lowers the volume just before a peak that would be clipped, and while many sounds together exceed
// kMaxPower. Then raises it slowly again. Delays the sound by 3 ms.
class Limiter {
 public:
  // The highest value of a sample. Between two samples the wave may rise a little higher, but still stays 1 dB below
  // the maximum.
  static constexpr float kCeiling = 0.8f;
  // The maximum loudness of 0.1 s, about -15 LUFS: the sum of the mean squares of both channels.
  static constexpr float kMaxPower = 0.037f;

  void Apply(std::span<float> samples);  // interleaved stereo, any number of pairs

 private:
  static constexpr std::size_t kBlockSize = 64;  // pairs

  void MeasureLoudness(float sample, float& lows);
  void BeginBlock();

  // A ring buffer of two blocks. While one is played, the other is complete, so its peak is known. New samples take the
  // place of those just played.
  // The gain changes linearly between two values that are both low enough for the block being played, so all values
  // between them are, too.
  std::array<float, 4 * kBlockSize> m_delayLine{};
  std::size_t m_delayIndex = 0;      // where in m_delayLine the next sample is played, and then replaced
  float m_peak = 0;                  // the peak of the block that is coming in
  float m_power = 0;                 // the loudness of the last 0.1 s that came in, like kMaxPower
  std::array<float, 2> m_lows{};     // each channel without its treble
  float m_safeGain = 1;              // the gain that the last complete block allows
  float m_gain = 1, m_nextGain = 1;  // at the beginning and at the end of the block being played
};

}  // namespace rt
