/*
 * Shows one wayside note at a time. Enabled notes join a list that is kept per peer, and the last
 * one has its card active; when it is disabled, the one before it gets its card back. Each update
 * matches the readers with the local heroes to choose the rows of keys, and HideUnlessRead
 * switches the card off or on when a reader is near a fight.
 */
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

static rt::PerPeer<std::vector<rt::Ref<MarginNote>>> s_activeNotes;  // the latest is the last

static void ShowLatestCard() {
  for (const auto& note : *s_activeNotes) note->_Card->SetActive(note == s_activeNotes->back());
}

void MarginNote::OnCreate() {
  Localization::LocalizeUI(&object());
}

// Shows a row of keys for each kind of device that the readers have now: the keyboard, and each kind of gamepad.
void MarginNote::OnUpdate() {
  const auto& heroes = App::game()->localHeroes();
  std::vector<std::string> kinds;  // the keyboard's is empty
  for (int i = 0; i < std::ssize(heroes); ++i) {
    const IInputActions* input = GameInput::GetPlayerInput(i);
    // A local hero's index is also the index of his player's input.
    auto isHe = [&](const auto& reader) { return reader && reader->loid() == heroes[i]->instanceID(); };
    if (!input || input->lastUsed() == InputType::None || std::ranges::none_of(m_readers, isHe)) continue;
    const std::string kind = input->hasKeyboard() ? "" : input->GetFirstJoystic()->controllerID();
    if (std::ranges::count(kinds, kind)) continue;
    // Takes the next free row: a keyboard and one kind of gamepad fill rows 0 and 1. More kinds
    // than rows would make `at` throw.
    rt::SceneObject& row = *_Keys.at(kinds.size());
    kinds.push_back(kind);
    row.SetActive(true);
    ui::ControlHint::ShowKeysOf(i, row);
  }
  // Starts at 1 or later, so row 0 stays as it was while no reader has used a device.
  for (std::size_t i = std::max<std::size_t>(kinds.size(), 1); i < _Keys.size(); ++i) _Keys[i]->SetActive(false);
}

MarginNote* MarginNote::shown() {
  return s_activeNotes->empty() ? nullptr : s_activeNotes->back().get();
}

void MarginNote::HideUnlessRead(rt::Vec3 fight) {
  constexpr float kReadingDistance = 2.5f, kFightRange = 20;  // metres
  MarginNote* note = shown();
  if (!note) return;
  auto hasReaderAt = [&](rt::Vec3 place, float distance) {
    return std::ranges::any_of(note->m_readers, [&](const auto& reader) {
      return reader && rt::Distance(reader->transform().position(), place) < distance;
    });
  };
  const rt::Vec3 sign = note->transform().parent()->position();
  // With no reader within 20 m of the fight, the card is left alone. Otherwise it shows only if a
  // reader is within 2.5 m of the note's parent.
  if (hasReaderAt(fight, kFightRange)) note->_Card->SetActive(hasReaderAt(sign, kReadingDistance));
}

void MarginNote::OnEnable() {
  s_activeNotes->emplace_back(this);
  ShowLatestCard();
}

void MarginNote::OnDisable() {
  std::erase(*s_activeNotes, this);
  ShowLatestCard();
}

}  // namespace rpg
