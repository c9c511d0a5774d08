#include "ui/framework/widgets/list_control.h"

#include "data/global_params.h"
#include "data/localization.h"
#include "input/input_actions.h"
#include "runtime/ui/text.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::ListControl) {
  RT_EDITOR(_Text, _Button, _ButtonLeft, _ButtonRight, _Loop, _InteractableOnActions, _InteractableOffActions);
  RT_CALL(UI_OnClick, UI_OnClickRight, UI_OnClickLeft, ChangeIndex);
}

RT_DESCRIBE(rpg::ui::ListControlButton) {}

namespace rpg::ui {

using game::GameDifficulty;

void ListControl::SetSelectedIndex(int index) {
  m_selectedIndex = std::clamp(index, 0, lastIndex());
  if (_Text && !m_values.empty()) _Text->SetText(m_values[std::size_t(m_selectedIndex)]);
}

void ListControl::SetValues(std::vector<std::string> values) {
  m_values = std::move(values);
  SetSelectedIndex(m_selectedIndex);
}

void ListControl::ChangeIndex(int change) {
  int index = m_selectedIndex + change;
  if (_Loop) index = index < 0 ? lastIndex() : index > lastIndex() ? 0 : index;
  SetSelectedIndex(index);
  onSelectedIndexChanged(m_selectedIndex);
}

void ListControl::SetInteractable(bool interactable) {
  for (const auto& button : {_Button, _ButtonLeft, _ButtonRight}) button->SetInteractable(interactable);
  (interactable ? _InteractableOnActions : _InteractableOffActions).Invoke();
}

void ListControl::UI_OnClickRight() {
  if (interactable()) ChangeIndex(1);
}

void ListControl::UI_OnClickLeft() {
  if (interactable()) ChangeIndex(-1);
}

void ListControl::OnUpdate() {
  // Ignores the press that has moved the selection here: it must not change the value, too.
  const bool selected = _Button && UI::selected() == _Button.get();
  if (!std::exchange(m_wasSelected, selected) || !selected || !UI::input()) return;
  const ITwoAxisInputAction& stick = UI::input()->uiNavigation();
  const rt::Vec2 push = stick.axes();
  if (stick.down() && std::abs(push.x) > std::abs(push.y)) push.x > 0 ? UI_OnClickRight() : UI_OnClickLeft();
}

std::vector<GameDifficulty> ListControl::InitAsDifficulty(const rt::Ref<ListControl>& list, GameDifficulty current) {
  if (!list) return {};
  auto changeable = [](GameDifficulty one) { return GlobalParams::game().GetDifficulty(one).canBeChanged; };
  std::vector<GameDifficulty> listed;
  std::vector<std::string> values;
  for (GameDifficulty one : {GameDifficulty::Easy, GameDifficulty::Normal, GameDifficulty::Hard}) {
    if (one == current) list->m_selectedIndex = int(values.size());
    if (current != GameDifficulty::None && one != current && !(changeable(current) && changeable(one))) continue;
    listed.push_back(one);
    values.push_back(GetDifficultyString(one));
  }
  list->SetValues(std::move(values));
  return listed;
}

std::string ListControl::GetDifficultyString(GameDifficulty difficulty) {
  std::string id = "difficulty_" + rt::EnumName(difficulty);
  for (char& letter : id) letter = char(std::tolower(letter));
  return Localization::GetUIText(id);
}

bool ListControlButton::UsesMove(rt::Side side) {
  return (side == rt::Side::Left || side == rt::Side::Right) && _Links.mode == rt::Links::Mode::Automatic;
}

void ListControlButton::OnMove(rt::Side side) {
  if (!UsesMove(side)) Button::OnMove(side);
}

}  // namespace rpg::ui
