#include "ui/hud/sheets/journal_entries.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/image.h"

RT_DESCRIBE(rpg::ui::TaskSlot) {
  type.editor("_Test", &TaskSlot::_Test).editor("_Progress", &TaskSlot::_Progress).editor("_Check", &TaskSlot::_Check);
}

RT_DESCRIBE(rpg::ui::JournalTask) {
  type.editor("_TaskSlot", &JournalTask::_TaskSlot)
      .editor("_Button", &JournalTask::_Button)
      .call("UI_OnSelect", &JournalTask::UI_OnSelect);
}

RT_DESCRIBE(rpg::ui::JournalLocation) {
  type.editor("_TextLocationName", &JournalLocation::_TextLocationName);
}

RT_DESCRIBE(rpg::ui::JournalDialog) {
  type.editor("_Caption", &JournalDialog::_Caption)
      .editor("_Button", &JournalDialog::_Button)
      .call("UI_OnSelect", &JournalDialog::UI_OnSelect);
}

RT_DESCRIBE(rpg::ui::JournalSpeech) {
  type.editor("_Caption", &JournalSpeech::_Caption).editor("_Text", &JournalSpeech::_Text);
}

RT_DESCRIBE(rpg::ui::CharactersChar) {
  type.editor("_Name", &CharactersChar::_Name)
      .editor("_Button", &CharactersChar::_Button)
      .call("UI_OnSelect", &CharactersChar::UI_OnSelect);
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
