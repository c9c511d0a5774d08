#pragma once

#include "runtime/ui/controls/button.h"

namespace rt {
class Text;
}

namespace rpg::game {
enum class GameDifficulty;
}

namespace rpg::ui {

// One of a few values between two arrows, UI/Kit/selector. Left and right step it while it is selected.
class ListControl : public rt::Component {
  RT_CLASS(ListControl, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;
  rt::Ref<rt::Button> _Button, _ButtonLeft, _ButtonRight;
  bool _Loop = false;
  rt::Actions _InteractableOnActions, _InteractableOffActions;

  rt::Signal<int> onSelectedIndexChanged;  // after every step, also one against an end; never by the setters

  int selectedIndex() const { return m_selectedIndex; }
  void SetSelectedIndex(int index);
  void SetValues(std::vector<std::string> values);
  void ChangeIndex(int change);

  rt::Button* selectable() const { return _Button.get(); }
  bool interactable() const { return _Button->interactable(); }
  void SetInteractable(bool interactable);

  // The difficulties that a game of this one may change to; all three for None. Gives them as listed.
  static std::vector<game::GameDifficulty> InitAsDifficulty(const rt::Ref<ListControl>& list,
                                                            game::GameDifficulty current);
  static std::string GetDifficultyString(game::GameDifficulty difficulty);

  void UI_OnClick() { UI_OnClickRight(); }
  void UI_OnClickRight();
  void UI_OnClickLeft();

  void OnUpdate() override;

 private:
  int last() const { return std::max(int(m_values.size()) - 1, 0); }

  std::vector<std::string> m_values;
  int m_selectedIndex = 0;
  bool m_wasSelected = false;
};

// The button of a ListControl: left and right don't carry the selection off to whatever lies beside it.
class ListControlButton : public rt::Button {
  RT_CLASS(ListControlButton, rt::Button)
 public:
  bool Keeps(rt::Side side) override;
  void OnMove(rt::Side side) override;
};

}  // namespace rpg::ui
