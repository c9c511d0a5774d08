#include "characters/hero/parts/hero_body.h"

#include "characters/hero/parts/hero_parts.h"
#include "data/global_params.h"
#include "engine/effects/auto_effect.h"
#include "engine/physics_helper.h"
#include "engine/space/layers.h"
#include "game/events/fights.h"
#include "game/game.h"
#include "net/coop.h"
#include "runtime/anim/animator.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/physics/physics.h"
#include "runtime/render/particle_system.h"
#include "shell/app.h"
#include "stage/hero_camera.h"
#include "stage/terrain_areas.h"
#include "world/interaction/hio_movable.h"

namespace rpg::gameobject {

using rt::Vec3;

constexpr float kGroundProbeDepth = 0.5f;  // metres below the feet in which ground still counts
constexpr float kMaxStepHeight = 0.5f;     // metres; above every step that a hero can climb

void HeroBody::Init() {
  m_rigidbody = m_hero.Get<rt::RigidBody>();
  m_notKinematicCDMode = m_rigidbody->_CollisionMode;
  m_hero._Collider->SetRadius(m_hero.radius());
  if (m_hero._SwampWalkEffect) m_hero._SwampWalkEffect->Stop();
  forwardDirection = forward();
  if (!m_parts.isOwned) SetKinematic(true);
}

void HeroBody::SetKinematic(bool kinematic) {
  vald::engine::PhysicsHelper::SetKinematic(kinematic, m_notKinematicCDMode, m_rigidbody);
}

void HeroBody::AddImpulse(float distance, float startSpeed, Vec3 direction) {
  if (distance > 0) m_impulses.emplace_back(distance, startSpeed, direction);
}

// --- Other players' heroes

// Whether the place is near a hero who waits in an exit. There, heroes can walk through each other: all of them must
// step into the exit, but a doorway has room for only two.
static bool IsBesideExit(Vec3 place, const Coop& coop) {
  constexpr float kExitRadius = 3;  // metres
  return std::ranges::any_of(coop.players(), [&](const Coop::IPlayer* player) {
    const auto* waits =
        player->onUI == OnUIType::OnExit ? GameItemObject::GetByLOID(player->hero->instanceID()) : nullptr;
    return waits && Distance(waits->transform().position(), place) < kExitRadius;
  });
}

// Lets this device's hero and this one, which another player controls, walk through each other: beside an exit, and
// after one has run against the other for two seconds. Otherwise two heroes who stand in a doorway could shut somebody
// in. On a slow connection each sees the other too late, so one may have run into the other: these two also walk on.
// Lasts until the two have moved apart.
void HeroBody::GiveWay(float dt) {
  constexpr float kContactDistance = 1, kPushSecondsToYield = 2;  // metres, seconds
  const Coop* coop = App::coop();
  const auto* own = coop && !m_parts.isOwned ? GameItemObject::GetByLOID<Hero>(App::game()->firstHeroID()) : nullptr;
  if (!own) return;
  const Vec3 way = Flat(position() - own->transform().position());
  if (way.Length() > kContactDistance) {
    m_pushedSeconds = 0;
    m_rigidbody->passedBy = nullptr;
    return;
  }
  if (own->IsWalkingTowards(way) || m_hero.IsWalkingTowards(-way)) m_pushedSeconds += dt;
  const bool hasRunInside = m_pushedSeconds > 0 && way.Length() < m_hero.radius();
  if (hasRunInside || m_pushedSeconds > kPushSecondsToYield || IsBesideExit(position(), *coop))
    m_rigidbody->passedBy = own->parts().body.m_rigidbody;
}

// --- Fixed step

void HeroBody::MoveHero(float dt) {
  m_isLeavingView = false;
  if (m_parts.IsIn(State::Taken, State::Die, State::Dead) || App::game()->OnFallDeath(loid())) return;

  m_parts.movement.Steer(dt);
  Vec3 pushed = AdvanceImpulses(dt);
  Vec3 step = Flat(velocity) * dt;
  if (!m_parts.IsIn(State::PushPull, State::Block)) step = TurnTowardsStep(step, dt);
  if (!m_parts.IsIn(State::PushPull)) step += pushed;

  UpdateCurrentTerrainType(dt);
  if (m_isOnSwamp) step *= GlobalParams::game().swampSpeedMultiplier;

  forwardDirection = Flat(forwardDirection).Normalized();
  m_hero.transform().SetForward(forwardDirection);
  m_rigidbody->SetAngularVelocity({});

  step = KeepInView(step + UpdateOnMovable());
  m_rigidbody->SetVelocity(step / dt + rt::kUp * std::min(m_rigidbody->velocity().y, 1.0f));
  m_hero.UpdatePosition();
}

Vec3 HeroBody::AdvanceImpulses(float dt) {
  Vec3 sum;
  for (ImpulseSimulator& impulse : m_impulses) sum += impulse.Simulate(dt);
  std::erase_if(m_impulses, [](const ImpulseSimulator& impulse) { return impulse.finished(); });
  return sum;
}

// Turns the hero towards the step, and returns the step in the direction that it faces then: so a running hero turns in
// an arc.
Vec3 HeroBody::TurnTowardsStep(Vec3 step, float dt) {
  float length = step.Length();
  if (length <= 0.001f) return step;
  forwardDirection = rt::RotateTowards(forward(), step / length, m_hero._RotationVelocity * dt, 1);
  return forwardDirection * length;
}

// Shortens a step that leads out of the camera's view. A hero who is outside already isn't pulled back.
Vec3 HeroBody::KeepInView(Vec3 step) {
  if (!camera || (step.x == 0 && step.z == 0)) return step;
  Vec3 goal = position() + step, clamped = camera->ClampHeroPosition(goal);
  m_isLeavingView = clamped != goal;
  if (!m_isLeavingView) return step;
  const Vec3 inside = clamped - position();
  if (rt::Dot(step, inside) < 0) return {};
  return inside.LengthSquared() < step.LengthSquared() ? inside : step;
}

// --- The swamp

void HeroBody::UpdateCurrentTerrainType(float dt) {
  m_currentTerrainTime += dt;
  const bool swamp = TerrainAreas::IsSwamp(m_hero._Collider->transform().position());
  if (swamp != m_isOnSwamp) EnterTerrain(swamp);
  else if (swamp) Sink(dt);
}

void HeroBody::EnterTerrain(bool swamp) {
  m_isOnSwamp = swamp;
  m_currentTerrainTime = 0;
  m_drownTime = GlobalParams::game().drownDamageInterval;  // the first hit comes at once
  m_timeToWarning = 0;
  m_hero.transform().SetPosition(m_hero._Collider->transform().position());
  SetSinkDepth(0);
  SetMoveOnSwamp(swamp && m_parts.IsIn(State::Move, State::PushPull));
}

void HeroBody::Sink(float dt) {
  const GlobalParams::Game& params = GlobalParams::game();
  const float depth = m_currentTerrainTime * params.drownSpeed, height = m_hero._Collider->height();
  const float deadly = params.drownDieDepthPercent * height;
  SetSinkDepth(depth);
  if (!m_hero.alive()) return;
  WarnOfDrowning(dt, depth / deadly);
  if (depth < params.drownDamageDepthPercent * height) return;

  m_drownTime += dt;
  if (m_drownTime < params.drownDamageInterval) return;
  m_drownTime -= params.drownDamageInterval;
  float damage = depth >= deadly ? 1e8f : 10;
  game::TQEvents::SendA2A_Hit({}, {.target = loid(), .damageType = game::DamageType::Drown, .damage = damage});
}

// A warning that can be seen and heard before drowning does damage. It repeats faster the deeper the hero sinks.
void HeroBody::WarnOfDrowning(float dt, float shareOfDeadlyDepth) {
  constexpr float kFirstWarningShare = 0.3f;  // the part of the deadly depth from which it warns
  m_timeToWarning -= dt;
  if (shareOfDeadlyDepth < kFirstWarningShare || m_timeToWarning > 0) return;
  m_timeToWarning = std::lerp(1.2f, 0.3f, std::min(shareOfDeadlyDepth, 1.0f));
  AutoEffect::Create(m_hero._SinkingEffect, &m_hero._Collider->transform());
}

// Moves the collider, the agent and the splashes up within the hero. Gravity keeps the collider on the ground, so the
// model sinks.
void HeroBody::SetSinkDepth(float depth) {
  for (rt::Component* grounded : std::initializer_list<rt::Component*>{m_hero._Collider.get(), m_hero._Agent.get(),
                                                                       m_hero._SwampWalkEffect.get()})
    if (grounded && &grounded->object() != &m_hero.object()) grounded->transform().SetLocalPosition(rt::kUp * depth);
}

void HeroBody::SetMoveOnSwamp(bool on) {
  if (rt::ParticleSystem* splash = m_hero._SwampWalkEffect.get()) on ? splash->Play() : splash->Stop();
  m_parts.animation.animator()._Speed = on ? GlobalParams::game().swampSpeedMultiplier : 1;
}

// --- What it stands on

rt::Shape HeroBody::GroundProbe() const {
  const rt::CapsuleCollider& capsule = *m_hero._Collider;
  float radius = 0.8f * capsule.radius();
  Vec3 center = capsule.center() + rt::kUp * (radius - capsule.height() / 2 + 0.1f);
  return rt::Shape::Sphere(capsule.transform().ToWorld(center), radius);
}

rt::Shape HeroBody::ObstacleCapsule() const {
  const rt::CapsuleCollider& capsule = *m_hero._Collider;
  const float radius = 0.9f * capsule.radius(), half = capsule.height() / 2;
  const Vec3 middle = capsule.transform().ToWorld(capsule.center());
  return rt::Shape::Capsule(middle + rt::kUp * (kMaxStepHeight - half + radius), middle + rt::kUp * (half - radius),
                            radius);
}

bool HeroBody::IsGrounded() const {
  return rt::Physics::Cast(GroundProbe(), -rt::kUp, kGroundProbeDepth, Layers::groundMask()).has_value();
}

bool HeroBody::HasGround(Vec3 point) const {
  return rt::Physics::Cast(rt::Shape::Point(point + rt::kUp), -rt::kUp, 1 + kGroundProbeDepth,
                           Layers::groundMask() | Layers::gameItemMask(), rt::Triggers::Ignore)
      .has_value();
}

Vec3 HeroBody::UpdateOnMovable() {
  rt::CastHit buffer[8];
  for (rt::CastHit& hit : rt::Physics::CastAll(GroundProbe(), -rt::kUp, kGroundProbeDepth, buffer,
                                               Layers::gameItemMask(), rt::Triggers::Ignore)) {
    auto* block = dynamic_cast<HIO_Movable*>(hit.collider->object().GetInParents<GameItemObject>());
    if (!block) continue;
    Vec3 now = block->transform().position(), before = std::exchange(m_lastMovablePos, now);
    return std::exchange(m_onMovable, &block->transform()) == &block->transform() ? now - before : Vec3{};
  }
  m_onMovable = nullptr;
  return {};
}

}  // namespace rpg::gameobject
