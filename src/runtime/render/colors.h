#pragma once

#include <vector>

#include "runtime/core/math.h"

namespace rt {

constexpr Color kWhite{1, 1, 1, 1};

constexpr Color Tint(Color a, Color b) {
  return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a};
}

constexpr Color Mix(Color a, Color b, float t) {
  return {Lerp(a.r, b.r, t), Lerp(a.g, b.g, t), Lerp(a.b, b.b, t), Lerp(a.a, b.a, t)};
}

// Interpolates between evenly spaced colours or numbers, at t from 0 to 1.
template <class T>
T InterpolateSteps(const std::vector<T>& steps, float t, T otherwise) {
  if (steps.empty()) return otherwise;
  float at = std::clamp(t, 0.0f, 1.0f) * float(steps.size() - 1);
  auto from = std::size_t(at), to = std::min(from + 1, steps.size() - 1);
  if constexpr (std::is_same_v<T, Color>) return Mix(steps[from], steps[to], at - float(from));
  else return Lerp(steps[from], steps[to], at - float(from));
}

// Red, green, blue and alpha, 0 to 255.
constexpr std::array<std::uint8_t, 4> ToBytes(Color color) {
  auto byte = [](float value) { return std::uint8_t(value > 0 ? std::min(value, 1.0f) * 255 + 0.5f : 0); };
  return {byte(color.r), byte(color.g), byte(color.b), byte(color.a)};
}

}  // namespace rt
