#pragma once

#include "runtime/core/signal.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/text.h"

namespace rt {
class Image;
class Slider;
}  // namespace rt

// The rows in the lists of quests, journal and characters. Their templates are in UI/Hud/Sheets.
namespace rpg::ui {

class TaskSlot : public rt::Component {
  RT_CLASS(TaskSlot, rt::Component)
 public:
  rt::Ref<rt::Text> _Test;  // the task's description
  rt::Ref<rt::Slider> _Progress;
  rt::Ref<rt::Image> _Check;

  void SetText(std::string text) { _Test->SetText(std::move(text)); }
  void SetProgress(float progress);  // 0 to 1; 1: done
  void Clear();
};

class JournalTask : public rt::Component {
  RT_CLASS(JournalTask, rt::Component)
 public:
  rt::Ref<TaskSlot> _TaskSlot;
  rt::Ref<rt::Button> _Button;
  rt::Signal<JournalTask&> onSelect;

  bool interactable() const { return _Button->interactable(); }
  void SetInteractable(bool interactable) { _Button->SetInteractable(interactable); }
  void UI_OnSelect() { onSelect(*this); }
};

class JournalLocation : public rt::Component {
  RT_CLASS(JournalLocation, rt::Component)
 public:
  rt::Ref<rt::Text> _TextLocationName;

  void SetLocationName(std::string name) { _TextLocationName->SetText(std::move(name)); }
};

// A character whom the heroes have talked to.
class JournalDialog : public rt::Component {
  RT_CLASS(JournalDialog, rt::Component)
 public:
  rt::Ref<rt::Text> _Caption;
  rt::Ref<rt::Button> _Button;
  rt::Signal<JournalDialog&> onSelect;

  void SetCaption(std::string caption) { _Caption->SetText(std::move(caption)); }
  void UI_OnSelect() { onSelect(*this); }
};

class JournalSpeech : public rt::Component {
  RT_CLASS(JournalSpeech, rt::Component)
 public:
  rt::Ref<rt::Text> _Caption, _Text;  // the speaker's name, and the words

  void SetCaption(std::string caption) { _Caption->SetText(std::move(caption)); }
  void SetText(std::string text) { _Text->SetText(std::move(text)); }
};

class CharactersChar : public rt::Component {
  RT_CLASS(CharactersChar, rt::Component)
 public:
  rt::Ref<rt::Text> _Name;
  rt::Ref<rt::Button> _Button;
  rt::Signal<> onSelect;

  void SetName(std::string name) { _Name->SetText(std::move(name)); }
  void UI_OnSelect() { onSelect(); }
};

}  // namespace rpg::ui
