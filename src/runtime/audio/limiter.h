#pragma once

#include <array>
#include <span>

namespace rt {

// Turns down what would be too loud for the speakers, just before it comes, and slowly up again: nothing is cut off.
// Sound passes it three thousandths of a second late.
class Limiter {
 public:
  // Of a sample. The wave between two samples may rise a little higher, and stays 1 dB below the loudest all the same.
  static constexpr float kCeiling = 0.8f;

  void Apply(std::span<float> samples);  // left and right in turns, any number of pairs

 private:
  static constexpr std::size_t kBlock = 64;  // pairs

  void BeginBlock();

  // Two blocks are inside: while one goes out, the next is known whole and the one after it comes in. The gain moves in
  // a straight line between two values that the block going out can bear, so it can bear all of them.
  std::array<float, 4 * kBlock> m_line{};
  std::size_t m_at = 0;              // where in m_line the next sample goes out and in
  float m_peak = 0;                  // of the block coming in
  float m_bearable = 1;              // gain for the block that came in last
  float m_gain = 1, m_nextGain = 1;  // at the beginning and at the end of the block going out
};

}  // namespace rt
