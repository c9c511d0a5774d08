#pragma once

#include "kit/books.h"

namespace kit {

// What must hold whatever the players do. A test in which they press at random has it look after each frame:
//
//   Referee referee;
//   afterFrame = [&] { referee.Look(players); };
//
// What is wrong for longer than the game may take to catch up fails the test, with all that it takes to see it again.
// The two functions Expect... interrupt the play, so the test decides when to call them.
class Referee {
 public:
  void Look(const std::vector<Player*>& party);  // the first is the master, or else the one who leads

  // The players release all keys. Then each window must close by its key, and each hero must be able to walk. Takes
  // some seconds.
  void ExpectThemToGoOn(const std::vector<Player*>& party);
  // Runs in a copy of the process, so that the play isn't affected. `end` has to save in some way, end the game and
  // continue it.
  void ExpectASaveToKeepAll(const std::vector<Player*>& party, const std::function<void()>& end);

  int findings() const { return m_findings; }
  float seconds() const;  // how long it has watched the game

 private:
  struct Doubt {
    float first = 0, last = -1;  // seconds: when the doubt arose, and when it was last confirmed
  };
  struct Size {
    double memory, frame, saves;  // MB, milliseconds of processor time per frame, kB
  };

  void LookAt(const Player& player, const Player& master);
  void LookAtTheWindows(const Player& player);
  void LookAtItsPlace(const Player& player);
  void LookAtTheTasks();
  void LookAround(const Player& player);
  void Measure(const Player& player);
  // the last two are in seconds
  void Wonder(const Player& player, const std::string& what, float patience, float sinceLastLook = 0);
  void Report(const Player& player, std::string_view what);

  std::vector<Player*> m_party;
  Books m_books;
  std::map<std::string, Doubt> m_doubts;
  // a place, and for how many seconds the player has tried to leave it
  std::map<const Player*, std::pair<rt::Vec3, float>> m_walks;
  std::vector<Size> m_sizes;
  double m_work = 0;  // seconds of processor time at the last measurement
  int m_frames = 0, m_interruptions = 0;
  int m_findings = 0, m_faults = 0;  // of any kind, as of the last look
};

}  // namespace kit
