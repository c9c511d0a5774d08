#include "runtime/input/ui_input_module.h"

#include <SDL2/SDL_clipboard.h>
#include <SDL2/SDL_keyboard.h>

#include "runtime/input/devices.h"
#include "runtime/input/input_mapping.h"
#include "runtime/ui/focus.h"

RT_DESCRIBE(rt::UiInputModule) {
  type.editor("_Horizontal", &UiInputModule::_Horizontal)
      .editor("_Vertical", &UiInputModule::_Vertical)
      .editor("_Submit", &UiInputModule::_Submit)
      .editor("_Cancel", &UiInputModule::_Cancel);
}

namespace rt {

static void Paste() {
  std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), &SDL_free);
  if (text) Focus::Type(text.get());
}

static void Write(const Typing& event) {
  static constexpr std::pair<SDL_Keycode, EditKey> kEdits[] = {
      {SDLK_LEFT, EditKey::Left}, {SDLK_RIGHT, EditKey::Right},         {SDLK_HOME, EditKey::Home},
      {SDLK_END, EditKey::End},   {SDLK_BACKSPACE, EditKey::Backspace}, {SDLK_DELETE, EditKey::Delete}};

  if (!event.text.empty()) return Focus::Type(event.text);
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
  for (const Pointing& event : devices.pointing()) Point(event);
  for (const Typing& event : devices.typing())
    if (Focus::typing()) Write(event);
  // By number: a handler may hand the interface to another player.
  for (std::size_t i = 0; i < players.size(); ++i)
    Navigate(InputMapping::current().players().at(std::size_t(players[i])));
  SetWriting(Focus::typing());
}

void UiInputModule::Point(const Pointing& event) const {
  if (!(event.finger ? allowTouchInput : allowMouseInput)) return;
  const int id = event.finger ? event.id : PointerEvent::kMouse;
  switch (event.kind) {
    case Pointing::Kind::Move: return Focus::PointerMove(event.position, id);
    case Pointing::Kind::Press: return Focus::PointerDown(event.position, id);
    case Pointing::Kind::Release: return Focus::PointerUp(event.position, id);
    case Pointing::Kind::Cancel: return Focus::PointerLost(id);
    case Pointing::Kind::Wheel: return Focus::Wheel(event.position, event.notches);
  }
}

void UiInputModule::Navigate(InputPlayer& player) const {
  // A stick that is held askew moves along its stronger axis only.
  const ActionState &x = player.state(m_horizontal), &y = player.state(m_vertical);
  const bool across = std::abs(x.value) > std::abs(y.value);
  const ActionState& axis = across ? x : y;
  if (axis.positive.repeated) Focus::Move(across ? Side::Right : Side::Up);
  if (axis.negative.repeated) Focus::Move(across ? Side::Left : Side::Down);

  if (player.state(m_submit).positive.down()) Focus::Submit();
  // What closes a dropdown must not close its window, too.
  if (player.state(m_cancel).positive.down() && Focus::Cancel()) player.UseUp(m_cancel);
}

}  // namespace rt
