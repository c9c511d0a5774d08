#pragma once

#include <array>
#include <cstddef>

namespace rt {

// How large the scene is drawn where the processor fills its pixels: as large as leaves time for 60 pictures a second.
// It grows and shrinks in steps that nobody notices. The interface keeps its size.
class SceneScale {
 public:
  float share() const { return kSteps[m_step]; }  // of the sides
  void Took(float milliseconds);                  // to make a picture

 private:
  static constexpr float kSteps[] = {1, 0.95f, 0.9f, 0.85f, 0.8f, 0.75f};

  std::size_t m_step = 0;
  std::array<float, 30> m_times{};  // of the pictures that are looked at together
  std::size_t m_pictures = 0;
  int m_calm = 0;      // how often there was time for more
  int m_patience = 3;  // how often that must be; growing too soon doubles it
  bool m_grown = false;
};

}  // namespace rt
