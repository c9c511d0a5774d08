#pragma once

#include "kit/tree_test.h"

namespace test {

// What the doubles of doubles.cpp have done: "+a" started, "a" ticked, "-a" ended.
inline rt::PerPeer<std::string> diary;

struct DoublesTest : kit::TreeTest {
  static std::string Read() { return std::exchange(*diary, {}); }
  // What happens in the next frames, with a bar between them.
  static std::string Play(int frames) {
    std::string all;
    for (int i = 0; i < frames; ++i) {
      Frames();
      all += (i ? "|" : "") + Read();
    }
    return all;
  }
};

}  // namespace test
