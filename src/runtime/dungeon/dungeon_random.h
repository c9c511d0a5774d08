#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace rt {

// The dungeon generator's own random numbers (SplitMix64). The distributions and shuffles of standard libraries differ,
// but a saved dungeon must be the same with each of them.
class DungeonRandom {
 public:
  explicit DungeonRandom(int seed) : m_state(std::uint32_t(seed)) {}

  int NextBelow(std::size_t count) {
    std::uint64_t bits = m_state += 0x9e3779b97f4a7c15;
    bits = (bits ^ bits >> 30) * 0xbf58476d1ce4e5b9;
    bits = (bits ^ bits >> 27) * 0x94d049bb133111eb;
    return int(((bits ^ bits >> 31) >> 32) * count >> 32);
  }
  int NextWithin(std::array<int, 2> range) { return range[0] + NextBelow(range[1] - range[0] + 1); }

  template <class T>
  void Shuffle(std::vector<T>& list) {
    for (std::size_t left = list.size(); left > 1; --left) std::swap(list[left - 1], list[NextBelow(left)]);
  }

 private:
  std::uint64_t m_state;
};

}  // namespace rt
