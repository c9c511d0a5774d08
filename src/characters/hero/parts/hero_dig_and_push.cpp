#include "characters/hero/parts/hero_dig_and_push.h"

#include "characters/hero/parts/hero_parts.h"
#include "engine/effects/auto_effect.h"
#include "game/events/heroes.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/triggers.h"
#include "input/vibration.h"
#include "runtime/physics/joint.h"
#include "runtime/scene/world.h"
#include "shell/app.h"
#include "world/interaction/hio_movable.h"

namespace rpg::gameobject {

namespace TQEvents = game::TQEvents;

constexpr double kDigSeconds = 3;

void HeroDigAndPush::Init() {
  using Self = HeroDigAndPush;
  m_parts.states.Bind<&Self::Dig_Enter, &Self::Dig_Update, &Self::Dig_Leave>(State::Dig, this);
  m_parts.states.Bind<&Self::PushPull_Enter, &Self::PushPull_Update, &Self::PushPull_Leave>(State::PushPull, this);
}

// --- Dig

void HeroDigAndPush::Dig() {
  if (m_parts.IsIn(State::Dig)) return;  // a second press doesn't begin anew
  // Enters a state that was requested in this frame, such as a run: from there the hero may have to stop or wait first.
  if (m_parts.states.hasNewState()) m_parts.states.ManualUpdate(0);
  if (m_parts.inputBuffer.busy() || m_parts.IsIn(State::Block))
    return m_parts.inputBuffer.BufferPress([this] { Dig(); });
  m_parts.inputBuffer.BeginPress();
  m_parts.hands.DropCarriedItem();
  m_parts.ChangeTo(State::Dig, DiggingParams{});
}

rt::Vec3 HeroDigAndPush::DigSpot() const {
  rt::Vec3 spot = position() + forward() * 0.5f;
  App::game()->location()->ForEach([&](location::ILocationObject& object) {
    auto* treasure = object.behaviorAs<location::Interactable_Treasure>();
    if (treasure && !treasure->digged() && treasure->InTrigger(loid())) spot = object.transform().position.asVector();
  });
  return spot;
}

void HeroDigAndPush::Dig_Enter(DiggingParams& p) {
  if (m_parts.isOwned) m_parts.body.forwardDirection = DirectionTo(DigSpot());
  p.showTreassure.Reset(kDigSeconds);
  m_parts.animation.PlayAnim(AnimationType::dig);
  m_parts.sounds.PlaySound(HeroSounds::SoundType::Digging);
  m_parts.look.ShowWeapon(false);
  m_parts.look.ShowShovel(m_parts.look.weapon() != nullptr);  // before the first weapon there is no shovel, either
}

void HeroDigAndPush::Dig_Update(float, DiggingParams& p) {
  if (!p.showTreassure) return;
  TQEvents::SendA2A_Dig(loid(), game::Position(Flat(DigSpot())));
  m_parts.idling.Idle();
}

void HeroDigAndPush::Dig_Leave(DiggingParams&) {
  m_parts.sounds.StopSounds();
  m_parts.look.ShowShovel(false);
  m_parts.look.ShowWeapon(true);
}

void HeroDigAndPush::ThrowDirt() const {
  AutoEffect::Create(m_hero._DiggingEffect, DigSpot(), {});
  if (m_parts.isOwned) Vibration::PlayVibration(Vibrations::Digging, loid());
}

// --- PushPull

bool HeroDigAndPush::PushPull(HIO_Movable& movable) {
  m_parts.hands.DropCarriedItem();
  if (!m_parts.states.CanSetNewStateTo(State::PushPull)) return false;
  // Enters the state at once. Otherwise a later press could replace the request, and the master would never hear that
  // the hero has let go: LetGo sends that only from this state.
  m_parts.ChangeNowTo(
      State::PushPull,
      PushPullParams{&movable, movable.loid(), DirectionTo(movable.transform().position()), DistanceSqTo(movable)});
  return true;
}

bool HeroDigAndPush::IsPushing(std::string_view loid) const {
  auto* p = m_parts.states.GetCurrentStateParam<PushPullParams>(State::PushPull);
  return p && p->loid == loid;
}

void HeroDigAndPush::Steer(rt::Vec3 direction) {
  auto* p = m_parts.states.GetCurrentStateParam<PushPullParams>(State::PushPull);
  if (p) p->dir = direction.Normalized(), p->distanceLeft = INFINITY;
}

void HeroDigAndPush::SteerTo(rt::Vec3 point) {
  const rt::Vec3 way{point.x - position().x, 0, point.z - position().z};
  Steer(way);
  if (auto* p = m_parts.states.GetCurrentStateParam<PushPullParams>(State::PushPull)) p->distanceLeft = way.Length();
}

void HeroDigAndPush::LetGo() const {
  auto* p = m_parts.states.GetCurrentStateParam<PushPullParams>(State::PushPull);
  if (p && m_parts.isOwned) TQEvents::SendA2M_DropFromHand(loid(), p->loid);
}

void HeroDigAndPush::PushPull_Enter(PushPullParams& p) {
  rt::RigidBody& body = m_parts.body.rigidbody();
  p.initialConstraints = body.constraints();
  m_parts.look.ShowWeapon(false);
  if (!p.movable) return;
  p.movable->SelectForInteraction(false);
  p.movable->SetOnMove(true);
  if (!m_parts.isOwned) return;

  // The hero faces the block before the two are joined: turning afterwards would swing the block round.
  m_parts.body.forwardDirection = p.pushDir;
  m_hero.transform().SetForward(p.pushDir);
  body.SetConstraints(p.initialConstraints | rt::Freeze::RotationY);
  p.joint = &m_hero.object().Add<rt::FixedJoint>();
  p.joint->_ConnectedBody = p.movable->rigidbody();
  p.joint->_EnableCollision = true;
  SetState(p, PushPullParams::State::Hold);
}

void HeroDigAndPush::PushPull_Update(float dt, PushPullParams& p) {
  if (!m_parts.isOwned) return;
  if (!HasGrip(p)) return m_parts.idling.Idle();

  if (p.distanceLeft <= 0) p.dir = {};
  m_parts.body.velocity = p.dir * m_hero._Speed * m_hero._PushPullSpeedMultiplier;
  p.distanceLeft -= m_parts.body.velocity.Length() * dt;
  if (p.dir == rt::Vec3{}) return SetState(p, PushPullParams::State::Hold);
  SetState(p, rt::Dot(forward(), p.dir) < -0.1f ? PushPullParams::State::Pull : PushPullParams::State::Push);
  m_parts.sounds.PlaySound(HeroSounds::SoundType::Steps);
}

void HeroDigAndPush::PushPull_Leave(PushPullParams& p) {
  LetGo();
  m_parts.body.velocity = {};
  rt::World::current().DestroyImmediate(p.joint.get());
  m_parts.body.rigidbody().SetConstraints(p.initialConstraints);
  m_parts.sounds.StopSounds();
  m_parts.interactions.ForgetSelection(p.movable.get());
  m_parts.look.ShowWeapon(true);
  if (!p.movable) return;
  if (m_parts.isOwned) p.movable->EnableMove(HIO_Movable::MoveType::None);
  p.movable->SetOnMove(false);
}

bool HeroDigAndPush::HasGrip(const PushPullParams& p) const {
  return p.joint && p.movable && DistanceSqTo(*p.movable) <= p.startDistanceSq + 0.3f && p.movable->IsGrounded() &&
         m_parts.body.IsGrounded();
}

void HeroDigAndPush::SetState(PushPullParams& p, PushPullParams::State state) {
  using enum PushPullParams::State;
  if (std::exchange(p.state, state) == state) return;
  m_parts.animation.PlayAnim(state == Hold   ? AnimationType::idlePushPull
                             : state == Push ? AnimationType::runPush
                                             : AnimationType::runPull);
  p.movable->EnableMove(state == Hold ? HIO_Movable::MoveType::None : HIO_Movable::MoveType::XZ);
  if (state == Hold) m_parts.sounds.StopSounds();
}

float HeroDigAndPush::DistanceSqTo(const HIO_Movable& movable) const {
  return (movable.transform().position() - position()).LengthSquared();
}

}  // namespace rpg::gameobject
