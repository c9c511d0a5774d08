#include "runtime/input/ui_input_module.h"

#include <SDL2/SDL_clipboard.h>
#include <SDL2/SDL_keyboard.h>

#include "runtime/core/clock.h"
#include "runtime/input/devices.h"
#include "runtime/input/input_mapping.h"
#include "runtime/ui/focus.h"

RT_DESCRIBE(rt::UiInputModule) {
  RT_EDITOR(_Horizontal, _Vertical, _Submit, _Cancel);
}

namespace rt {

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
  for (const InputPlayer& player : all)
    if (player.state(m_submitAction).positive.down()) m_prompts.OnPress(player.id);
  for (std::size_t i = 0; i < players.size() && !ignoresPresses(); ++i) Navigate(all.at(std::size_t(players[i])));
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
  m_prompts.OnPrompt(answer);
  IgnoreHeldDirections();
}

void UiInputModule::IgnorePresses() {
  m_ignoredFrame = Clock::current().frame;
}

bool UiInputModule::ignoresPresses() const {
  return m_ignoredFrame == Clock::current().frame;
}

void UiInputModule::SendPointer(const PointerInput& event) {
  if (!(event.finger ? allowTouchInput : allowMouseInput)) return;
  const int id = event.finger ? event.id : PointerEvent::kMouseID;
  switch (event.kind) {
    case PointerInput::Kind::Move: return Focus::PointerMove(event.position, id);
    case PointerInput::Kind::Press:
      return m_prompts.AcceptsClick(event.position) && !ignoresPresses() ? Focus::PointerDown(event.position, id)
                                                                         : Focus::PointerMove(event.position, id);
    case PointerInput::Kind::Release: return Focus::PointerUp(event.position, id);
    case PointerInput::Kind::Cancel: return Focus::PointerLost(id);
    case PointerInput::Kind::Wheel: return Focus::Wheel(event.position, event.notches);
  }
}

void UiInputModule::Navigate(InputPlayer& player) {
  const bool mayMove = m_prompts.AcceptsMove(player.id);
  const bool submits = player.state(m_submitAction).positive.down() && m_prompts.AcceptsPress(player.id);
  const ActionState &x = player.state(m_horizontalAction), &y = player.state(m_verticalAction);
  m_ignoresX &= IsPushed(x);
  m_ignoresY &= IsPushed(y);
  // A stick that is held diagonally moves along its stronger axis only.
  const bool across = m_ignoresY || (!m_ignoresX && std::abs(x.value) > std::abs(y.value));
  const ActionState& axis = across ? x : y;
  const bool moves = !(across ? m_ignoresX : m_ignoresY) && (axis.positive.repeated || axis.negative.repeated);
  if (moves && mayMove) {
    if (axis.positive.repeated) Focus::Move(across ? Side::Right : Side::Up);
    if (axis.negative.repeated) Focus::Move(across ? Side::Left : Side::Down);
    m_prompts.OnMove(player.id);
  }

  if (axis.positive.down() || axis.negative.down()) m_prompts.OnNewDirection(player.id);
  if (submits) Focus::Submit();
  // Uses up a press that closes a dropdown: it must not also close the window, or use a skill, which has the same
  // button on a gamepad.
  if (player.state(m_cancelAction).positive.down() && (!mayMove || Focus::Cancel()))
    player.ConsumePress(m_cancelAction);
}

}  // namespace rt
