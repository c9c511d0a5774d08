#include "runtime/input/ui_input_module.h"

#include <SDL2/SDL_clipboard.h>
#include <SDL2/SDL_keyboard.h>

#include "runtime/core/clock.h"
#include "runtime/input/devices.h"
#include "runtime/input/input_mapping.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/focus.h"

RT_DESCRIBE(rt::UiInputModule) {
  type.editor("_Horizontal", &UiInputModule::_Horizontal)
      .editor("_Vertical", &UiInputModule::_Vertical)
      .editor("_Submit", &UiInputModule::_Submit)
      .editor("_Cancel", &UiInputModule::_Cancel);
}

namespace rt {

constexpr double kEcho = 0.5;  // seconds, in which nobody reads anything new
constexpr double kDoublePress = 0.25;
constexpr double kHaste = 0.8;  // more than from one blow to the next

static void Paste() {
  std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), &SDL_free);
  if (text) Focus::Type(text.get());
}

static void Write(const Typing& event) {
  static constexpr std::pair<SDL_Keycode, EditKey> kEdits[] = {
      {SDLK_LEFT, EditKey::Left}, {SDLK_RIGHT, EditKey::Right},         {SDLK_HOME, EditKey::Home},
      {SDLK_END, EditKey::End},   {SDLK_BACKSPACE, EditKey::Backspace}, {SDLK_DELETE, EditKey::Delete}};

  if (!event.text.empty()) return Focus::Type(event.text);
  if (event.key == SDLK_TAB) return Focus::Tab(event.shift);
  if (event.control && event.key == SDLK_a) return Focus::Edit(EditKey::SelectAll);
  if ((event.control && event.key == SDLK_v) || (event.shift && event.key == SDLK_INSERT)) return Paste();
  for (auto [key, edit] : kEdits)
    if (key == event.key) Focus::Edit(edit);
}

// The system composes letters, and shows its keyboard, only while a text is being written.
static void SetWriting(bool writing) {
  Devices::current().writing = writing;
  if (writing == bool(SDL_IsTextInputActive())) return;
  if (writing) SDL_StartTextInput();
  else SDL_StopTextInput();
}

void UiInputModule::OnEnable() {
  InputMapping& mapping = InputMapping::current();
  mapping.uiModule = this;
  m_horizontal = mapping.config().FindAction(_Horizontal);
  m_vertical = mapping.config().FindAction(_Vertical);
  m_submit = mapping.config().FindAction(_Submit);
  m_cancel = mapping.config().FindAction(_Cancel);
}

void UiInputModule::Feed() {
  Devices& devices = Devices::current();
  NoteHands();
  for (const Pointing& event : devices.pointing()) Point(event);
  for (const Typing& event : devices.typing())
    if (Focus::typing()) Write(event);
  // By number: a handler may hand the interface to another player.
  auto& all = InputMapping::current().players();
  for (std::size_t i = 0; i < players.size(); ++i) Navigate(all.at(std::size_t(players[i])));
  for (const InputPlayer& player : all)
    if (!std::ranges::count(players, player.id)) IsSubmitted(player);  // it may be the first of two
  // A field that is lit takes letters. Without keys it waits to be pressed: the system then covers half the screen with
  // its own.
  if (m_hasKeys) Focus::BeginTyping();
  SetWriting(Focus::typing());
}

void UiInputModule::NoteHands() {
  const Devices& devices = Devices::current();
  auto used = [](const Controller* device) { return device->lastActive() == Clock::current().frame; };
  const bool key = used(&devices.keyboard), pad = std::ranges::any_of(devices.gamepads.connected(), used);
  if (key || pad) Focus::ShowRing();
  for (const Pointing& event : devices.pointing()) m_hasKeys = !event.finger;
  if (key || pad) m_hasKeys = key;
}

static bool IsPushed(const ActionState& axis) {
  return axis.positive.pressed || axis.negative.pressed;
}

void UiInputModule::IgnoreHeldDirections() {
  for (int id : players) {
    const InputPlayer& player = InputMapping::current().players().at(std::size_t(id));
    m_heldX = IsPushed(player.state(m_horizontal));
    m_heldY = IsPushed(player.state(m_vertical));
  }
}

void UiInputModule::IgnoreEcho() {
  m_echoSince = Clock::current().unscaledTime;
}

void UiInputModule::IgnoreHaste() {
  m_hasteSince = Clock::current().unscaledTime;
}

// Clicks need none of this: who goes on to click on an answer means it.
void UiInputModule::IgnoreHammering() {
  for (double submit : m_lastSubmits) m_hasteSince = std::max(m_hasteSince, submit);
}

void UiInputModule::IgnoreDoublePress() {
  m_doubleSince = Clock::current().unscaledTime;
}

bool UiInputModule::IsSubmitted(const InputPlayer& player) {
  if (!player.state(m_submit).positive.down()) return false;
  m_lastSubmits.resize(InputMapping::current().players().size(), -kEcho);
  double& last = m_lastSubmits[std::size_t(player.id)];
  if (IsHasty() || IsEcho(last)) return false;
  last = Clock::current().unscaledTime;
  return true;
}

bool UiInputModule::IsHasty() {
  const bool hasty = m_hasteSince >= 0 && Clock::current().unscaledTime - m_hasteSince < kHaste;
  if (hasty) IgnoreHaste();
  return hasty;
}

// Of a press at that time, which was meant for what was there before. Who hammers makes several of them.
bool UiInputModule::IsEcho(double last) const {
  const double ago = Clock::current().unscaledTime - last;
  return (last <= m_echoSince && ago < kEcho) || (last <= m_doubleSince && ago < kDoublePress);
}

// Who goes on to click somewhere else means it.
bool UiInputModule::IsSecondClick(Vec2 position) {
  constexpr float kSamePlace = 30;  // units
  const bool same = (std::exchange(m_lastClickAt, position) - position).Length() < kSamePlace * Canvas::pixelsPerUnit();
  if (same && IsEcho(m_lastClick)) return true;
  m_lastClick = Clock::current().unscaledTime;
  return false;
}

void UiInputModule::Point(const Pointing& event) {
  if (!(event.finger ? allowTouchInput : allowMouseInput)) return;
  const int id = event.finger ? event.id : PointerEvent::kMouse;
  switch (event.kind) {
    case Pointing::Kind::Move: return Focus::PointerMove(event.position, id);
    case Pointing::Kind::Press:
      return IsHasty() || IsSecondClick(event.position) ? Focus::PointerMove(event.position, id)
                                                        : Focus::PointerDown(event.position, id);
    case Pointing::Kind::Release: return Focus::PointerUp(event.position, id);
    case Pointing::Kind::Cancel: return Focus::PointerLost(id);
    case Pointing::Kind::Wheel: return Focus::Wheel(event.position, event.notches);
  }
}

void UiInputModule::Navigate(InputPlayer& player) {
  const ActionState &x = player.state(m_horizontal), &y = player.state(m_vertical);
  m_heldX &= IsPushed(x);
  m_heldY &= IsPushed(y);
  // A stick that is held askew moves along its stronger axis only.
  const bool across = m_heldY || (!m_heldX && std::abs(x.value) > std::abs(y.value));
  const ActionState& axis = across ? x : y;
  const bool moves = axis.positive.repeated || axis.negative.repeated;
  if (!(across ? m_heldX : m_heldY) && moves && !IsHasty()) {
    if (axis.positive.repeated) Focus::Move(across ? Side::Right : Side::Up);
    if (axis.negative.repeated) Focus::Move(across ? Side::Left : Side::Down);
  }

  if (IsSubmitted(player)) Focus::Submit();
  // What closes a dropdown must not close its window, too.
  if (player.state(m_cancel).positive.down() && Focus::Cancel()) player.UseUp(m_cancel);
}

}  // namespace rt
