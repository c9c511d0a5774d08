#include "characters/hero/parts/hero_interactions.h"

#include "characters/hero/parts/hero_parts.h"
#include "data/localization.h"
#include "data/plain_items.h"
#include "engine/components/trigger_actions.h"
#include "engine/effects/auto_effect.h"
#include "engine/space/layers.h"
#include "game/events/typed_events.h"
#include "game/game.h"
#include "game/hero/promised_item.h"
#include "game/location/interactable.h"
#include "game/location/location_object.h"
#include "levels/gameplay/hero_camera.h"
#include "runtime/physics/physics.h"
#include "services/shop.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "stage/companions.h"
#include "world/interaction/hio_carried_item.h"
#include "world/interaction/hio_movable.h"
#include "world/interaction/hio_npc.h"
#include "world/interaction/train.h"

namespace rpg::gameobject {

using game::TQEvents;
using rt::Vec3;

namespace {

constexpr float kActionBeforeFightAngle = 60;  // a thing so nearly ahead gets the press, though there is a target
constexpr float kHammering = 0.8f;             // whoever has just pressed for a blow at a foe wants the next one
constexpr float kReachSeconds = 0.35f;         // a little more than the clip takes to touch it

HeroInteractionObject* AsHIO(GameItemObject* gio) {
  return dynamic_cast<HeroInteractionObject*>(gio);
}

void Select(GameItemObject* gio, bool select) {
  if (auto* hio = AsHIO(gio)) hio->SelectForInteraction(select);
}

// What nobody wants to use while he is being bitten. A brazier that isn't lit is a weapon, like a lever or a keg.
bool WaitsForPeace(const GameItemObject& gio) {
  using enum location::BehaviorType;
  const auto* behavior = dynamic_cast<const location::Interactable*>(gio.behavior());
  if (!behavior) return false;
  switch (behavior->behaviorType()) {
    case iNPC:
    case iShop:
    case iStorage:
    case iHealingPoint: return true;
    case iTorch: return behavior->interacted();
    case iOneTime: return gio.itemID().find("chest") != std::string::npos;
    default: return false;
  }
}

bool IsAvailable(GameItemObject& gio) {
  if (!gio.object().activeInHierarchy()) return false;
  if (auto* fellow = dynamic_cast<Hero*>(&gio)) return fellow->alive();
  auto* hio = AsHIO(&gio);
  return !hio || hio->availableForInteraction();
}

}  // namespace

void HeroInteractions::Init() {
  using Me = HeroInteractions;
  m_parts.states.Bind<&Me::Action_Enter, &Me::Action_Update, &Me::Action_Leave>(State::Action, this);

  vald::engine::TriggerActions& fellows = *m_hero._HeroesTriggerActions;
  fellows.object().SetActive(m_parts.owned);
  fellows.onEnterActions.Add(&m_hero, [this](rt::Collider& other) {
    if (m_hero.alive() && HeroCombat::friendlyKick()) AddInteractionObject(other.Get<Hero>());
  });
  fellows.onExitActions.Add(&m_hero, [this](rt::Collider& other) { RemoveInteractionObject(other.Get<Hero>()); });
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
  if (!m_parts.owned) return;
  int layer = trigger.object().layer();
  if (layer == Layers::gameItem() || layer == Layers::pet()) {
    auto* hio = trigger.Get<HeroInteractionObject>();
    if (!entering) RemoveInteractionObject(hio);
    else if (hio && hio->availableForInteraction()) AddInteractionObject(hio);
    std::erase(m_fickle, hio);
    if (entering && (dynamic_cast<HIO_NPC*>(hio) || dynamic_cast<Train*>(hio))) m_fickle.emplace_back(hio);
  } else if (layer == Layers::triggerLightArea() && App::isCouch()) {
    auto* torch = trigger.object().GetInParents<GameItemObject>();
    if (!torch || KindOf(torch->loid()) != location::BehaviorType::iTorch) return;
    if (entering) App::game()->SetHeroAtTorch(torch->loid(), loid());
    else App::game()->RemoveHeroAtTorch(torch->loid(), loid());
  } else if (layer == Layers::triggerHeroDetection() && m_parts.body.camera) {
    auto* view = trigger.Get<HeroCameraDistanceParams>();
    if (!view) return;
    std::erase(m_views, view);
    if (entering) m_views.emplace_back(view);
    ShowWidestView();
  }
}

void HeroInteractions::LeaveViews() {
  m_views.clear();
  if (m_parts.body.camera) ShowWidestView();
}

// On a couch all heroes share the camera.
void HeroInteractions::ShowWidestView() const {
  const HeroCameraDistanceParams* widest = nullptr;
  for (const auto& item : App::game()->localHeroes()) {
    auto* hero = item->alive() ? GameItemObject::GetByLOID<Hero>(item->instanceID()) : nullptr;
    if (!hero) continue;
    for (const auto& view : hero->parts().interactions.m_views)
      if (view && (!widest || view->minDistance() > widest->minDistance())) widest = view.get();
  }
  m_parts.body.camera->OverrideDistance(widest);
}

void HeroInteractions::ShowDecoration(const rt::Ref<AutoEffect>& effect) {
  if (!effect) return;
  rt::Ref<AutoEffect>& running = m_decorationEffects[effect];
  if (!running) running = AutoEffect::Create(effect, &m_hero.transform(), &m_hero.transform());
}

bool HeroInteractions::InReach(const GameItemObject& gio) const {
  return std::ranges::count(m_interactionObjects, &gio, &rt::Ref<GameItemObject>::get) > 0;
}

void HeroInteractions::AddInteractionObject(GameItemObject* gio) {
  if (gio && !InReach(*gio)) m_interactionObjects.emplace_back(gio);
}

void HeroInteractions::RemoveInteractionObject(GameItemObject* gio) {
  if (!gio) return;
  std::erase(m_interactionObjects, gio);
  if (m_laidAside == gio) m_laidAside = nullptr;
  if (m_currentInteractionObject == gio) Select(std::exchange(m_currentInteractionObject, nullptr).get(), false);
  if (IsActingOn(*gio)) m_parts.rest.Idle();
}

void HeroInteractions::UpdateSelection() {
  if (m_parts.In(State::PushPull, State::Action)) return;
  if (m_hero.carrying()) {  // what is put down is offered again
    if (current()) m_laidAside = current();
    return ForgetSelection(nullptr);
  }
  std::erase(m_interactionObjects, nullptr);
  bool dead = m_parts.In(State::Die, State::Dead);  // its colliders are off, so it leaves no trigger
  std::erase_if(m_fickle, [&](const auto& gio) { return dead || !gio || !gio->object().activeInHierarchy(); });
  for (const rt::Ref<GameItemObject>& gio : m_fickle)
    if (IsAvailable(*gio)) AddInteractionObject(gio.get());
  for (std::size_t i = m_interactionObjects.size(); i-- > 0;)
    if (dead || !IsAvailable(*m_interactionObjects[i])) RemoveInteractionObject(m_interactionObjects[i].get());

  GameItemObject* best = GetHeroInteractionObject();
  if (auto used = std::exchange(m_used, nullptr); used && used != best) Select(used.get(), false);
  const bool isOffered = !AsHIO(best) || AsHIO(best)->selected();  // not yet, if it was in somebody's hands
  if (m_currentInteractionObject == best && isOffered) return;
  Select(m_currentInteractionObject.get(), false);
  if (best && App::game()->CanInteract(loid(), best->loid())) {
    if (AsHIO(best)) AsHIO(best)->ShowKeysOf(App::game()->GetLocalHeroIndex(loid()));
    Select(best, true);
  }
  m_currentInteractionObject = best;
}

// What it uses keeps its prompt, which shows the work, till that is done. A click may have sent it to another than the
// chosen one.
void HeroInteractions::ForgetSelection(GameItemObject* used) {
  if (current() != used) Select(current(), false);
  if (used) m_used = used;
  m_currentInteractionObject = nullptr;
}

bool HeroInteractions::IsOffered(GameItemObject& gio) const {
  const bool fights = m_parts.targets.hunted() || m_parts.combat.hasJustStruck();
  if (fights && (WaitsForPeace(gio) || &gio == m_laidAside)) return false;  // blows would lift it again and again
  const HeroInteractionObject* hio = AsHIO(&gio);
  return !hio || hio->selectable();
}

// The one most in front; among equals the last that came.
GameItemObject* HeroInteractions::GetHeroInteractionObject() const {
  GameItemObject* best = nullptr;
  float bestAngle = 360;
  for (const rt::Ref<GameItemObject>& gio : m_interactionObjects) {
    if (!IsOffered(*gio)) continue;
    Vec3 offset = gio->transform().position() - position();
    auto* block = dynamic_cast<HIO_Movable*>(gio.get());
    if (block && std::min(std::abs(offset.x), std::abs(offset.z)) > block->_DeltaHeroPos) continue;
    float angle = rt::Angle(forward(), offset);
    if (angle <= bestAngle) best = gio.get(), bestAngle = angle;
  }
  return best && TakesThePress(*best) ? best : nullptr;
}

// The prompt shows by this what the button will do.
bool HeroInteractions::TakesThePress(const GameItemObject& gio) const {
  if (m_parts.In(State::Block)) return false;
  auto* fellow = dynamic_cast<const Hero*>(&gio);
  if (fellow && !m_parts.combat.CanKick(*fellow)) return false;
  const SceneTarget target = m_parts.targets.ForPress();
  if (!target || target.gio() == &gio) return true;
  auto angleTo = [&](Vec3 place) { return rt::Angle(forward(), DirectionTo(place)); };
  const float angle = angleTo(gio.transform().position()), toTarget = angleTo(target.GetPosition());
  if (target.lo()->behaviorType() != location::BehaviorType::Enemy)
    return angle < kActionBeforeFightAngle || angle <= toTarget;
  const bool hammers = vald::GameTime::gameTime() - m_lastBlow < kHammering;
  return angle < kActionBeforeFightAngle && !(hammers && toTarget < 90);  // who has turned to a keg wants the keg
}

// --- The button

void HeroInteractions::OnAction(bool on, bool changed) {
  if (on && !changed) return;
  if (on) m_parts.combat.ForgetLastAttack();
  bool pressed = !std::exchange(m_onActionState, on) && on;
  if (!pressed) return;
  if (m_parts.In(State::PushPull)) m_parts.rest.Idle();
  else DoAction();
}

void HeroInteractions::DoAction() {
  if (m_hero.carrying()) {
    if (m_parts.hands.DropCarriedItem()) m_parts.rest.Idle();
    return;
  }
  // What the press is for is settled now, also when it has to wait: the last blow at a wolf opens no chest.
  if (GameItemObject* thing = m_parts.In(State::Action) ? nullptr : current(); thing && TakesThePress(*thing)) {
    if (!m_parts.wish.busy()) return Action(thing);
    return m_parts.wish.Keep([this, ref = rt::Ref(thing)] { ref ? Action(ref.get()) : void(); });
  }
  m_parts.wish.Forget();
  const SceneTarget target = m_parts.targets.ForBlow();
  GameItemObject* thing = target ? nullptr : HalfAStepAhead();
  if (thing) return m_hero.MoveToAction(*thing);
  m_parts.combat.Press(target);
  m_lastBlow = vald::GameTime::gameTime();
}

// Its prompt would have come up with that half step, and a blow into the air is nobody's wish.
GameItemObject* HeroInteractions::HalfAStepAhead() const {
  rt::Shape body = m_parts.body.Trunk();
  body.center += forward() * 0.4f;
  std::vector<rt::Collider*> near;
  for (const rt::Collider* area : rt::Physics::Overlap(body, near, Layers::ToMask(Layers::gameItem()))) {
    auto* thing = area->isTrigger() ? area->Get<HeroInteractionObject>() : nullptr;
    if (thing && thing->availableForInteraction() && IsOffered(*thing) && !dynamic_cast<HIO_Movable*>(thing))
      return thing;
  }
  return nullptr;
}

void HeroInteractions::DoAction(GameItemObject& gio) {
  if (m_hero.carrying()) {
    if (!m_parts.hands.DropCarriedItem()) return;
    m_parts.rest.Idle();
  }
  ForgetSelection(&gio);
  m_currentInteractionObject = &gio;
  Action(&gio);
}

bool HeroInteractions::IsActingOn(const GameItemObject& gio) const {
  auto* p = m_parts.states.GetCurrentStateParam<ActionParams>(State::Action);
  return p && p->obj == &gio;
}

void HeroInteractions::Action(GameItemObject* gio) {
  if (!gio) return m_parts.rest.Idle();
  if (HIO_NPC::talkJustEnded()) return;
  if (m_parts.In(State::Attack)) m_parts.rest.Idle();  // from there it may act
  bool portable = dynamic_cast<HIO_CarriedItem*>(gio);
  if (IsActingOn(*gio) || (portable && App::game()->IsInHand(gio->loid())) || !m_parts.hands.DropCarriedItem()) return;

  if (portable || dynamic_cast<HIO_Movable*>(gio)) {
    if (portable) m_parts.body.forwardDirection = DirectionTo(gio->transform().position());
    TQEvents::SendA2M_TakeToHand(loid(), gio->loid());
    m_parts.rest.Idle();
  } else if (auto* fellow = dynamic_cast<Hero*>(gio); fellow && HeroCombat::friendlyKick()) {
    if (m_parts.combat.CanKick(*fellow)) m_parts.combat.Kick(*fellow);
  } else {
    m_parts.states.SetState(State::Action, ActionParams{gio, gio->loid(), m_parts.movement.steered()});
  }
}

// --- Action

void HeroInteractions::Action_Enter(ActionParams& p) {
  HeroInteractionObject* hio = AsHIO(p.obj.get());
  bool talk = hio && hio->uiType() == HeroInteractionObject::UIType::Talk;
  m_parts.look.ShowWeapon(false);
  m_parts.animation.PlayAnim(talk ? AnimationType::talk : AnimationType::action);
  if (!p.obj) return;

  Vec3 direction = m_parts.body.forwardDirection = DirectionTo(p.obj->transform().position());
  if (auto* npc = dynamic_cast<HIO_NPC*>(hio)) npc->Face(-direction);
  p.doAction = hio && !hio->instant();  // work begins at once; a mere touch waits for the hand to get there
}

void HeroInteractions::Action_Update(float, ActionParams& p) {
  if (!p.obj) m_parts.rest.Idle();
  else if (p.doAction && !std::exchange(p.onAction, true)) Request(p);
}

void HeroInteractions::Action_Leave(ActionParams& p) {
  if (p.onAction) TQEvents::SendA2M_StopInteraction(loid(), p.loid);
  m_parts.look.ShowWeapon(true);
}

bool HeroInteractions::reaching() const {
  auto* p = m_parts.states.GetCurrentStateParam<ActionParams>(State::Action);
  return p && p->onTheRun && m_parts.states.stateTime() < kReachSeconds;
}

void HeroInteractions::OnActionMoment() {
  if (auto* p = m_parts.states.GetCurrentStateParam<ActionParams>(State::Action)) p->doAction = true;
}

void HeroInteractions::Request(ActionParams& p) {
  if (!AsHIO(p.obj.get())) return;
  if (KindOf(p.loid) == location::BehaviorType::iHeal && m_parts.item->health() >= float(m_parts.item->maxHealth())) {
    ClientEvents::SendEvent("answer", Localization::GetUIText("notif_unhurt"));  // it heals only once
    return m_parts.rest.Idle();
  }
  gameitem::Interactable* definition = p.obj->gameItem()->asInteractable();
  std::string needed = definition ? definition->neededItem() : "";
  if (needed.empty() || m_parts.item->HasItem(needed) || App::game()->HasQuestItem(needed)) {
    if (!needed.empty()) gameitem::PromisedItem::Offer(loid(), needed, 1);
    TQEvents::SendA2M_Interact(loid(), p.loid);
    return ForgetSelection(p.obj.get());
  }
  auto item = Shop::GetStoreGameItem(needed);
  ClientEvents::SendEvent("notification",
                          Localization::GetUIText("notif_need") + " " + (item ? item->title() : needed));
  m_parts.rest.Idle();
}

// --- The master's answers

void HeroInteractions::OnInteraction(const game::ev::M2A_OnInteraction& e) {
  if (e.data() == loid() && KindOf(e.receiver()) == location::BehaviorType::iHealingPoint) m_onHealingPoint = true;
}

void HeroInteractions::OnInteracted(const game::ev::M2A_Interacted& e) {
  if (e.data() != loid()) return;
  if (m_parts.In(State::Action)) m_parts.rest.Idle();
  m_onHealingPoint = false;
}

void HeroInteractions::OnInteractionStopped(const game::ev::M2A_InteractionStopped& e) {
  if (e.data() == loid()) m_onHealingPoint = false;
}

void HeroInteractions::OnInteractionFailed(const game::ev::M2A_InteractionFailed& e) {
  auto* p = m_parts.states.GetCurrentStateParam<ActionParams>(State::Action);
  if (p && p->loid == e.data()) m_parts.rest.Idle();  // online it may have turned to something else meanwhile
  m_onHealingPoint = false;
}

}  // namespace rpg::gameobject
