#pragma once

#include "kit/books.h"

namespace kit {

// What must hold whatever the players do. A test in which they press at random has it look after each frame:
//
//   Referee referee;
//   afterFrame = [&] { referee.Look(players); };
//
// What is wrong for longer than the game may take to catch up fails the test, with all that it takes to see it again.
// Two questions interrupt the play, so the test says when to ask them.
class Referee {
 public:
  void Look(const std::vector<Player*>& party);  // the first is the master, or else the one who leads

  // They let go of everything: each window closes by its key, and each hero can walk. Takes some seconds.
  void ExpectThemToGoOn(const std::vector<Player*>& party);
  // In a copy of the process, so that the play goes on as if nothing had been. `end` saves in some way, ends the game
  // and continues it.
  void ExpectASaveToKeepAll(const std::vector<Player*>& party, const std::function<void()>& end);

  int findings() const { return m_findings; }
  float seconds() const;  // that it has seen

 private:
  struct Doubt {
    float first = 0, last = -1;  // when it came up, and when it was last confirmed
  };
  struct Size {
    double memory, frame, saves;  // MB, ms of work, kB
  };

  void LookAt(const Player& player, const Player& master);
  void LookAtTheWindows(const Player& player);
  void LookAtItsPlace(const Player& player);
  void LookAround(const Player& player);
  void Measure(const Player& player);
  void Wonder(const Player& player, const std::string& what, float patience, float sinceLastLook = 0);  // in seconds
  void Report(const Player& player, std::string_view what);

  std::vector<Player*> m_party;
  Books m_books;
  std::map<std::string, Doubt> m_doubts;
  std::map<const Player*, std::pair<rt::Vec3, float>> m_walks;  // for how long it has wanted to leave that place
  std::vector<Size> m_sizes;
  double m_work = 0;  // seconds of the processor, as of the last size
  int m_frames = 0, m_interruptions = 0;
  int m_findings = 0, m_faults = 0;  // of any kind, as of the last look
};

}  // namespace kit
