#pragma once

#include "kit/books.h"

namespace kit {

// What must hold whatever the players do. A test in which they press at random has it look after each frame:
//
//   Referee referee;
//   afterFrame = [&] { referee.Look(players); };
//
// What is wrong for longer than the game may take to catch up fails the test, with all that it takes to see it again.
class Referee {
 public:
  void Look(const std::vector<Player*>& party);  // the first is the master, or else the one who leads
  int findings() const { return m_findings; }
  float seconds() const { return m_seconds; }  // that it has seen

 private:
  void LookAt(const Player& player, const Player& master);
  void LookAtTheWindows(const Player& player);
  void Doubt(const Player& player, std::string what, float patience);  // in seconds
  void Report(const Player& player, std::string_view what);

  std::vector<Player*> m_party;
  Books m_books;
  std::map<std::string, float> m_doubts, m_doubtsBefore;  // for so many seconds
  float m_seconds = 0;
  int m_findings = 0, m_faults = 0;  // of any kind, as of the last look
};

}  // namespace kit
