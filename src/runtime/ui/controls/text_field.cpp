/*
 * Edits a UTF-8 text whose caret is a byte offset. Type inserts and Edit moves the caret or
 * deletes; changes of the text go through Replace, which sets the caret, refreshes the label and
 * calls the handlers. Being selected only sets m_awaitsTyping, with which BeginEditOnce starts an
 * edit. Submitting, cancelling, losing the selection and being disabled end it.
 */
#include "runtime/ui/controls/text_field.h"

#include "runtime/core/text.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"

namespace rt {

RT_DESCRIBE(rt::TextField) {
  RT_EDITOR(_Label, _Hint, _MaxLength, _Next, _OnChange, _OnEndEdit);
  RT_CALL(SetText);
}

static bool BeginsLetter(char byte) {
  // Continuation bytes have the form 10xxxxxx; any other byte begins a letter.
  return (byte & 0xc0) != 0x80;
}

// Leaves the caret behind the new text. _MaxLength is not applied here, only in Type.
void TextField::SetText(std::string text) {
  if (text != m_text) Replace(0, m_text.size(), text);
}

void TextField::Replace(std::size_t from, std::size_t to, std::string_view by) {
  // Has to be compared before the text is replaced. An equal text still moves the caret, but calls
  // no handlers.
  bool changed = m_text.compare(from, to - from, by) != 0;
  m_text.replace(from, to - from, by);
  m_caret = from + by.size();
  m_allSelected = false;
  ShowValue();
  if (!changed) return;
  _OnChange.Invoke();
  onChange(std::string(m_text));
}

void TextField::ShowValue() {
  if (_Hint) _Hint->SetActive(m_text.empty() && !m_editing);
  if (!_Label) return;
  _Label->SetText(m_text);
  _Label->caret = m_editing ? std::optional(Text::Caret{m_caret, m_allSelected}) : std::nullopt;
  _Label->MarkLayout();
}

void TextField::BeginEdit() {
  if (m_editing || !canBeUsed()) return;
  if (Focus::selected() != &object()) Select();
  // Cleared after Select, since OnSelect sets it.
  m_awaitsTyping = false;
  m_editing = true;
  m_textBeforeEdit = m_text;
  Edit(EditKey::End);
}

void TextField::BeginEditOnce() {
  if (m_awaitsTyping) BeginEdit();
}

void TextField::EndEdit() {
  // Cleared first, so that a handler which deselects or disables the field does not end the edit
  // twice.
  if (!std::exchange(m_editing, false)) return;
  ShowValue();
  _OnEndEdit.Invoke();
  onEndEdit(std::string(m_text));
}

void TextField::Type(std::string_view text) {
  std::size_t from = m_allSelected ? 0 : m_caret, to = m_allSelected ? m_text.size() : m_caret;
  // Counts letters, not bytes. With a limit of 10 and 8 letters there is room for 2, or for 10 if
  // all is selected and about to be replaced.
  auto room = _MaxLength - (m_allSelected ? 0 : std::ranges::count_if(m_text, BeginsLetter));
  std::string taken;
  for (char byte : ToUtf8(ToUtf16(text))) {  // the conversion repairs broken UTF-8
    if (std::uint8_t(byte) < ' ' || byte == 0x7f) continue;
    // Room is checked only where a letter begins, so the last letter that fits keeps all its
    // bytes.
    if (BeginsLetter(byte) && room-- <= 0) break;
    taken += byte;
  }
  if (!taken.empty()) Replace(from, to, taken);
}

void TextField::Edit(EditKey key) {
  // These become the beginnings of the letters before and after the caret, so that a step or a
  // deletion never splits one.
  std::size_t before = m_caret, after = m_caret;
  while (before > 0 && !BeginsLetter(m_text[--before])) {
  }
  // At the end of the text this reads the string's terminating zero, which counts as a beginning
  // and stops the loop.
  while (after < m_text.size() && !BeginsLetter(m_text[++after])) {
  }
  // With all selected, Left goes to the start, Right goes to the end, and both deletions take
  // everything.
  if (m_allSelected) before = 0, after = m_text.size();
  switch (key) {
    case EditKey::Backspace: return Replace(before, m_allSelected ? after : m_caret, "");
    case EditKey::Delete: return Replace(m_allSelected ? before : m_caret, after, "");
    case EditKey::Left: m_caret = before; break;
    case EditKey::Right: m_caret = after; break;
    case EditKey::Home: m_caret = 0; break;
    case EditKey::End:
    case EditKey::SelectAll: m_caret = m_text.size(); break;
  }
  m_allSelected = key == EditKey::SelectAll;
  ShowValue();
}

void TextField::OnDisable() {
  Control::OnDisable();
  EndEdit();
}

void TextField::OnSelect() {
  Control::OnSelect();
  m_awaitsTyping = true;
}

void TextField::OnDeselect() {
  Control::OnDeselect();
  EndEdit();
}

void TextField::OnPointerClick(const PointerEvent& event) {
  BeginEdit();
  std::optional<Vec2> at = m_editing && _Label ? _Label->rect().FromScreen(event.position) : std::nullopt;
  if (!at) return;
  std::size_t place = _Label->IndexNear(at->x);
  // Replaces nothing: this puts the caret at the click and drops the selection of the whole text.
  Replace(place, place, "");
}

void TextField::OnSubmit() {
  if (!m_editing) return BeginEdit();
  if (_Next && !_Next->canBeUsed()) return;  // something is still missing: keeps typing here
  EndEdit();
  if (!_Next) return Control::OnMove(Side::Down);
  // A button that comes next is pressed at once instead of being selected.
  if (auto* button = dynamic_cast<Button*>(_Next.get())) button->OnSubmit();
  else _Next->Select();
}

void TextField::OnMove(Side side) {
  if (!m_editing || side == Side::Up || side == Side::Down) return Control::OnMove(side);
  Edit(side == Side::Left ? EditKey::Left : EditKey::Right);
}

bool TextField::OnCancel() {
  if (!m_editing) return false;
  // Compared before the old text is put back. The edit ends either way, but the press is used up
  // only if there was a change to undo.
  const bool changed = m_text != m_textBeforeEdit;
  SetText(m_textBeforeEdit);
  EndEdit();
  return changed;
}

}  // namespace rt
