#include "runtime/input/prompt_guard.h"

#include "runtime/core/clock.h"
#include "runtime/input/input_mapping.h"
#include "runtime/input/press_trace.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/click_area.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/focus.h"

namespace rt {

// By PromptDelay: how many seconds after a press another press doesn't count as an answer. For Deliberate, this is
// longer than the time between two attacks.
constexpr double kPromptDelays[] = {0.25, 0.25, 0.5, 0.8, 0.5, 0.8};
// How many seconds it takes to notice a new prompt: earlier presses don't answer it.
constexpr double kMinViewTime = 0.25;
constexpr double kMinAimTime = 0.5;     // seconds to notice it, and to move the pointer to an answer
constexpr double kFastClickGap = 0.35;  // seconds; somebody who clicks faster than this isn't reading
constexpr double kRestartWindow = 3;    // seconds in which early presses restart the delay of a new prompt

static double Now() {
  return Clock::current().unscaledTime;
}

static bool HasClickedLast(const InputPlayer& player) {
  const auto& devices = player.controllers();
  auto lastUsed = std::ranges::max_element(devices, {}, [](auto& held) { return held.controller->lastActiveFrame(); });
  return lastUsed != devices.end() && lastUsed->controller->type == ControllerType::Mouse;
}

void PromptGuard::OnPrompt(PromptDelay answer) {
  if (answer == PromptDelay::Deliberate) m_deliberateSince = Now();
  auto wait = [](History& history, PromptDelay delay) {
    history.acceptedFrom = std::max(history.acceptedFrom, history.lastPress + kPromptDelays[int(delay)]);
  };
  // A click some time ago hasn't opened the prompt directly, but it may have made the hero walk here.
  const bool mayHaveWalked = Now() - m_mouse.lastPress > kMinViewTime && answer != PromptDelay::Quick;
  for (const InputPlayer& player : InputMapping::current().players()) {
    History& history = m_players[player.id];
    wait(history, answer);
    // When the hero arrives, his player may press the action key as well, though the click is enough.
    if (HasClickedLast(player) && (mayHaveWalked || answer == PromptDelay::Costly))
      history.keysFrom = Now() + kMinAimTime;
  }
  wait(m_mouse, answer == PromptDelay::Details ? PromptDelay::Usual : answer);
  if (answer == PromptDelay::UnderPointer) {
    m_underPointerSince = Now();
    m_mouse.acceptedFrom = Now() + kPromptDelays[int(answer)];
  }
}

void PromptGuard::OnPress(int player) {
  m_players[player].lastPress = Now();
}

// The next press is meant for the new selection, so the longer delay of Costly ends.
void PromptGuard::OnMove(int player) {
  History& history = m_players[player];
  history.acceptedFrom = std::min(history.acceptedFrom, history.lastPress + kPromptDelays[int(PromptDelay::Usual)]);
}

bool PromptGuard::hadDeliberatePrompt() const {
  return Now() - m_deliberateSince < kRestartWindow;
}

bool PromptGuard::Accepts(const History& history, double minViewTime) const {
  return Now() >= history.acceptedFrom && Now() - m_deliberateSince >= minViewTime;
}

void PromptGuard::RestartDelay(History& history) const {
  if (hadDeliberatePrompt()) history.acceptedFrom = Now() + kPromptDelays[int(PromptDelay::Deliberate)];
}

bool PromptGuard::AcceptsKeys(int player) {
  return Now() >= m_players[player].keysFrom;
}

bool PromptGuard::AcceptsPress(int player) {
  const bool answers = AcceptsKeys(player) && Accepts(m_players[player], kMinViewTime);
  TracePress("the interface {}", answers ? "submits" : "ignores it: too soon for what has just come up");
  if (!answers) RestartDelay(m_players[player]);
  return answers;
}

bool PromptGuard::AcceptsMove(int player) {
  return Accepts(m_players[player], kMinViewTime) || !hadDeliberatePrompt();
}

// Changing the selection too early restarts the delay, too: otherwise the next press would confirm the wrong answer. A
// direction that was held before the prompt came up doesn't count: the hero was walking.
void PromptGuard::OnNewDirection(int player) {
  const double shownFor = Now() - m_deliberateSince;
  const bool isEarly = shownFor >= kMinViewTime && shownFor < kPromptDelays[int(PromptDelay::Deliberate)];
  if (isEarly && !AcceptsMove(player)) RestartDelay(m_players[player]);
}

// Accepts a click without a pause if it is at another place than the last one: then the player has aimed at what is
// there. Not on a ClickArea, which is so large that nobody has to aim.
bool PromptGuard::AcceptsClick(Vec2 position) {
  constexpr float kSamePlaceDistance = 30;  // units
  const SceneObject* hit = Focus::HitAt(position);
  const bool onArea = hit && hit->GetInParents<ClickArea>() && !hit->GetInParents<Control>();
  const float distance = (std::exchange(m_lastClickAt, position) - position).Length();
  const bool aimed = !onArea && distance >= kSamePlaceDistance * Canvas::pixelsPerUnit();
  m_mouse.lastPress = Now();
  if (aimed) m_mouse.acceptedFrom = 0;
  const bool answers = Accepts(m_mouse, kMinAimTime);
  if (answers) {
    m_underPointerSince = -10;
  } else {
    TracePress("the interface ignores the click: too soon for what has just come up");
    if (!onArea && Now() - m_underPointerSince < kRestartWindow)
      m_mouse.acceptedFrom = std::max(m_mouse.acceptedFrom, Now() + kFastClickGap);
    if (!aimed) RestartDelay(m_mouse);
  }
  return answers;
}

}  // namespace rt
