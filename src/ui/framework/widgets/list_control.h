#pragma once

#include "runtime/ui/controls/button.h"

namespace rt {
class Text;
}

namespace rpg::game {
enum class GameDifficulty;
}

namespace rpg::ui {

// Selects one of a few values, with an arrow on each side: UI/Kit/selector. Left and right change the value while it is
// selected.
class ListControl : public rt::Component {
  RT_CLASS(ListControl, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;
  rt::Ref<rt::Button> _Button, _ButtonLeft, _ButtonRight;
  bool _Loop = false;
  rt::Actions _InteractableOnActions, _InteractableOffActions;

  // After every step of the player, also at the end of the list; never after a setter.
  rt::Signal<int> onSelectedIndexChanged;

  int selectedIndex() const { return m_selectedIndex; }
  void SetSelectedIndex(int index);
  void SetValues(std::vector<std::string> values);
  void ChangeIndex(int change);

  rt::Button* selectable() const { return _Button.get(); }
  bool interactable() const { return _Button->interactable(); }
  void SetInteractable(bool interactable);

  // Lists the difficulties that a game of difficulty `current` may change to; all three for None. Returns them in the
  // same order.
  static std::vector<game::GameDifficulty> InitAsDifficulty(const rt::Ref<ListControl>& list,
                                                            game::GameDifficulty current);
  static std::string GetDifficultyString(game::GameDifficulty difficulty);

  void UI_OnClick() { UI_OnClickRight(); }
  void UI_OnClickRight();
  void UI_OnClickLeft();

  void OnUpdate() override;

 private:
  int lastIndex() const { return std::max(int(m_values.size()) - 1, 0); }

  std::vector<std::string> m_values;
  int m_selectedIndex = 0;
  bool m_wasSelected = false;
};

// The button of a ListControl: left and right don't move the selection to the controls beside it.
class ListControlButton : public rt::Button {
  RT_CLASS(ListControlButton, rt::Button)
 public:
  bool UsesMove(rt::Side side) override;
  void OnMove(rt::Side side) override;
};

}  // namespace rpg::ui
