#include "data/experience_data.h"
#include "data/game_item_manager.h"
#include "engine/showing.h"
#include "game/events/story.h"
#include "game/game.h"
#include "game/hero/promised_item.h"
#include "input/game_input.h"
#include "net/coop.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/nodes/effect_nodes.h"
#include "quests/quest_system.h"
#include "runtime/ui/controls/control.h"
#include "shell/app.h"
#include "shell/services/aliases.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/ui.h"
#include "ui/hud/dialog/dialog_params.h"
#include "ui/hud/dialog/got_items_window.h"
#include "ui/hud/notices/ui_notification.h"
#include "world/interaction/hero_interaction_object.h"

namespace rpg::ui {

namespace {

using gameobject::GameItemObject, gameobject::HeroInteractionObject;
using questsystem::Node;

Node* FindNode(std::string_view nodeID) {
  questsystem::QuestSystem* quests = App::game()->questSystem();
  return quests ? quests->GetNodeInChildren(nodeID) : nullptr;
}

// Lets the master do what the script does between this line and the next one that waits for the player: take what he
// pays, and use a stall or a chest for him, which opens its window.
void AllowScriptedActions(const Node& line, std::string_view heroID) {
  using namespace questsystem;
  for (const Node* next : line.outNodes()) {
    if (auto* price = dynamic_cast<const DialogTakeItemNode*>(next)) {
      gameitem::PromisedItem::Offer(heroID, price->itemID, price->amount);
    } else if (auto* use = dynamic_cast<const InteractionNode*>(next)) {
      if (auto* used = GameItemObject::GetByLOID<HeroInteractionObject>(use->objectID)) used->NoteRequest(heroID);
    } else if (dynamic_cast<const DialogSwitchNode*>(next) || dynamic_cast<const DialogIfNode*>(next)) {
      AllowScriptedActions(*next, heroID);
    }
  }
}

// Small talk, monologues and dialogues on the road aren't written to the journal: returns null for these.
std::shared_ptr<game::Journal::Conversation> StartConversation(const game::TQEvents::StartDialogParams& data) {
  game::Game& game = *App::game();
  Node* node = FindNode(data.senderID);
  auto* start = dynamic_cast<questsystem::DialogStartNode*>(node);
  if (dynamic_cast<questsystem::DialogOneSpeechLoopedNode*>(node) || (start && start->IsHeroMonolog()) ||
      game::Game::IsRoadLevel(game.currentLocationID()))
    return nullptr;
  return game.journal()->StartConversation(game.currentLocationID(), App::aliases().GetID(data.npcID),
                                           App::isCoop() ? GameHelpers::GetHeroName(data.heroID) : "");
}

}  // namespace

void HUD::DialogParams::CloseBoxes() const {
  for (const Ref<Dialog>& box : {prevDialog, currentDialog})
    if (box) box->Close();
}

void HUD::InitDialogState() {
  m_stateMachine.Bind<&HUD::Dialog_Enter, &HUD::Dialog_Update, &HUD::Dialog_Leave>(State::Dialog);
  m_stateMachine.AddTransition(State::Default, State::Dialog);
}

void HUD::BeginDialog(const ev::M2A_DialogStart& e) {
  if (App::isCoop()) m_dialogStarts.Note(vald::GameTime::realTime());
  if (isTrappedInDialogs() && (_DialogExitWindow->open() || _PauseWindow->open())) return;  // the player wants to leave
  // Closes this player's windows for his own dialogue, but not for another player's, which runs below them.
  if (App::isCoop() && App::game()->IsLocalHero(e->heroID)) CloseHeroWindows();
  m_tasks.CloseAllCompletedTaskForNPC(e->npcID);
  auto p = std::make_shared<DialogParams>(
      DialogParams{.data = e.data(), .senderID = e->senderID, .converastion = StartConversation(e.data())});
  if (m_dialogParams) m_dialogParams->CloseBoxes();
  if (state() == State::Dialog) Default();  // a dialogue may start right after another
  m_dialogParams = p;
  // Agrees to what comes before the dialogue's first line: the player has done so by beginning the dialogue.
  auto* npc = GameItemObject::GetByLOID<HeroInteractionObject>(e->npcID);
  auto* start = dynamic_cast<const questsystem::DialogStartNode*>(FindNode(e->senderID));
  if (npc && npc->TakeRequest(e->heroID) && start && start->npcID == e->npcID) AllowScriptedActions(*start, e->heroID);
  NextSpeech({});
  m_stateMachine.SetState(State::Dialog, p);
}

void HUD::NextSpeech(std::string senderID) {
  DialogParams* p = m_dialogParams.get();
  if (!p || (!p->currentDialog && p->prevDialog)) return;
  p->prevDialog = std::exchange(p->currentDialog, nullptr);
  if (App::game()->IsLocalHero(p->data.heroID))
    game::TQEvents::SendA2M_NextDialog(senderID.empty() ? p->senderID : senderID, p->data.heroID);
}

// The player has chosen an answer, or only continues, with an empty id.
void HUD::Answer(std::string answerID) {
  const DialogParams* p = m_dialogParams.get();
  const Node* answeredNode = p ? FindNode(answerID.empty() ? p->senderID : answerID) : nullptr;
  // Counts an answer only if it was one of several: otherwise a dishonest master could make the player continue with
  // it.
  const bool isAnswer = dynamic_cast<const questsystem::DialogBranchSpeechNode*>(answeredNode);
  if (answeredNode && isAnswer != answerID.empty()) AllowScriptedActions(*answeredNode, p->data.heroID);
  NextSpeech(std::move(answerID));
}

// A player who only watches continues when the talking player does.
void HUD::OnDialogNext(const ev::M2A_DialogNext& e) {
  if (App::isCoop() && m_dialogParams && m_dialogParams->data.heroID != App::game()->firstHeroID())
    NextSpeech(e.receiver());
}

bool HUD::IsTalkingTo(Text npcID) const {
  return m_dialogParams && m_dialogParams->data.npcID == npcID;
}

void HUD::OnGiveItem(const ev::M2A_DialogSetGiveItem& e) {
  if (!IsTalkingTo(e.receiver())) return;
  if (auto item = gameitem::GameItemManager::CreateGameItem(e->itemID))
    m_dialogParams->gotItems.emplace_back(item, e->amount);
}

void HUD::SetSpeech(const ev::M2A_DialogSetSpeech& e) {
  if (!IsTalkingTo(e.receiver())) return;
  DialogParams& p = *m_dialogParams;
  const Element selected = UI::selectedOrDealyedGameObject();
  game::TQEvents::DialogSpeechParams speech = e.data();
  // Shows the text that this peer's own quests have for the line: the player may have to pay for what he answers, so a
  // dishonest master must not change what he reads.
  if (auto* line = dynamic_cast<questsystem::DialogSpeechNode*>(FindNode(speech.senderID)))
    speech.text = line->speechID;
  p.senderID = speech.senderID;
  if (Ref<Dialog> previous = std::exchange(p.prevDialog, nullptr)) previous->SetVisible(false);

  if (!p.currentDialog) {
    bool gifts = !p.gotItems.empty() && _GotItemWindow, experience = !speech.experienceID.empty();
    if (gifts) p.currentDialog = _GotItemWindow;
    else if (experience) p.currentDialog = _ExperienceDialog;
    else if (speech.branch) p.currentDialog = speech.actorHero() ? _HeroDialogAnswer : _NPCDialogAnswer;
    else p.currentDialog = speech.actorHero() ? _HeroDialog : _NPCDialog;

    p.currentDialog->ReinitDialog(p.data, p.converastion, [this](std::string id) { Answer(std::move(id)); });
    for (auto& [item, amount] : std::exchange(p.gotItems, {}))
      if (gifts) _GotItemWindow->AddItem(item, amount);
    if (experience) {
      speech.text = "@" + std::to_string(App::game()->experience().GetExperience(speech.experienceID));
      speech.branch = true;
    }
    if (std::exchange(p.initialized, true)) p.currentDialog->SetVisible(true);
    else p.currentDialog->Open();
  }
  p.currentDialog->SetSpeech(speech, p.senderID);
  if (topWindow()) UI::Select(selected);  // a window over the dialogue keeps the selection
}

// May come in the middle of a speech: when the talking player has left the game.
void HUD::EndDialog(const ev::M2A_DialogEnd& e) {
  if (!IsTalkingTo(e.receiver())) return;
  std::exchange(m_dialogParams, nullptr)->CloseBoxes();
  Default();
}

// Pauses the game for the dialogue, online, too.
void HUD::PauseForDialog() {
  PauseGame(true);
  onUI = OnUIType::OnDialog;
  m_onUICoundown = 0;
  const HudWindow* below = topWindow();  // an open window keeps the input: the dialogue may be another player's
  GameInput::SetInputTo(InputOf(below ? below->heroID() : m_dialogParams->data.heroID));
  if (m_dialogParams->currentDialog) m_dialogParams->currentDialog->UpdateNavigation();
}

void HUD::Dialog_Enter(DialogParams&) {
  PauseForDialog();
  _TaskPointerParams.Hide();
  Show(_WindowButtons, false);
}

void HUD::Dialog_Update(float dt, DialogParams& p) {
  // Ends the dialogue of a host who has left his computer: his guests can't, and would wait for ever.
  const bool keepsGuestsWaiting = App::coop() && App::coop()->hasGuests() && App::game()->IsLocalHero(p.data.heroID);
  if (keepsGuestsWaiting && GameInput::singlePlayerInput()->isAway()) return UI_EndTalk();

  m_itemAnims.Clear();
  if (topWindow() && topWindow() != _DialogExitWindow.get()) {
    UpdateNotifications(dt);
    UpdateHeroTabs(dt);
    return ControlWindows();
  }
  // Lets the current notification run out; new ones wait for the end of the dialogue.
  if (_Notification) _Notification->ManualUpdate(dt);
  // False for a player who only watches, and waits for the other.
  const bool talks = p.currentDialog && App::game()->IsLocalHero(p.data.heroID);
  if (p.currentDialog) p.currentDialog->ManualUpdate(dt);
  const bool rewards = p.currentDialog == _GotItemWindow || p.currentDialog == _ExperienceDialog;
  if (rewards && talks && !isTrappedInDialogs() && UI::input() && UI::input()->cancel().down())
    return p.currentDialog->Next();
  if (!_DialogExitWindow || !GameInput::singlePlayerInput()->cancel().down()) return;
  if (_DialogExitWindow->open()) return CloseCurrentWindow();
  if (!App::isCoop()) return;
  if (talks) return OpenForFirstHero(_PauseWindow);  // the dialogue may have no end
  Show(_EndTalk, App::isMaster());
  OpenForFirstHero(_DialogExitWindow);
}

bool HUD::isTrappedInDialogs() const {
  return _DialogExitWindow && _PauseWindow && m_dialogStarts.isExceeded(vald::GameTime::realTime());
}

// Ends the dialogue as if the talking player had left the game. It can be started again.
void HUD::UI_EndTalk() {
  if (m_dialogParams) game::TQEvents::SendM2A_DialogEnd({}, m_dialogParams->data.npcID);
}

void HUD::Dialog_Leave(DialogParams&) {
  Show(_WindowButtons, true);
  if (_DialogExitWindow && !isTrappedInDialogs()) _DialogExitWindow->CloseWindow();
  HudWindow* top = topWindow();
  if (!top || App::isCoop()) PauseGame(false);
  onUI = GetOnUIType(top);
  if (top) return;
  GameInput::ClearInputState();
  m_touchProcessor.ClearTouches();  // otherwise the second half of a double click on a speech would move the hero
  UI::ClearSelection();
  GameInput::SetInputTo(nullptr);
}

}  // namespace rpg::ui
