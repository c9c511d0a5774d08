#pragma once

#include <array>
#include <cstddef>

namespace rt {

// Dynamic resolution of the scene when the processor renders: the highest one that leaves time for 60 frames a second.
// It changes in steps too small to notice. The interface keeps its full resolution.
class SceneScale {
 public:
  float share() const { return kScales[m_step]; }  // the share of the full width and height
  void AddFrameTime(float milliseconds);           // call it for each frame, with the time that drawing it took

 private:
  static constexpr float kScales[] = {1, 0.95f, 0.9f, 0.85f, 0.8f, 0.75f, 0.71f, 0.67f, 0.63f, 0.59f, 0.55f};

  std::size_t m_step = 0;
  std::array<float, 30> m_times{};  // milliseconds of the last frames; judged together when the array is full
  std::size_t m_frameCount = 0;
  int m_fastRounds = 0;        // how many times in a row there was time for a higher resolution
  int m_fastRoundsNeeded = 3;  // how many times that must be to raise it; doubles when raising it was too early
  bool m_justRaised = false;
};

}  // namespace rt
