#include "characters/hero/parts/hero_hands.h"

#include "characters/hero/in_hand_item.h"
#include "characters/hero/parts/hero_parts.h"
#include "data/game_item_manager.h"
#include "engine/object_helper.h"
#include "foundation/log.h"
#include "game/events/fights.h"
#include "game/events/things.h"
#include "net/coop.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/physics/collider.h"
#include "shell/app.h"
#include "stage/object_creator.h"
#include "world/effects/net_object.h"
#include "world/interaction/hio_carried_item.h"
#include "world/interaction/hio_movable.h"

namespace rpg::gameobject {

namespace TQEvents = game::TQEvents;

void HeroHands::Init() {
  m_parts.states.Bind<&HeroHands::Taken_Enter, nullptr, &HeroHands::Taken_Leave>(State::Taken, this);
}

void HeroHands::Update() {
  if (!m_heldID.empty() && !isCarrying()) Release();  // the thing was destroyed in the hero's hands
  if (auto* preview = dynamic_cast<InHandItem_LocObj*>(m_model.get())) preview->SetHeroTransform(position(), forward());
}

// --- Taking

// If the hero can't take the thing any more, tells the master that it has been dropped.
void HeroHands::OnTakenToHand(const ev::M2A_TakenToHand& e) {
  if (!Take(e.data()) && m_parts.isOwned) TQEvents::SendA2M_DropFromHand(loid(), e.data());
}

bool HeroHands::Take(const std::string& id) {
  GameItemObject* gio = GameItemObject::GetByLOID(id);
  if (!gio) return TakeModel(id);
  if (auto* block = dynamic_cast<HIO_Movable*>(gio)) return m_parts.digAndPush.PushPull(*block);
  return (dynamic_cast<HIO_CarriedItem*>(gio) || dynamic_cast<Hero*>(gio)) && TakeObject(*gio);
}

bool HeroHands::TakeObject(GameItemObject& gio) {
  if (m_hero.transform().IsChildOf(gio.transform())) return false;
  DropCarriedItem();
  auto* item = dynamic_cast<HIO_CarriedItem*>(&gio);
  m_carried = &gio;
  if (item) item->OnTake();
  // Only possible now: a bomb's object has only just been created.
  if (App::coop()) App::coop()->TransferOwnership(gio.loid(), loid());
  Hold(gio.transform(), item ? item->takePointShift() : rt::Vec3{}, gio.loid());
  return true;
}

bool HeroHands::TakeModel(const std::string& itemID) {
  auto item = IsSafeFileName(itemID) ? gameitem::GameItemManager::CreateGameItem(itemID) : nullptr;
  if (!item) return false;
  DropCarriedItem();
  m_model = ObjectCreator::CreateInHandItem<InHandItem>(itemID);
  if (!m_model) return false;
  m_model->SetGameItem(item);
  Hold(m_model->transform(), {}, itemID);
  return true;
}

void HeroHands::Hold(rt::Transform& thing, rt::Vec3 shift, std::string id) {
  m_heldID = std::move(id);
  thing.SetParent(m_hero._CarriedItemPoint.get(), false);
  thing.SetLocalPosition(shift);
  thing.SetLocalRotation({});
  m_parts.look.UpdateHands();
  if (m_parts.canTakeCommands()) m_parts.idling.Idle();  // otherwise the hero first ends his skill, or drinks up
  if (!m_hero.alive()) GiveBackHeldItem();               // the hero has died while it waited for the master's answer
}

// --- Letting go

void HeroHands::DropCarriedItem() {
  if (m_model) {
    if (m_parts.isOwned && !Place(*m_model)) Release();
    else Empty();
  } else if (m_carried) {
    Throw(*m_carried);
    Release();
  }
}

void HeroHands::GiveBackHeldItem() {
  if (m_model) Empty();
  else DropCarriedItem();
}

bool HeroHands::Place(const InHandItem& model) {
  auto* preview = dynamic_cast<const InHandItem_LocObj*>(&model);
  if (preview && (!preview->hasAllowedPlace ||
                  rt::Distance(preview->lastAllowedPlacePos, preview->placePos) > m_hero._MaxPlaceDistance))
    return false;

  rt::Vec3 at = preview ? preview->lastAllowedPlacePos : position();
  rt::Quat turn = preview ? preview->lastAllowedPlaceRot : m_hero.transform().rotation();
  TQEvents::SendA2M_PlaceFromHand(loid(), {game::Position(at), game::Rotation(turn)});
  if (preview && !preview->placeEffect().empty()) NetObject::Create<rt::SceneObject>(preview->placeEffect(), at, turn);
  return true;
}

void HeroHands::Throw(GameItemObject& gio) {
  gio.transform().SetParent(nullptr);
  gio.transform().SetForward(forward());
  if (auto* item = dynamic_cast<HIO_CarriedItem*>(&gio)) item->OnDrop(forward() * item->dropImpulse());
}

void HeroHands::Release() {
  if (m_parts.isOwned) TQEvents::SendA2M_DropFromHand(loid(), m_heldID);
  Empty();
}

void HeroHands::Empty() {
  vald::engine::ObjectHelper::Destroy(std::exchange(m_model, nullptr));
  m_carried = nullptr;
  m_heldID.clear();
  m_parts.look.UpdateHands();
}

void HeroHands::OnDroppedFromHand(const ev::M2A_DroppedFromHand& e) {
  if (e.data() == m_heldID) {
    if (m_carried) Throw(*m_carried);
    Empty();
  } else if (m_parts.digAndPush.IsPushing(e.data())) {  // otherwise the hero has let go already, and does something new
    m_parts.idling.Idle();
  }
}

void HeroHands::OnExplode(const ev::M2M_Explode& e) {
  if (m_carried && e.receiver() == m_heldID) Release();
}

// --- Taken

void HeroHands::Taken() {
  m_parts.states.SetState(State::Taken, TakenParams{});
}

void HeroHands::Taken_Enter(TakenParams& p) {
  rt::RigidBody& body = m_parts.body.rigidbody();
  body.SetVelocity({});
  body.SetAngularVelocity({});
  SetBodyPassive(true);
  p.constraints = body.constraints();
  body.SetConstraints(rt::Freeze::None);
  vald::LOG::Log("Enter");
}

void HeroHands::Taken_Leave(TakenParams& p) {
  SetBodyPassive(false);
  m_parts.body.rigidbody().SetConstraints(p.constraints);
  vald::LOG::Log("Leave");
}

void HeroHands::SetBodyPassive(bool passive) {
  m_parts.body.rigidbody().SetDetectCollisions(!passive);
  m_parts.body.SetKinematic(passive || !m_parts.isOwned);
  m_hero._Collider->SetEnabled(!passive);
  m_hero._Agent->SetEnabled(!passive && m_parts.isOwned);
}

}  // namespace rpg::gameobject
