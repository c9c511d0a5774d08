#include "stage/margin_note.h"

#include "data/localization.h"
#include "game/game.h"
#include "input/game_input.h"
#include "runtime/scene/scene_object.h"
#include "shell/app.h"
#include "stage/game_item_object.h"
#include "ui/framework/hints/control_hint.h"

RT_DESCRIBE(rpg::MarginNote) {
  RT_EDITOR(_Card, _Keys);
}

namespace rpg {

static rt::PerPeer<rt::Ref<MarginNote>> s_shownNote;

void MarginNote::OnCreate() {
  Localization::LocalizeUI(&object());
}

// Shows the keys of the reader who has the keyboard, and the buttons of each kind of gamepad that the others have.
void MarginNote::ShowKeysOf(std::span<const rt::Ref<gameobject::GameItemObject>> readers) {
  m_readers.assign(readers.begin(), readers.end());
  const auto& heroes = App::game()->localHeroes();
  auto row = _Keys.begin();
  std::vector<std::string> kinds;  // of gamepads; the keyboard's is empty
  for (bool keyboard : {true, false})
    for (int i = 0; i < std::ssize(heroes); ++i) {
      const IInputActions* input = GameInput::GetPlayerInput(i);
      auto isHe = [&](const auto& reader) { return reader && reader->loid() == heroes[i]->instanceID(); };
      if (row == _Keys.end() || !input || input->hasKeyboard() != keyboard || std::ranges::none_of(readers, isHe))
        continue;
      const auto pad = keyboard ? nullptr : input->GetFirstJoystic();
      const std::string kind = pad ? pad->controllerID() : "";
      if (std::ranges::count(kinds, kind)) continue;
      kinds.push_back(kind);
      (*row)->SetActive(true);
      ui::ControlHint::ShowKeysOf(i, **row++);
    }
  for (; row != _Keys.end(); ++row)
    if (row != _Keys.begin()) (*row)->SetActive(false);
}

MarginNote* MarginNote::shown() {
  const rt::Ref<MarginNote>& note = *s_shownNote;
  return note && note->object().activeInHierarchy() ? note.get() : nullptr;
}

void MarginNote::HideUnlessRead() {
  constexpr float kReadingDistance = 2.5f;  // metres
  MarginNote* note = shown();
  if (!note) return;
  const rt::Vec3 sign = note->transform().parent()->position();
  note->_Card->SetActive(std::ranges::any_of(note->m_readers, [&](const auto& reader) {
    return reader && rt::Distance(reader->transform().position(), sign) < kReadingDistance;
  }));
}

void MarginNote::OnEnable() {
  MarginNote* before = shown();
  if (before && before != this) before->object().SetActive(false);
  *s_shownNote = this;
  _Card->SetActive(true);
}

}  // namespace rpg
