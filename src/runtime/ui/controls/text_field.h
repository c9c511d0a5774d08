#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/actions.h"
#include "runtime/ui/controls/control.h"

namespace rt {

class Text;

// A text field of one line. When it's selected by keyboard or mouse, typing starts at once (BeginEditOnce); with a
// gamepad or a finger, it starts with a click or a submit.
class TextField : public Control, public IClickHandler, public ISubmitHandler {
  RT_CLASS(TextField, Control)
 public:
  Ref<Text> _Label;
  Ref<SceneObject> _Hint;  // active while the field is empty
  int _MaxLength = 200;    // letters that a player may enter
  Ref<Control> _Next;      // where a submit leads: to this field, or it presses this button; null: down
  Actions _OnChange, _OnEndEdit;
  Signal<const std::string&> onChange, onEndEdit;

  const std::string& text() const { return m_text; }
  void SetText(std::string text);  // a change runs the handlers at once

  bool isEditing() const { return m_editing; }
  void BeginEdit();
  void BeginEditOnce();  // starts the typing, once after each selection
  void EndEdit();
  void Type(std::string_view text);  // without line breaks and other control characters
  void Edit(EditKey key);

  void OnDisable() override;
  void OnSelect() override;
  void OnDeselect() override;
  void OnPointerClick(const PointerEvent& event) override;
  void OnSubmit() override;
  void OnMove(Side side) override;
  bool OnCancel() override;  // restores the text from before the typing; true when that differs

 private:
  void Replace(std::size_t from, std::size_t to, std::string_view by);
  void ShowValue();

  std::string m_text, m_textBeforeEdit;
  std::size_t m_caret = 0;  // in bytes
  bool m_awaitsTyping = false, m_editing = false, m_allSelected = false;
};

}  // namespace rt
