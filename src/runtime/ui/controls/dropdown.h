#pragma once

#include "runtime/ui/controls/button.h"

namespace rt {

class Text;

// One of several texts, chosen from a list that opens under it.
class Dropdown : public Control, public IClickHandler, public ISubmitHandler {
  RT_CLASS(Dropdown, Control)
 public:
  Ref<Text> _Label;
  Ref<Rect> _List;   // an inactive child with a canvas
  Ref<Button> _Row;  // inactive, inside the list: copied for each option
  Actions _OnChange;
  Signal<int> onChange;

  const std::vector<std::string>& options() const { return m_options; }
  // The texts to show; keeps the value in range, without calling the handlers.
  void SetOptions(std::vector<std::string> options);
  int value() const { return m_value; }
  void SetValue(int value);  // a change runs the handlers at once

  bool open() const;
  void Open();
  void Close();

  void OnUpdate() override;
  void OnDisable() override;
  void OnPointerClick(const PointerEvent&) override { OnSubmit(); }
  void OnSubmit() override;
  bool OnCancel() override;

 private:
  int ClampToOptions(int value) const;
  void ShowValue();
  std::vector<std::string> m_options;
  int m_value = 0;
  std::vector<Ref<Button>> m_rows;
  Ref<SceneObject> m_lastSelected;
};

}  // namespace rt
