#pragma once

#include "runtime/core/math.h"

namespace rt {

// Debounce for prompts: how long a player must have pressed nothing before a press can answer a new prompt. An earlier
// press was meant for what was there before.
enum class PromptDelay {
  Quick,    // only ignores the second half of a double press: some players read and trade fast
  Details,  // like Quick, but also ignores the second half of a slow double click: nobody hurries in details
  Usual,    // half a second: nobody can read the prompt faster
  Costly,   // longer, since a second press at the same thing would spend much, and hardly anybody wants two
  // For a prompt that may come up below the pointer, while the player still clicks there. Keys are treated as by Usual,
  // but clicks don't count until the prompt has been visible for half a second. After that, fast clicks count on a
  // ClickArea, but not on a control, since they might choose an answer.
  UnderPointer,
  // For a prompt that may come up in the middle of a fight. An early press restarts the delay, so a player who presses
  // again and again has to pause first.
  Deliberate,
};

// Decides which presses and clicks answer a prompt. Players are named by their id.
class PromptGuard {
 public:
  void OnPrompt(PromptDelay answer);
  // Call it for every player, also for those who don't control the interface now: the press may be an attack, or the
  // first half of a double press, just before a prompt comes up for that player.
  void OnPress(int player);
  void OnNewDirection(int player);
  void OnMove(int player);  // the selection has moved

  // False for half a second if a click has led the player to the prompt. Ask it also for keys that choose an answer
  // directly.
  bool AcceptsKeys(int player);
  bool AcceptsPress(int player);  // of "submit"
  bool AcceptsMove(int player);   // also for "cancel": only a Deliberate prompt ignores these
  bool AcceptsClick(Vec2 position);

 private:
  // The presses of one player, or of the mouse. Times are unscaled seconds.
  struct History {
    double lastPress = -1;
    double acceptedFrom = 0;  // earlier presses are ignored
    double keysFrom = 0;      // the same, but moving the selection doesn't change it
  };

  bool hadDeliberatePrompt() const;  // in the last few seconds
  // `minViewTime`: how many seconds a Deliberate prompt must have been visible.
  bool Accepts(const History& history, double minViewTime) const;
  void RestartDelay(History& history) const;  // after a press that came too early

  std::map<int, History> m_players;
  History m_mouse;
  Vec2 m_lastClickAt;
  double m_deliberateSince = -10;    // when the last Deliberate prompt came up
  double m_underPointerSince = -10;  // the same for UnderPointer; -10 again once a click has counted
};

}  // namespace rt
