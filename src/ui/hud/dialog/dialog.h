#pragma once

#include <array>
#include <functional>
#include <map>

#include "game/events/tq_event_records.h"
#include "game/journal.h"
#include "runtime/scene/actions.h"
#include "runtime/scene/component.h"

namespace rt {
class Button;
class Image;
class Text;
}  // namespace rt

namespace rpg {

class IInputActions;

// One of the things that the hero could say.
class DialogAnswer : public rt::Component {
  RT_CLASS(DialogAnswer, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;
  rt::Ref<rt::Button> _Button;

  void SetText(std::string text);
  void SetDialogOwner(bool owner);
  void SelelectAnswer();  // by its key: it shows as chosen for a moment, and then is

 private:
  rt::Routine SelectAnserInt();
};

}  // namespace rpg

namespace rpg::ui {

// A box of a dialogue. The HUD has one for each kind of speech. Only the player whose hero talks can work it.
class Dialog : public rt::Component {
  RT_CLASS(Dialog, rt::Component)
 public:
  using Start = game::TQEvents::StartDialogParams;
  using SpeechParams = game::TQEvents::DialogSpeechParams;
  using OnNext = std::function<void(std::string senderID)>;  // of the chosen answer; none: the player just goes on

  // All but the text may be missing.
  rt::Ref<rt::Text> _Text, _HeroName, _NPCName;
  rt::Ref<rt::Image> _HeroIcon;
  rt::Ref<rt::Transform> _NPCIcon;  // the portrait is made below it
  rt::Ref<DialogAnswer> _AnswerText1, _AnswerText2, _AnswerText3;
  rt::Ref<rt::Button> _ButtonNext;
  rt::Ref<rt::SceneObject> _Back;
  rt::Actions _OpenDialogActions, _ShowDialogActions, _CloseDialogActions;
  bool _ExperienceDialog = false;  // writes nothing into the journal

  void ReinitDialog(const Start& data, std::shared_ptr<game::Journal::Conversation> converastion, OnNext next);
  void Open();  // the first box of a dialogue
  void SetVisible(bool visible);
  void SetSpeech(const SpeechParams& speech, std::string senderID);  // the text, or one more answer
  void ManualUpdate(float dt);
  void Close();
  void UpdateNavigation();

  void Next();
  void Answer(int index);

 protected:
  std::vector<rt::Ref<rt::SceneObject>> m_toDestroy;  // with the speech

 private:
  static constexpr int kAnswers = 3;

  struct Speech {
    SpeechParams param;
    std::string senderID;
    bool offered = false;
  };

  std::array<rt::Ref<DialogAnswer>, kAnswers> answers() const { return {_AnswerText1, _AnswerText2, _AnswerText3}; }
  void AddToJournal(const SpeechParams& speech);
  int NumberFor(const std::string& answerID);  // from 0; -1 when all are taken
  void HideAnswers();
  void Clear();

  std::array<Speech, kAnswers> m_speeches;
  std::string m_questionID;
  std::map<std::string, std::array<std::string, kAnswers>> m_numbers;  // by question: whose number each was last
  OnNext m_next;
  std::shared_ptr<game::Journal::Conversation> m_converastion;
  bool m_owner = false;  // its hero talks at this screen; else the player only listens
  rt::Ref<rt::SceneObject> m_prevSelection;
};

}  // namespace rpg::ui
