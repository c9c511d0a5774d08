#include "characters/hero/parts/hero_interactions.h"

#include "characters/hero/parts/hero_parts.h"
#include "data/localization.h"
#include "data/plain_items.h"
#include "engine/components/trigger_actions.h"
#include "engine/effects/auto_effect.h"
#include "engine/space/layers.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/interactable.h"
#include "game/location/location_object.h"
#include "game/location/markers.h"
#include "runtime/physics/physics.h"
#include "services/shop.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "stage/game_item_components.h"
#include "stage/hero_camera.h"
#include "world/interaction/hio_carried_item.h"
#include "world/interaction/hio_movable.h"
#include "world/interaction/hio_npc.h"
#include "world/interaction/train.h"

namespace rpg::gameobject {

namespace TQEvents = game::TQEvents;
using rt::Vec3;

namespace {

HeroInteractionObject* AsHIO(GameItemObject* gio) {
  return dynamic_cast<HeroInteractionObject*>(gio);
}

void Select(GameItemObject* gio, bool select) {
  if (auto* hio = AsHIO(gio)) hio->SelectForInteraction(select);
}

}  // namespace

void HeroInteractions::Init() {
  using Self = HeroInteractions;
  m_parts.states.Bind<&Self::Action_Enter, &Self::Action_Update, &Self::Action_Leave>(State::Action, this);

  vald::engine::TriggerActions& heroDetector = *m_hero._HeroesTriggerActions;
  heroDetector.object().SetActive(m_parts.isOwned);
  heroDetector.onEnterActions.Add(&m_hero, [this](rt::Collider& other) {
    auto* otherHero = other.Get<Hero>();
    if (otherHero && !std::ranges::count(m_heroesInReach, otherHero)) m_heroesInReach.emplace_back(otherHero);
  });
  heroDetector.onExitActions.Add(&m_hero,
                                 [this](rt::Collider& other) { std::erase(m_heroesInReach, other.Get<Hero>()); });
}

// --- Reach

void HeroInteractions::OnBodyEnter(rt::Collider& trigger) {
  if (!m_hero.alive()) return;
  if (auto* area = trigger.Get<DecorationArea>()) ShowDecoration(area->effect());
  else OnAreaCrossed(trigger, true);
}

void HeroInteractions::OnBodyExit(rt::Collider& trigger) {
  OnAreaCrossed(trigger, false);
}

void HeroInteractions::OnAreaCrossed(rt::Collider& trigger, bool entering) {
  int layer = trigger.object().layer();
  if (layer == Layers::triggerLightArea()) return OnLightCrossed(trigger, entering);
  if (!m_parts.isOwned) return;
  if (layer == Layers::gameItem() || layer == Layers::pet()) {
    if (!entering && m_justPutDown == trigger.Get<HeroInteractionObject>()) m_justPutDown = nullptr;
  } else if (layer == Layers::triggerHeroDetection() && m_parts.body.camera) {
    auto* view = trigger.Get<HeroCameraDistanceParams>();
    if (!view) return;
    std::erase(m_cameraZones, view);
    if (entering) m_cameraZones.emplace_back(view);
    ApplyWidestCameraZone();
  }
}

// Notes who stands at which torch. A burning torch becomes the checkpoint again when somebody comes back to it, as if
// it had just been lit.
void HeroInteractions::OnLightCrossed(const rt::Collider& area, bool entering) const {
  auto* torch = area.object().GetInParents<GameItemObject>();
  if (!torch || BehaviorTypeOf(torch->loid()) != location::BehaviorType::iTorch) return;
  game::Game& game = *App::game();
  if (!entering) return game.RemoveHeroAtTorch(torch->loid(), loid());
  game.SetHeroAtTorch(torch->loid(), loid());
  if (!App::isMaster() || game.currentLocationTorchID() == torch->loid()) return;
  game.SetCurrentLocationTorch(torch->loid());
  ClientEvents::SendEvent("saveGameTorch", loid());
}

void HeroInteractions::LeaveCameraZones() {
  m_cameraZones.clear();
  if (m_parts.body.camera) ApplyWidestCameraZone();
}

// Of all zones that local heroes are in, the one with the widest view counts: on a couch they share the camera.
void HeroInteractions::ApplyWidestCameraZone() const {
  const HeroCameraDistanceParams* widest = nullptr;
  for (const auto& item : App::game()->localHeroes()) {
    auto* hero = item->alive() ? GameItemObject::GetByLOID<Hero>(item->instanceID()) : nullptr;
    if (!hero) continue;
    for (const auto& view : hero->parts().interactions.m_cameraZones)
      if (view && (!widest || view->minDistance() > widest->minDistance())) widest = view.get();
  }
  m_parts.body.camera->OverrideDistance(widest);
}

void HeroInteractions::ShowDecoration(const rt::Ref<AutoEffect>& effect) {
  if (!effect) return;
  rt::Ref<AutoEffect>& running = m_decorationEffects[effect];
  if (!running) running = AutoEffect::Create(effect, &m_hero.transform(), &m_hero.transform());
}

// Whether a wall, a closed gate or the bars of a cage separate the hero from the thing.
bool HeroInteractions::IsBehindWall(const GameItemObject& gio) const {
  // Ignores walls so close to the thing: it may stand in a niche, or lean against a wall.
  constexpr float kBesideMetres = 0.4f;
  const Vec3 way = OffsetTo(gio.transform().position());
  const auto between = rt::Physics::Cast(rt::Shape::Point(m_parts.body.ObstacleCapsule().center), way,
                                         std::max(0.0f, way.Length() - kBesideMetres),
                                         Layers::ToMask({Layers::wall(), Layers::hp()}), rt::Triggers::Ignore);
  return between && between->collider->object().GetInParents<GameItemObject>() != &gio;
}

std::vector<HeroInteractionObject*> HeroInteractions::ObjectsWithin(float metres) const {
  rt::Shape body = m_hero.Get<rt::Collider>()->shape();
  body.radius += metres;
  std::vector<rt::Collider*> areas;
  std::vector<HeroInteractionObject*> objects;
  for (const rt::Collider* area :
       rt::Physics::Overlap(body, areas, Layers::ToMask({Layers::gameItem(), Layers::pet()})))
    if (auto* hio = area->isTrigger() ? area->Get<HeroInteractionObject>() : nullptr) objects.push_back(hio);
  return objects;
}

std::vector<GameItemObject*> HeroInteractions::ThingsWithin(float metres) const {
  std::vector<GameItemObject*> things;
  for (const rt::Ref<Hero>& otherHero : m_heroesInReach)
    if (otherHero && otherHero->alive()) things.push_back(otherHero.get());
  for (HeroInteractionObject* hio : ObjectsWithin(metres))
    if (hio->availableForInteraction()) things.push_back(hio);
  std::erase_if(things, [this](const GameItemObject* thing) { return IsBehindWall(*thing); });
  return things;
}

bool HeroInteractions::IsInReach(const GameItemObject& gio) const {
  return std::ranges::count(ThingsWithin(0), &gio) > 0;
}

void HeroInteractions::UpdateSelection() {
  if (m_parts.IsIn(State::PushPull, State::Action)) return;
  if (m_hero.isCarrying()) {  // remembers the carried thing, whose prompt shows again once it has been put down
    if (current()) m_justPutDown = current();
    return ForgetSelection(nullptr);
  }
  GameItemObject* best = m_hero.alive() ? m_parts.actionButton.DecidePurpose().thing : nullptr;
  if (auto used = std::exchange(m_used, nullptr); used && used != best) Select(used.get(), false);
  if (best) m_parts.actionButton.NotePrompt(*best);
  // A thing that was in somebody's hands isn't selected yet.
  const bool isOffered = !AsHIO(best) || AsHIO(best)->selected();
  if (m_currentInteractionObject == best && isOffered) return;
  Select(m_currentInteractionObject.get(), false);
  if (best && App::game()->CanInteract(loid(), best->loid())) {
    if (AsHIO(best)) AsHIO(best)->ShowKeysOf(App::game()->GetLocalHeroIndex(loid()));
    Select(best, true);
  }
  m_currentInteractionObject = best;
}

// The thing in use keeps its prompt, which shows the progress, until the work is done. It may be another than the
// selected one: a click can choose anything.
void HeroInteractions::ForgetSelection(GameItemObject* used) {
  if (current() != used) Select(current(), false);
  if (used) m_used = used;
  m_currentInteractionObject = nullptr;
}

// --- Using

void HeroInteractions::Use(GameItemObject& gio) {
  if (m_parts.inputBuffer.busy())
    return m_parts.inputBuffer.BufferPress([this, thing = rt::Ref(&gio)] {
      if (thing) Use(*thing);
    });
  m_parts.inputBuffer.BeginPress();
  if (location::Drop* drop = gio.behavior() ? gio.behavior()->asDrop() : nullptr)
    drop->thrownBy.clear();  // he wants it back
  if (IsUsing(gio)) return;
  // If the hero is doing something else, the run first ends that, even if the thing is in reach.
  if (m_parts.states.CanSetNewStateTo(State::Action) && IsInReach(gio)) UseInReach(gio);
  else m_parts.movement.MoveGIO(gio);
}

bool HeroInteractions::IsUsing(const GameItemObject& gio) const {
  auto* p = m_parts.states.GetCurrentStateParam<ActionParams>(State::Action);
  return p && p->obj == &gio;
}

void HeroInteractions::UseInReach(GameItemObject& gio) {
  if (HIO_NPC::HasJustTalked(loid())) return;
  const bool portable = dynamic_cast<HIO_CarriedItem*>(&gio);
  if (portable && App::game()->IsInHand(gio.loid())) return;
  m_parts.hands.DropCarriedItem();

  if (portable || dynamic_cast<HIO_Movable*>(&gio)) {
    if (portable) m_parts.body.forwardDirection = DirectionTo(gio.transform().position());
    TQEvents::SendA2M_TakeToHand(loid(), gio.loid());
    m_parts.idling.Idle();
  } else if (auto* otherHero = dynamic_cast<Hero*>(&gio)) {
    if (m_parts.combat.CanKick(*otherHero)) m_parts.combat.Kick(*otherHero);
  } else {
    m_parts.states.SetState(State::Action, ActionParams{&gio, gio.loid()});
  }
}

// --- The state Action

void HeroInteractions::Action_Enter(ActionParams& p) {
  HeroInteractionObject* hio = AsHIO(p.obj.get());
  bool talk = hio && hio->uiType() == HeroInteractionObject::UIType::Talk;
  m_parts.look.ShowWeapon(false);
  m_parts.animation.PlayAnim(talk ? AnimationType::talk : AnimationType::action);
  if (!p.obj) return;

  Vec3 direction = m_parts.body.forwardDirection = DirectionTo(p.obj->transform().position());
  if (auto* npc = dynamic_cast<HIO_NPC*>(hio)) npc->Face(-direction);
  // Work that takes time begins at once. An instant action waits until the hand touches the thing.
  p.doAction = hio && !hio->instant();
}

void HeroInteractions::Action_Update(float, ActionParams& p) {
  // A hero who stands in a crowd, or against the thing, may be pushed a little.
  constexpr float kMaxPushMetres = 0.5f;
  if (!p.obj || !std::ranges::count(ObjectsWithin(kMaxPushMetres), p.obj.get())) m_parts.idling.Idle();
  else if (p.doAction && !std::exchange(p.onAction, true)) SendRequest(p);
}

void HeroInteractions::Action_Leave(ActionParams& p) {
  if (p.onAction) TQEvents::SendA2M_StopInteraction(loid(), p.loid);
  m_parts.look.ShowWeapon(true);
}

void HeroInteractions::OnTouchMoment() {
  if (auto* p = m_parts.states.GetCurrentStateParam<ActionParams>(State::Action)) p->doAction = true;
}

void HeroInteractions::SendRequest(ActionParams& p) {
  if (!AsHIO(p.obj.get())) return;
  if (BehaviorTypeOf(p.loid) == location::BehaviorType::iHeal &&
      m_parts.item->health() >= float(m_parts.item->maxHealth())) {
    // If the hero is at full health, notifies the player instead of using up the healing object: it heals only once.
    ClientEvents::SendEvent("answer", Localization::GetUIText("notif_unhurt"));
    return m_parts.idling.Idle();
  }
  gameitem::Interactable* definition = p.obj->gameItem()->asInteractable();
  std::string needed = definition ? definition->neededItem() : "";
  if (needed.empty() || m_parts.item->HasItem(needed) || App::game()->HasQuestItem(needed)) {
    AsHIO(p.obj.get())->NoteRequest(loid());
    TQEvents::SendA2M_Interact(loid(), p.loid);
    return ForgetSelection(p.obj.get());
  }
  auto item = Shop::GetStoreGameItem(needed);
  ClientEvents::SendEvent("answer", Localization::GetUIText("notif_need") + " " + (item ? item->title() : needed));
  m_parts.idling.Idle();
}

// --- The master's answers

void HeroInteractions::OnInteraction(const ev::M2A_OnInteraction& e) {
  if (e.data() == loid() && BehaviorTypeOf(e.receiver()) == location::BehaviorType::iHealingPoint)
    m_onHealingPoint = true;
}

void HeroInteractions::OnInteracted(const ev::M2A_Interacted& e) {
  if (e.data() != loid()) return;
  auto* p = m_parts.states.GetCurrentStateParam<ActionParams>(State::Action);
  if (p && p->loid == e.receiver()) m_parts.idling.IdleUnlessLeaving();  // as a guest, he may be using the next thing
  m_onHealingPoint = false;
}

void HeroInteractions::OnInteractionStopped(const ev::M2A_InteractionStopped& e) {
  if (e.data() == loid()) m_onHealingPoint = false;
}

void HeroInteractions::OnInteractionFailed(const ev::M2A_InteractionFailed& e) {
  auto* p = m_parts.states.GetCurrentStateParam<ActionParams>(State::Action);
  if (p && p->loid == e.data()) m_parts.idling.Idle();  // online, the hero may be using something else by now
  m_onHealingPoint = false;
}

}  // namespace rpg::gameobject
