#include "runtime/input/ui_input_module.h"

#include <SDL2/SDL_clipboard.h>
#include <SDL2/SDL_keyboard.h>

#include "runtime/core/clock.h"
#include "runtime/input/devices.h"
#include "runtime/input/input_mapping.h"
#include "runtime/input/press_trace.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/click_area.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/focus.h"

RT_DESCRIBE(rt::UiInputModule) {
  RT_EDITOR(_Horizontal, _Vertical, _Submit, _Cancel);
}

namespace rt {

// By PromptDelay: how many seconds after a press another press doesn't count as an answer. For Deliberate, this is
// longer than the time between two attacks.
constexpr double kPromptDelays[] = {0.25, 0.25, 0.5, 0.8, 0.5, 0.8};
// How many seconds it takes to see what has come up: earlier presses don't answer it.
constexpr double kMinViewTime = 0.25;
constexpr double kMinAimTime = 0.5;     // seconds that it takes to move the pointer to an answer as well
constexpr double kFastClickGap = 0.35;  // seconds; somebody who clicks faster than this isn't reading
constexpr double kRestartWindow = 3;    // seconds in which early presses restart the delay of a new prompt

static void Paste() {
  std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), &SDL_free);
  if (text) Focus::Type(text.get());
}

static void Write(const KeyInput& event) {
  static constexpr std::pair<SDL_Keycode, EditKey> kEditKeys[] = {
      {SDLK_LEFT, EditKey::Left}, {SDLK_RIGHT, EditKey::Right},         {SDLK_HOME, EditKey::Home},
      {SDLK_END, EditKey::End},   {SDLK_BACKSPACE, EditKey::Backspace}, {SDLK_DELETE, EditKey::Delete}};

  if (!event.text.empty()) return Focus::Type(event.text);
  if (event.key == SDLK_TAB) return Focus::Tab(event.shift);
  if (event.control && event.key == SDLK_a) return Focus::Edit(EditKey::SelectAll);
  if ((event.control && event.key == SDLK_v) || (event.shift && event.key == SDLK_INSERT)) return Paste();
  for (auto [key, edit] : kEditKeys)
    if (key == event.key) Focus::Edit(edit);
}

// Tells the system whether a text is being typed. Only then does it compose letters and show its on-screen keyboard.
static void SetTextInput(bool isTextInputActive) {
  Devices::current().isTextInputActive = isTextInputActive;
  if (isTextInputActive == bool(SDL_IsTextInputActive())) return;
  if (isTextInputActive) SDL_StartTextInput();
  else SDL_StopTextInput();
}

void UiInputModule::OnEnable() {
  InputMapping& mapping = InputMapping::current();
  mapping.uiModule = this;
  m_horizontalAction = mapping.config().FindAction(_Horizontal);
  m_verticalAction = mapping.config().FindAction(_Vertical);
  m_submitAction = mapping.config().FindAction(_Submit);
  m_cancelAction = mapping.config().FindAction(_Cancel);
}

void UiInputModule::FeedFocus() {
  Devices& devices = Devices::current();
  TrackDevices();
  for (const PointerInput& event : devices.pointerInputs()) SendPointer(event);
  for (const KeyInput& event : devices.keyInputs())
    if (Focus::isTyping()) Write(event);
  // Iterates by index, since a handler may change `players`.
  auto& all = InputMapping::current().players();
  TrackPresses();
  for (std::size_t i = 0; i < players.size(); ++i) Navigate(all.at(std::size_t(players[i])));
  // With a keyboard, a focused text field takes letters at once. Without one it has to be pressed first, since the
  // system's on-screen keyboard covers half the screen.
  if (m_usesKeys) Focus::BeginTyping();
  SetTextInput(Focus::isTyping());
}

void UiInputModule::TrackDevices() {
  const Devices& devices = Devices::current();
  auto used = [](const Controller* device) { return device->lastActiveFrame() == Clock::current().frame; };
  const bool key = used(&devices.keyboard), pad = std::ranges::any_of(devices.gamepads.connected(), used);
  if (key || pad) Focus::ShowRing();
  for (const PointerInput& event : devices.pointerInputs()) m_usesKeys = !event.finger;
  if (key || pad) m_usesKeys = key;
}

static bool IsPushed(const ActionState& axis) {
  return axis.positive.pressed || axis.negative.pressed;
}

void UiInputModule::IgnoreHeldDirections() {
  for (int id : players) {
    const InputPlayer& player = InputMapping::current().players().at(std::size_t(id));
    m_ignoresX = IsPushed(player.state(m_horizontalAction));
    m_ignoresY = IsPushed(player.state(m_verticalAction));
  }
}

void UiInputModule::IgnoreEarlyPresses(PromptDelay answer) {
  const double now = Clock::current().unscaledTime;
  if (answer == PromptDelay::Deliberate) m_deliberateSince = now;
  auto wait = [](PressHistory& history, PromptDelay delay) {
    history.acceptedFrom = std::max(history.acceptedFrom, history.lastPress + kPromptDelays[int(delay)]);
  };
  for (PressHistory& history : m_histories) {
    wait(history, answer);
    // A click may have led the hero there, and the key that he would have needed comes a moment too late.
    if (answer == PromptDelay::Costly) history.acceptedFrom = std::max(history.acceptedFrom, now + kMinAimTime);
  }
  wait(m_mouse, answer == PromptDelay::Details ? PromptDelay::Usual : answer);
  if (answer == PromptDelay::UnderPointer) {
    m_underPointerSince = now;
    m_mouse.acceptedFrom = now + kPromptDelays[int(answer)];
  }
  IgnoreHeldDirections();
}

// Notes the presses of all players, also of those who don't control the interface now: a press may be an attack, or the
// first half of a double press, just before a prompt comes up for that player.
void UiInputModule::TrackPresses() {
  const auto& all = InputMapping::current().players();
  m_histories.resize(all.size());
  for (const InputPlayer& player : all)
    if (player.state(m_submitAction).positive.down())
      m_histories[std::size_t(player.id)].lastPress = Clock::current().unscaledTime;
}

bool UiInputModule::hadDeliberatePrompt() const {
  return Clock::current().unscaledTime - m_deliberateSince < kRestartWindow;
}

bool UiInputModule::Accepts(const PressHistory& history, double minViewTime) const {
  const double now = Clock::current().unscaledTime;
  return now >= history.acceptedFrom && now - m_deliberateSince >= minViewTime;
}

void UiInputModule::RestartDelay(PressHistory& history) const {
  if (hadDeliberatePrompt())
    history.acceptedFrom = Clock::current().unscaledTime + kPromptDelays[int(PromptDelay::Deliberate)];
}

// Whether a click counts as an answer. A click at another place than the last one was aimed at what is there, and needs
// no pause. On a ClickArea, nobody has to aim.
bool UiInputModule::AcceptsClick(Vec2 position) {
  constexpr float kSamePlaceDistance = 30;  // units
  const double now = Clock::current().unscaledTime;
  const SceneObject* hit = Focus::HitAt(position);
  const bool onArea = hit && hit->GetInParents<ClickArea>() && !hit->GetInParents<Control>();
  const float distance = (std::exchange(m_lastClickAt, position) - position).Length();
  const bool aimed = !onArea && distance >= kSamePlaceDistance * Canvas::pixelsPerUnit();
  m_mouse.lastPress = now;
  if (aimed) m_mouse.acceptedFrom = 0;
  const bool answers = Accepts(m_mouse, kMinAimTime);
  if (answers) {
    m_underPointerSince = -10;
  } else {
    TracePress("the interface ignores the click: too soon for what has just come up");
    if (!onArea && now - m_underPointerSince < kRestartWindow)
      m_mouse.acceptedFrom = std::max(m_mouse.acceptedFrom, now + kFastClickGap);
    if (!aimed) RestartDelay(m_mouse);
  }
  return answers;
}

void UiInputModule::SendPointer(const PointerInput& event) {
  if (!(event.finger ? allowTouchInput : allowMouseInput)) return;
  const int id = event.finger ? event.id : PointerEvent::kMouseID;
  switch (event.kind) {
    case PointerInput::Kind::Move: return Focus::PointerMove(event.position, id);
    case PointerInput::Kind::Press:
      return AcceptsClick(event.position) ? Focus::PointerDown(event.position, id)
                                          : Focus::PointerMove(event.position, id);
    case PointerInput::Kind::Release: return Focus::PointerUp(event.position, id);
    case PointerInput::Kind::Cancel: return Focus::PointerLost(id);
    case PointerInput::Kind::Wheel: return Focus::Wheel(event.position, event.notches);
  }
}

void UiInputModule::Navigate(InputPlayer& player) {
  PressHistory& history = m_histories[std::size_t(player.id)];
  const bool answers = Accepts(history, kMinViewTime), submits = player.state(m_submitAction).positive.down();
  const ActionState &x = player.state(m_horizontalAction), &y = player.state(m_verticalAction);
  m_ignoresX &= IsPushed(x);
  m_ignoresY &= IsPushed(y);
  // A stick that is held diagonally moves along its stronger axis only.
  const bool across = m_ignoresY || (!m_ignoresX && std::abs(x.value) > std::abs(y.value));
  const ActionState& axis = across ? x : y;
  const bool moves = !(across ? m_ignoresX : m_ignoresY) && (axis.positive.repeated || axis.negative.repeated);
  if (moves && (answers || !hadDeliberatePrompt())) {
    if (axis.positive.repeated) Focus::Move(across ? Side::Right : Side::Up);
    if (axis.negative.repeated) Focus::Move(across ? Side::Left : Side::Down);
    // The next press is for something else than the last one: ends the longer delay of Costly.
    history.acceptedFrom = std::min(history.acceptedFrom, history.lastPress + kPromptDelays[int(PromptDelay::Usual)]);
  }

  // Changing the selection too early restarts the delay, too: otherwise the next press would confirm the wrong answer.
  // A direction that was held before the prompt came up doesn't count: the hero was walking.
  const double shownFor = Clock::current().unscaledTime - m_deliberateSince;
  const bool chooses = (axis.positive.down() || axis.negative.down()) && shownFor >= kMinViewTime &&
                       shownFor < kPromptDelays[int(PromptDelay::Deliberate)];
  if ((submits || chooses) && !answers) RestartDelay(history);
  if (submits) TracePress("the interface {}", answers ? "submits" : "ignores it: too soon for what has just come up");
  if (submits && answers) Focus::Submit();
  // Uses up a press that closes a dropdown: it must not also close the window, or use a skill, which has the same
  // button on a gamepad.
  if (player.state(m_cancelAction).positive.down() && ((hadDeliberatePrompt() && !answers) || Focus::Cancel()))
    player.ConsumePress(m_cancelAction);
}

}  // namespace rt
