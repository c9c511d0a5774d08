#pragma once

#include "kit/player.h"

namespace story {

// Counts where random players spend their time, and how often they do what.
class Diary {
 public:
  Diary();
  void Look(const std::vector<kit::Player*>& party);  // call it after each frame; the first player is the master
  void Enter(const std::string& deed) { ++m_deeds[deed]; }
  std::string Summary() const;

 private:
  std::map<std::string, int> m_frames;  // by location: frames that the first player has spent there
  std::map<std::string, int> m_deeds;   // lists also what has never happened
  std::map<kit::Machine*, std::size_t> m_read;
};

}  // namespace story
