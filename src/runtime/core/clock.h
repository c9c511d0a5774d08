#pragma once

#include <cstdint>
#include <random>

namespace rt {

// The peer's time. Frame steps, time scale, frame number and random seed are set from outside, so that the game can run
// without a screen, faster than real time, and reproducibly.
struct Clock {
  std::int32_t frame = 0;
  float unscaledDelta = 0;  // seconds since the last frame
  float timeScale = 1;      // 0 pauses physics, triggers, agents, animators of the scene and timed destruction
  float fixedDelta = 0.02f;
  float maxStep = 1 / 3.0f;
  double unscaledTime = 0;  // sum of the steps
  double time = 0;          // sum of the scaled steps

  float delta() const { return unscaledDelta * timeScale; }
  // Scaled seconds by which bodies, agents, animators and splines advance. It is limited: after a long frame all of
  // them fall behind together.
  float step() const { return delta() < maxStep ? delta() : maxStep; }
  void Advance(float seconds) {
    ++frame;
    unscaledDelta = seconds;
    unscaledTime += seconds;
    time += step();
  }

  static Clock& current();  // the running peer's clock
};

// The peer's only random number generator.
using RandomEngine = std::mt19937;
RandomEngine& randomEngine();
void SeedRandom(std::uint32_t seed);

}  // namespace rt
