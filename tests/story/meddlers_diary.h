#pragma once

#include "kit/player.h"

namespace story {

// Where players at random spend their time, and which kinds of deeds they do how often.
class Diary {
 public:
  Diary();
  void Look(const std::vector<kit::Player*>& party);  // after each frame; the first is the master
  void Enter(const std::string& deed) { ++m_deeds[deed]; }
  std::string Summary() const;

 private:
  std::map<std::string, int> m_frames;  // by place, of the first
  std::map<std::string, int> m_deeds;   // also what never happens
  std::map<kit::Machine*, std::size_t> m_read;
};

}  // namespace story
