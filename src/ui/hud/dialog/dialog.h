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

// One of the answers that the player can choose.
class DialogAnswer : public rt::Component {
  RT_CLASS(DialogAnswer, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;
  rt::Ref<rt::Button> _Button;

  void SetText(std::string text);
  void SetDialogOwner(bool owner);
  void SelelectAnswer();  // the player has chosen this answer by its key: highlights it for a moment, then submits it

 private:
  rt::Routine SelectAnserInt();
};

}  // namespace rpg

namespace rpg::ui {

// A box of a dialogue. The HUD has one for each kind of speech. Only the player whose hero talks can control it.
class Dialog : public rt::Component {
  RT_CLASS(Dialog, rt::Component)
 public:
  using Start = game::TQEvents::StartDialogParams;
  using SpeechParams = game::TQEvents::DialogSpeechParams;
  // Gets the id of the chosen answer; empty: the player just continues.
  using OnNext = std::function<void(std::string senderID)>;

  // Everything but _Text may be missing.
  rt::Ref<rt::Text> _Text, _HeroName, _NPCName;
  rt::Ref<rt::Image> _HeroIcon;
  rt::Ref<rt::Transform> _NPCIcon;  // the portrait is created below it
  rt::Ref<DialogAnswer> _AnswerText1, _AnswerText2, _AnswerText3;
  rt::Ref<rt::Button> _ButtonNext;
  rt::Ref<rt::SceneObject> _Back;
  rt::Actions _OpenDialogActions, _ShowDialogActions, _CloseDialogActions;
  bool _ExperienceDialog = false;  // isn't written to the journal

  void ReinitDialog(const Start& data, std::shared_ptr<game::Journal::Conversation> converastion, OnNext next);
  void Open();  // the first box of a dialogue
  void SetVisible(bool visible);
  void SetSpeech(const SpeechParams& speech, std::string senderID);  // sets the text, or adds an answer
  void ManualUpdate(float dt);
  void Close();
  void UpdateNavigation();

  void Next();
  void Answer(int index);

 protected:
  std::vector<rt::Ref<rt::SceneObject>> m_toDestroy;  // destroyed when the speech ends

 private:
  static constexpr int kAnswerCount = 3;

  struct Speech {
    SpeechParams param;
    std::string senderID;
    bool offered = false;
  };

  std::array<rt::Ref<DialogAnswer>, kAnswerCount> answers() const { return {_AnswerText1, _AnswerText2, _AnswerText3}; }
  void AddToJournal(const SpeechParams& speech);
  int AnswerNumberFor(const std::string& answerID);  // from 0; -1 when all are taken
  void HideAnswers();
  void Clear();

  std::array<Speech, kAnswerCount> m_speeches;
  int m_firstOffered = 0;  // the number of the answer that was offered first
  std::string m_questionID;
  // By question: the id of the answer that last had each number.
  std::map<std::string, std::array<std::string, kAnswerCount>> m_answerIDs;
  OnNext m_next;
  std::shared_ptr<game::Journal::Conversation> m_converastion;
  bool m_owner = false;  // the talking hero's player is at this device; false: the player only watches
  rt::Ref<rt::SceneObject> m_prevSelection;
};

}  // namespace rpg::ui
