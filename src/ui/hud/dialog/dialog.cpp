#include "ui/hud/dialog/dialog.h"

#include "data/localization.h"
#include "engine/showing.h"
#include "game/game.h"
#include "input/game_input.h"
#include "runtime/input/ui_input_module.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/services/aliases.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/navigation_builder.h"
#include "ui/framework/ui.h"
#include "ui/menus/hero_customisation_textures.h"

RT_DESCRIBE(rpg::DialogAnswer) {
  RT_EDITOR(_Text, _Button);
  RT_CALL(SelelectAnswer);
}

RT_DESCRIBE(rpg::ui::Dialog) {
  RT_EDITOR(_Text, _HeroName, _NPCName, _HeroIcon, _NPCIcon, _AnswerText1, _AnswerText2, _AnswerText3, _ButtonNext,
            _Back, _OpenDialogActions, _ShowDialogActions, _CloseDialogActions, _ExperienceDialog);
  RT_CALL(Next, Answer);
}

namespace rpg {

void DialogAnswer::SetText(std::string text) {
  if (_Text) _Text->SetText(std::move(text));
}

void DialogAnswer::SetDialogOwner(bool owner) {
  _Button->SetInteractable(owner);
}

void DialogAnswer::SelelectAnswer() {
  Start(SelectAnserInt());
}

// When the next line comes, its box stops this routine. Otherwise a second key press could answer the next question.
rt::Routine DialogAnswer::SelectAnserInt() {
  ui::UI::ForceSelect(_Button);
  co_await rt::RealSeconds(0.3f);
  _Button->OnSubmit();
}

}  // namespace rpg

namespace rpg::ui {

void Dialog::ReinitDialog(const Start& data, std::shared_ptr<game::Journal::Conversation> converastion, OnNext next) {
  Clear();
  m_converastion = std::move(converastion);
  m_next = std::move(next);
  m_speeches = {};
  bool owner = App::game()->IsLocalHero(data.heroID);
  m_owner = owner;

  if (_HeroIcon) _HeroIcon->_Sprite = HeroCustomisationTextures::GetFullSprite(data.heroID);
  if (_HeroName) _HeroName->SetText(GameHelpers::GetHeroName(data.heroID));
  if (_NPCName) _NPCName->SetText(Localization::GetNPCName(App::aliases().GetID(data.npcID)));
  // Checks the path, which the master sends: otherwise it could make this peer create any template.
  if (data.npcIcon.starts_with("UI/Icons/") && !data.npcIcon.ends_with('/'))
    if (auto* portrait = GameHelpers::LoadUIIcon(data.npcIcon, _NPCIcon.get()))
      m_toDestroy.emplace_back(&portrait->object());

  if (_ButtonNext) _ButtonNext->SetInteractable(owner);
  for (auto& answer : answers())
    if (answer) answer->SetDialogOwner(owner);
  HideAnswers();
}

void Dialog::Open() {
  rt::Graphics::Dissolve();
  m_prevSelection = UI::selectedGameObject();
  Show(_Back, true);
  object().SetActive(true);
  _OpenDialogActions.Invoke();
  if (m_owner) GameInput::IgnoreEarlyPresses(rt::PromptDelay::UnderPointer);
  UpdateNavigation();
}

void Dialog::SetVisible(bool visible) {
  if (visible) m_prevSelection = UI::selectedGameObject();
  Show(_Back, visible);
  object().SetActive(visible);
  if (visible) return _ShowDialogActions.Invoke();
  Clear();
  UI::Deselect(transform(), m_prevSelection);
}

void Dialog::Close() {
  rt::Graphics::Dissolve();
  _CloseDialogActions.Invoke();
  Show(_Back, false);
  Clear();
  UI::Deselect(transform(), m_prevSelection);
}

void Dialog::SetSpeech(const SpeechParams& speech, std::string senderID) {
  if (!_AnswerText1 || speech.branch) {
    m_questionID = senderID;
    _Text->SetText(Localization::GetLocationText(speech.text));
    Show(_Text, !_Text->text().empty());
    AddToJournal(speech);
    if (m_owner) GameInput::IgnoreEarlyPresses(rt::PromptDelay::Quick);
  } else if (int number = AnswerNumberFor(senderID); number >= 0) {
    rt::Ref<DialogAnswer> answer = answers()[number];
    if (std::ranges::none_of(m_speeches, &Speech::offered)) m_firstOffered = number;
    if (answer) answer->SetText(Localization::GetLocationText(speech.text));
    Show(answer, true);
    m_speeches[number] = {speech, std::move(senderID), true};
    if (m_owner) GameInput::IgnoreEarlyPresses(rt::PromptDelay::UnderPointer);
  }
  UpdateNavigation();
}

// An answer keeps its number when others have disappeared: players remember its key.
int Dialog::AnswerNumberFor(const std::string& answerID) {
  auto& owners = m_answerIDs[m_questionID];
  auto firstFree = [&](auto isSuitable) {
    for (int i = 0; i < kAnswerCount; ++i)
      if (!m_speeches[i].offered && isSuitable(owners[i])) return i;
    return -1;
  };
  int number = firstFree([&](const std::string& owner) { return owner == answerID; });
  if (number < 0) number = firstFree([](const std::string& owner) { return owner.empty(); });
  if (number < 0) number = firstFree([](const std::string&) { return true; });
  if (number >= 0) owners[number] = answerID;
  return number;
}

void Dialog::UpdateNavigation() {
  NavigationBuilder::Create(&object()).BuildNavigation(true).SelectFirst();
  // The first answer offered isn't always at the top: once a question there has been asked, its place may have gone to
  // the answer that ends the dialogue.
  if (m_speeches[m_firstOffered].offered) UI::Select(answers()[m_firstOffered]);
}

void Dialog::ManualUpdate(float) {
  const IInputActions* input = m_owner ? UI::input() : nullptr;
  if (!input || !GameInput::AcceptsKeys(*input)) return;
  const IInputAction* keys[] = {&input->dialogAnswer1(), &input->dialogAnswer2(), &input->dialogAnswer3()};
  for (int i = 0; i < kAnswerCount; ++i) {
    if (!keys[i]->down()) continue;
    if (auto answer = answers()[i]; answer && answer->object().activeSelf()) answer->SelelectAnswer();
    return;
  }
}

// The box stays visible until the reply comes, but can't be answered twice.
void Dialog::Next() {
  if (OnNext next = std::exchange(m_next, nullptr)) next({});
}

void Dialog::Answer(int index) {
  if (index < 0 || index >= kAnswerCount || !answers()[index] || !answers()[index]->object().activeSelf()) return;
  OnNext next = std::exchange(m_next, nullptr);
  if (!next) return;
  AddToJournal(m_speeches[index].param);
  next(m_speeches[index].senderID);
}

void Dialog::AddToJournal(const SpeechParams& speech) {
  if (m_converastion && !_ExperienceDialog && !speech.text.empty())
    m_converastion->AddSpeech({speech.actorHero(), speech.text});
}

void Dialog::HideAnswers() {
  for (auto& answer : answers()) Show(answer, false);
}

void Dialog::Clear() {
  for (auto& made : std::exchange(m_toDestroy, {})) rt::Destroy(made.get());
  m_converastion = nullptr;
}

}  // namespace rpg::ui
