#include "ui/menus/main_menu.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/control.h"
#include "ui/framework/navigation_builder.h"
#include "ui/framework/ui.h"

namespace rpg::ui {

using Links = NavigationBuilder;

rt::Control* MainMenu::GetGameSlotSelectable(int index, rt::Transform& slots) {
  return index >= 0 && index < int(slots.childCount()) ? slots.child(index).Get<rt::Control>() : nullptr;
}

void MainMenu::BuildNavigationForGameSlots(rt::Transform& slots, const rt::Ref<rt::Control>& down, bool selectFirst) {
  const int count = int(slots.childCount());
  if (count == 0) return;
  for (int i = 0; i < count; ++i) {
    rt::Control* entry = GetGameSlotSelectable(i, slots);
    if (i > 0) Links::SetUp(entry, GetGameSlotSelectable(i - 1, slots));
    Links::SetDown(entry, i + 1 < count ? GetGameSlotSelectable(i + 1, slots) : down.get());
  }
  Links::SetUp(down, GetGameSlotSelectable(count - 1, slots));
  if (selectFirst) UI::Select(&slots.child(0).object());
}

void MainMenu::BuildNavigation(rt::Transform& slots, bool selectFirst) {
  BuildNavigationForGameSlots(slots, _ButtonCouch->object().activeSelf() ? _ButtonCouch : _ButtonSingle, selectFirst);
  SetGameEventNavigation(slots);
  SetTrophiesNavigation(slots);
  BuildBottomButtonsNavigation(slots);
}

void MainMenu::SetGameEventNavigation(rt::Transform& slots) {
  rt::Control *first = GetGameSlotSelectable(0, slots), *previous = nullptr, *lastPlay = nullptr;
  for (Event* event : m_events) {
    if (!event->isOn) continue;
    lastPlay = event->_ButtonPlay.get();
    for (rt::Control* button : event->_On->GetAllInChildren<rt::Control>(false)) {
      Links::SetDown(previous, button);
      Links::SetUp(button, previous);
      Links::SetLeft(button, first);
      previous = button;
    }
  }
  Links::SetDown(previous, first);
  Links::SetUp(first, lastPlay);
  for (rt::Transform* entry : slots.children()) Links::SetRight(entry->Get<rt::Control>(), lastPlay);
}

void MainMenu::SetTrophiesNavigation(rt::Transform& slots) {
  Links::SetRight(_TrophyStory._Button, GetGameSlotSelectable(0, slots));
  for (rt::Transform* entry : slots.children()) Links::SetLeft(entry->Get<rt::Control>(), _TrophyStory._Button);
}

void MainMenu::BuildBottomButtonsNavigation(rt::Transform& saveSlots) {
  rt::Control *above = GetGameSlotSelectable(int(saveSlots.childCount()) - 1, saveSlots), *previous = nullptr;
  for (rt::Transform* child : _BottomButtons->children()) {
    rt::Control* button = child->Get<rt::Control>();
    if (!button || !child->object().activeSelf()) continue;
    Links::SetLeft(button, previous);
    Links::SetRight(previous, button);
    Links::SetUp(button, above);
    previous = button;
  }
}

}  // namespace rpg::ui
