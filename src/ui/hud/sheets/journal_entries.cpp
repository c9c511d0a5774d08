#include "ui/hud/sheets/journal_entries.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/image.h"

RT_DESCRIBE(rpg::ui::TaskSlot) {
  RT_EDITOR(_Test, _Progress, _Check);
}

RT_DESCRIBE(rpg::ui::JournalTask) {
  RT_EDITOR(_TaskSlot, _Button);
  RT_CALL(UI_OnSelect);
}

RT_DESCRIBE(rpg::ui::JournalLocation) {
  RT_EDITOR(_TextLocationName);
}

RT_DESCRIBE(rpg::ui::JournalDialog) {
  RT_EDITOR(_Caption, _Button);
  RT_CALL(UI_OnSelect);
}

RT_DESCRIBE(rpg::ui::JournalSpeech) {
  RT_EDITOR(_Caption, _Text);
}

RT_DESCRIBE(rpg::ui::CharactersChar) {
  RT_EDITOR(_Name, _Button);
  RT_CALL(UI_OnSelect);
}

namespace rpg::ui {

void TaskSlot::SetProgress(float progress) {
  _Progress->SetValue(progress);
  _Progress->object().SetActive(progress > 0 && progress < 1);  // only a task that counts something has a progress bar
  _Check->SetEnabled(progress >= 1);
}

void TaskSlot::Clear() {
  SetText({});
  SetProgress(0);
}

}  // namespace rpg::ui
