#include "world/interaction/hero_interaction_object.h"

#include "data/global_params.h"
#include "data/plain_items.h"
#include "foundation/log.h"
#include "game/events/game_events.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/hero/promised_item.h"
#include "game/location/interactable.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "stage/object_creator.h"
#include "ui/framework/hints/control_hint.h"

RT_DESCRIBE(rpg::gameobject::HeroInteractionObject) {
  RT_EDITOR(_UIType, _UIPoint, _OnInteracionEvents, _SetInteractedEvents);
  RT_CALL(LockInteraction, SetSelectable);
}

namespace rpg::gameobject {

using rpg::ui::ActionSign;
using Self = HeroInteractionObject;

namespace {

ActionSign* CreateSign(Self::UIType type) {
  switch (type) {
    case Self::UIType::Action: return ObjectCreator::CreateActionSign<ActionSign>();
    case Self::UIType::Talk: return ObjectCreator::CreateTalkSign<ActionSign>();
    case Self::UIType::Heal: return ObjectCreator::CreateHealSign<ActionSign>();
    default: return nullptr;
  }
}

}  // namespace

void HeroInteractionObject::Init() {
  auto* interactable = RequireBehavior<location::Interactable>();
  if (!interactable) return;
  m_availableForInteraction = interactable->availableForInteraction();
  m_instant = interactable->instant();
  if (_UIPoint) CreatePrompt();
  if (interactable->interacted()) _SetInteractedEvents.Invoke();
}

void HeroInteractionObject::LogMistake(std::string_view what) const {
  vald::LOG::ErrorF("{0} {1}: {2}", type().name, loid(), what);
}

void HeroInteractionObject::CreatePrompt() {
  ActionSign* sign = CreateSign(_UIType);
  if (!sign) return;
  AttachUI(&sign->object(), _UIPoint.get(), 1);
  sign->SetHIO(this);
  sign->object().SetActive(false);
}

rt::SceneObject* HeroInteractionObject::CreateNewQuestSign() {
  rt::SceneObject* sign = ObjectCreator::CreateNewQuestSign();
  if (auto* mark = sign ? sign->GetInChildren<rt::Button>() : nullptr)
    mark->onClick.Add(this, [this] { ClientEvents::SendEvent("doAction", rt::Ref<rt::Object>(this)); });
  return sign;
}

void HeroInteractionObject::SelectForInteraction(bool select) {
  m_selected = select;
  ShowUI(select);
}

void HeroInteractionObject::ShowKeysOf(int localHero) {
  if (ui()) rpg::ui::ControlHint::ShowKeysOf(localHero, ui()->object());
}

void HeroInteractionObject::OnInteraction(std::string_view /*actorID*/) {
  _OnInteracionEvents.Invoke();
  if (!availableForInteraction()) ShowUI(false);
}

void HeroInteractionObject::NoteRequest(std::string_view heroID) {
  m_hasRequest = true;
  auto* definition = gameItem() ? gameItem()->asInteractable() : nullptr;
  if (definition && !definition->neededItem().empty())
    gameitem::PromisedItem::Offer(heroID, definition->neededItem(), 1);
}

bool HeroInteractionObject::TakeRequest(std::string_view actorID) {
  return App::game()->IsLocalHero(actorID) && (std::exchange(m_hasRequest, false) || App::isMaster());
}

// --- Heroes who are using it

float HeroInteractionObject::interactionProgress() const {
  if (!onInteraction()) return 0;
  const Interaction* own = GetInteraction(App::game()->firstHeroID());
  return (own ? *own : m_interactionProgresses.front()).progress;
}

rt::Vec3 HeroInteractionObject::promptPoint() const {
  return (uiPoint ? *uiPoint : transform()).position();
}

const Self::Interaction* HeroInteractionObject::GetInteraction(std::string_view actorID) const {
  auto found = std::ranges::find(m_interactionProgresses, actorID, &Interaction::actorID);
  return found == m_interactionProgresses.end() ? nullptr : &*found;
}

void HeroInteractionObject::SetInteractionProgress(std::string_view actorID, float progress) {
  auto found = std::ranges::find(m_interactionProgresses, actorID, &Interaction::actorID);
  if (found != m_interactionProgresses.end()) found->progress = progress;
  else if (m_interactionProgresses.size() < GlobalParams::MAX_PLAYERS)  // a dishonest master can invent others
    m_interactionProgresses.push_back({std::string(actorID), progress});
}

void HeroInteractionObject::RemoveInteraction(std::string_view actorID) {
  std::erase_if(m_interactionProgresses, [&](const Interaction& i) { return i.actorID == actorID; });
}

// --- What the master announces

void HeroInteractionObject::OnGameEvent(const game::IEvent& e) {
  GameItemObject::OnGameEvent(e);
  game::GameEvents::Dispatch<&Self::OnStarted, &Self::OnProgress, &Self::OnAvailable, &Self::OnInteracted,
                             &Self::OnStopped>(e, this);
}

void HeroInteractionObject::OnStarted(const ev::M2A_OnInteraction& e) {
  SetInteractionProgress(e.data(), 0);
  ShowUI(true);
}

void HeroInteractionObject::OnProgress(const ev::M2A_InteractionProgress& e) {
  SetInteractionProgress(e->actorID, float(e->progress) / 100);
}

void HeroInteractionObject::OnAvailable(const ev::M2A_AvailableForInteraction& e) {
  m_availableForInteraction = e.data();
  if (!m_availableForInteraction) ShowUI(false);
}

void HeroInteractionObject::OnInteracted(const ev::M2A_Interacted& e) {
  RemoveInteraction(e.data());
  OnInteraction(e.data());
  if (!ui() || onInteraction()) return;
  if (auto* sign = ui()->Get<ActionSign>()) sign->OnFinishInteraction();
  if (!m_selected) ShowUI(false);
}

void HeroInteractionObject::OnStopped(const ev::M2A_InteractionStopped& e) {
  RemoveInteraction(e.data());
  if (!onInteraction()) ShowUI(m_selected && m_availableForInteraction);
}

}  // namespace rpg::gameobject
