/*
 * Lets the player pick one of several texts. Open copies the row template for each option, and a
 * click on a copy closes the list and hands its index to SetValue, which updates the label and
 * calls the handlers. While the list is open, OnUpdate follows the selection: it scrolls to the
 * selected row, or closes the list once the selection is elsewhere. Whether the list object is
 * active serves as the open state.
 */
#include "runtime/ui/controls/dropdown.h"

#include "runtime/scene/world.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/scroll_view.h"
#include "runtime/ui/text.h"

namespace rt {

RT_DESCRIBE(rt::Dropdown) {
  RT_EDITOR(_Label, _List, _Row, _OnChange);
  RT_CALL(SetValue);
}

void Dropdown::SetOptions(std::vector<std::string> options) {
  Close();
  m_options = std::move(options);
  m_value = ClampToOptions(m_value);
  ShowValue();
}

int Dropdown::ClampToOptions(int value) const {
  // The outer max also covers an empty list, where min gives -1: the value is then 0. With 3
  // options, 5 becomes 2.
  return std::max(0, std::min(value, int(m_options.size()) - 1));
}

void Dropdown::SetValue(int value) {
  value = ClampToOptions(value);
  if (std::exchange(m_value, value) == value) return;
  ShowValue();
  _OnChange.Invoke();
  onChange(value);
}

void Dropdown::ShowValue() {
  if (_Label) _Label->SetText(m_options.empty() ? "" : m_options[std::size_t(m_value)]);
}

bool Dropdown::open() const {
  return _List && _List->object().activeSelf();
}

void Dropdown::Open() {
  if (open() || m_options.empty() || !_List || !_Row) return;
  for (int i = 0; const std::string& option : m_options) {
    Button& row = *World::current().Copy(*_Row, _Row->transform().parent());
    row.object().SetName(option);
    row.object().SetActive(true);
    if (Text* label = row.object().GetInChildren<Text>()) label->SetText(option);
    row.onClick.Add(this, [this, value = i++] {
      Close();
      SetValue(value);
    });
    m_rows.emplace_back(&row);
  }
  _List->object().SetActive(true);
  // The list opens below the box. With too little room there, it covers the box, and begins still higher if need be.
  Vec2 own = rect().size();
  _List->_Width = Units(own.x);
  _List->MarkLayout();
  const float lacking = _List->size().y - rect().screenArea().min.y / Canvas::pixelsPerUnit();
  // For a box 40 high, 20 lacking gives an offset of 0, level with the box's top, and 100 lacking
  // gives -60, which is 60 above it.
  _List->SetPlace(Spot::Top, {0, lacking > 0 ? std::min(own.y - lacking, 0.0f) : own.y});
  // There is one row for each option and the value is kept within the options, so the index is in
  // range.
  m_rows[std::size_t(m_value)]->Select();
}

void Dropdown::Close() {
  if (!open()) return;
  // Takes the selection back to the box before the row that holds it is destroyed.
  if (Focus::selected() && Focus::selected()->transform().IsChildOf(transform())) Select();
  _List->object().SetActive(false);
  for (const Ref<Button>& row : std::exchange(m_rows, {}))
    if (row) World::current().DestroyImmediate(&row->object());
}

void Dropdown::OnUpdate() {
  if (!open() || m_lastSelected == Focus::selected()) return;
  m_lastSelected = Focus::selected();
  Control* row = Focus::selectedControl();
  // Close leaves a selection outside the dropdown where it is.
  if (!row || !row->transform().IsChildOf(transform())) return Close();
  if (auto* list = _List->object().GetInChildren<ScrollView>(); list && row != this) list->Reveal(row->rect());
}

void Dropdown::OnDisable() {
  Control::OnDisable();
  Close();
}

void Dropdown::OnSubmit() {
  if (!canBeUsed()) return;
  PlaySound();
  open() ? Close() : Open();
}

bool Dropdown::OnCancel() {
  // Asked before closing, since the press is used up only if a list was open.
  bool was = open();
  Close();
  return was;
}

}  // namespace rt
