#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "runtime/core/clock.h"

namespace vald::math {

// The game's random numbers: Random::Default.Next(6). Every number, character and byte uses exactly one uniform draw in
// [0, 1).
class Random {
 public:
  static Random Default;  // draws from the engine of the running peer

  Random();  // a sequence of its own, seeded from the peer's engine

  int nextInt();             // [0, 2^31 - 1)
  float nextFloat();         // [0, 1)
  float nextFloatSym();      // [-1, 1)
  bool nextBool();           // true for the lower half
  int nextSign();            // 1 for the lower half, else -1
  float nextAngleDegree();   // 0 to 360
  float nextAngleRadians();  // 0 to 2 pi

  bool NextProbability(float prob);  // draws nothing for 0 or less and for 1 or more

  int Next(int a) { return Next(0, a); }
  int Next(int a, int b);  // [a, b); a when that range is empty
  int NextSym(int a);      // -(a - 1) to a - 1
  float Next(float a);     // 0 to a
  float Next(float a, float b);
  float NextSym(float a);  // -a to a

  std::string NextString(int length);  // of letters, digits, "<" and ">"
  std::vector<std::uint8_t> NextBytes(int length);

  // Makes the running peer's Default take its draws from `source` instead of the engine; null ends that.
  static void SetDefaultSource(std::function<double()> source);

 private:
  constexpr explicit Random(std::nullptr_t) {}
  double Draw();

  std::unique_ptr<rt::RandomEngine> m_generator;  // null for Default
};

}  // namespace vald::math
