// Attacks. Most tasks deal no damage themselves: events in their animation clips make the host do it.

#include "ai/tasks/creature_task.h"
#include "characters/creatures/damage_point.h"
#include "engine/resource_helper.h"
#include "engine/space/layers.h"
#include "game/events/custom.h"
#include "game/game.h"
#include "game/game_utils.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/physics.h"
#include "shell/app.h"
#include "world/effects/explosion.h"
#include "world/effects/net_object.h"
#include "world/hazards/hazards.h"

using namespace rt::tree;

namespace rpg::bt {

using game::DamageType;
using gameobject::GameItemObject;
using gameobject::NetObject;
using gameobject::SendHit;
using gameobject::Trap;

// The kind of attack that the host makes during an animation; nullopt if the animation is no attack.
static std::optional<EnemyState> AttackKindOf(EnemyAnimationType animation) {
  using enum EnemyAnimationType;
  if (animation == Melee || animation == Melee2) return EnemyState::Melee;
  if (animation == RangedAttack || animation == RangedAttack2) return EnemyState::RangedAttack;
  if (animation == InstantRangedAttack) return EnemyState::InstantRangedAttack;
  return {};
}

// The creature turns to its target, waits for the attack interval and attacks, again and again. Fails when the target
// is gone, or when an attack is due and the target is out of reach or sight.
class EnemyAttack : public CreatureAction {
  RT_CLASS(EnemyAttack, Action)
 public:
  using State = EnemyAttackState;

  SharedSceneTarget _SceneTarget;
  SharedEnemyAnimation _AttackAnimation;
  SharedEnemySound _AttackSound;
  SharedFloat _SightHeight;      // 0: attacks without line of sight
  SharedBool _DontRepeat;        // succeeds after one attack
  SharedDouble _LastAttackTime;  // game time of the creature's last hit
  SharedFloat _AttackInterval;   // seconds; 0: the creature's own
  SharedFloat _FaceToTargetRotationSpeed;
  SharedBool _DoNotFaceOnAttack;
  SharedFloat _MaxAttackAngle;  // degrees; 0: any
  SharedText _AttackEffectPrefab;
  SharedObject _AttackEffectPoint;
  SharedEnemyState _State;
  SharedEnemyAttackState _AttackState;
  SharedText _Fireball;  // replaces the host's fireball; empty: the host's own

  void OnLoad() override {
    const bool ranged = AttackKindOf(*_AttackAnimation).value_or(EnemyState::Melee) != EnemyState::Melee;
    m_attackParams = GetAttackerParams(object(), ranged);
    if (*_AttackInterval > 0) m_attackParams.attackInterval = *_AttackInterval;
    if (ranged)
      // Slightly less than the minimum distance that IsTargetAtAttackDistance checks. With equal distances, a tree
      // would start this task again and again at the limit, and it would fail each time.
      m_attackParams.minDistance *= 0.9f;
    m_clip = StateHash(*_AttackAnimation);
    m_currentFireball = tree().Find<SharedText>("currentFireball");
  }

  void OnFirstStart() override {
    tree().Listen(TreeEvents::onAnimationDamage, this, [this] { _LastAttackTime = GameTime::gameTime(); });
  }

  void OnStart() override {
    m_state = State::None;
    _State = AttackKindOf(*_AttackAnimation).value_or(*_State);
    m_currentFireball->clear();
    if (*_State == EnemyState::RangedAttack) m_currentFireball = *_Fireball;
    Halt();
  }

  Status OnUpdate() override {
    const SceneTarget& target = TargetOf(_SceneTarget);
    if (!target) return Status::Failure;
    if (!IsStateUnfinished(target)) {
      if (m_state == State::Attack && *_DontRepeat) return Status::Success;
      if (!Enter(MustFace(target) ? State::FaceTarget : isAttackDue() ? State::Attack : State::Idle, target))
        return Status::Failure;
    }
    if (!*_DoNotFaceOnAttack || m_state != State::Attack) Turn(target, *_FaceToTargetRotationSpeed);
    return Status::Running;
  }

  void OnEnd() override {
    _State = EnemyState::None;
    _AttackState = State::None;
  }

 private:
  bool isAttackDue() const { return GameTime::gameTime() >= *_LastAttackTime + m_attackParams.attackInterval; }
  bool MustFace(const SceneTarget& target) const { return *_MaxAttackAngle > 0 && AngleTo(target) > *_MaxAttackAngle; }

  bool IsStateUnfinished(const SceneTarget& target) {
    if (m_state == State::Attack) return IsPlayingState(m_clip);
    return m_state == State::Idle ? !isAttackDue() : m_state == State::FaceTarget && MustFace(target);
  }

  bool Enter(State state, const SceneTarget& target) {
    if (state == State::Attack) {
      if (!m_attackParams.Reaches(GapTo(target, m_attackParams.radius))) return false;
      if (*_SightHeight > 0 && !IsInLineOfSight(target, here() + rt::kUp * *_SightHeight)) return false;
      Play(m_clip);
      if (*_AttackEffectPoint)
        vald::engine::ResourceHelper::Create(*_AttackEffectPrefab, &(*_AttackEffectPoint)->transform());
      host().PlayAndSendSound(*_AttackSound);
    } else Play(state == State::FaceTarget ? Names::RunHash : Names::AttackIdleHash);
    _AttackState = m_state = state;
    return true;
  }

  AttackerParams m_attackParams;
  rt::NameHash m_clip = 0;
  SharedText m_currentFireball;
  State m_state = State::None;
};
RT_DESCRIBE(rpg::bt::EnemyAttack) {
  RT_EDITOR(_SceneTarget, _AttackAnimation, _AttackSound, _SightHeight, _DontRepeat, _LastAttackTime, _AttackInterval,
            _FaceToTargetRotationSpeed, _DoNotFaceOnAttack, _MaxAttackAngle, _AttackEffectPrefab, _AttackEffectPoint,
            _State, _AttackState, _Fireball);
}

// Succeeds if a thing that attracts attacks, such as a keg, lies in the area of the next hit. It needn't be the target.
class IsBlowTempted : public CreatureConditional {
  RT_CLASS(IsBlowTempted, Conditional)
 public:
  Status OnUpdate() override {
    return SuccessIf(std::ranges::any_of(host()._DamagePoints,
                                         [](const auto& point) { return point && point->baitPosition().has_value(); }));
  }
};
RT_DESCRIBE(rpg::bt::IsBlowTempted) {}

// After its clip the creature dashes straight ahead, until something solid stops it or _DashTime is over. Whoever it
// touches on the way is hit once. The last five slots have no effect: they let trees use the same line as for an
// EnemyAttack.
class EnemyAttackDash : public CreatureAction {
  RT_CLASS(EnemyAttackDash, Action)
 public:
  SharedEnemyAnimation _AttackAnimation;
  SharedEnemySound _AttackSound;
  SharedFloat _DashSpeed, _DashTime;
  SharedObject _DashEffect;  // a particle effect of the creature
  SharedFloat _PushBackMultiplier;
  SharedBool _Stopped;  // output: whether the creature has run into something
  SharedEnemyState _State;
  SharedEnemyAttackState _AttackState;
  SharedSceneTarget _SceneTarget;
  SharedDouble _LastAttackTime;
  SharedFloat _FaceToTargetRotationSpeed, _MaxAttackAngle;
  SharedBool _DoNotFaceOnAttack;

  void OnStart() override {
    if (*_AttackAnimation != EnemyAnimationType::RangedAttack2)
      _State = AttackKindOf(*_AttackAnimation).value_or(*_State);
    Halt();
    m_dashing = m_stopped = false;
    m_time = 0;
    m_targetsHit.clear();
    host().SendParticlesEvent(_DashEffect->get(), true);
    Play(StateHash(*_AttackAnimation));
  }

  Status OnUpdate() override {
    if (!m_dashing) {
      m_dashing = !IsPlayingState(StateHash(*_AttackAnimation));
      if (m_dashing) host().PlayAndSendSound(*_AttackSound);
      return Status::Running;
    }
    const float left = *_DashTime - m_time, dt = GameTime::gameDeltaTime();
    if (!m_stopped) Advance(std::min(dt, left) * *_DashSpeed);
    if (m_stopped) _Stopped = true;
    m_time += dt;
    return dt > left || m_stopped ? Status::Success : Status::Running;
  }

  void OnTriggerEnter(rt::Collider& other) override {
    if (m_dashing) Hit(other);
  }

  void OnEnd() override {
    m_dashing = false;
    _State = EnemyState::None;
    _AttackState = EnemyAttackState::None;
    host().SendParticlesEvent(_DashEffect->get(), false);
  }

 private:
  static rt::LayerMask obstacleMask() { return Layers::ToMask({Layers::hp(), Layers::gameItem()}); }

  // Sweeps a sphere ahead: the navigation mesh alone would let a wide body run halfway into a hedge. A wall that the
  // body only grazes doesn't stop it.
  void Advance(float distance) {
    const rt::Vec3 from = here(), ahead = transform().forward();
    const float radius = host().stats().radius;
    const auto hit =
        rt::Physics::Cast(rt::Shape::Sphere(from + rt::kUp * radius, 0.8f * radius), ahead, distance,
                          obstacleMask() | Layers::ToMask({Layers::wall(), Layers::mapRender()}), rt::Triggers::Ignore);
    const bool blocked = hit && Dot(hit->normal, ahead) < -0.5f;
    agent().Move(ahead * (blocked ? hit->distance : distance));
    if (blocked) Hit(*hit->collider);
    m_stopped |= blocked || Dot(here() - from, ahead) < distance / 2;
  }

  void Hit(rt::Collider& other) {
    const auto* touched = other.Get<GameItemObject>();
    if (!touched || !touched->sceneTarget() || std::ranges::count(m_targetsHit, touched->sceneTarget())) return;
    const CreatureHost::Stats own = host().stats();
    const rt::Vec3 aside = rt::Quat::Euler(0, 30, 0) * Helpers::GetDir3(here(), touched->transform().position());
    SendHit(host().loid(), touched->loid(), own.damage, DamageType::Hit, aside * own.pushBack * *_PushBackMultiplier);
    m_targetsHit.push_back(touched->sceneTarget());
    // A keg stops the dash even if the hit destroys it before it could block the path.
    m_stopped |= (obstacleMask() & Layers::ToMask(other.object().layer())) != 0;
  }

  bool m_dashing = false, m_stopped = false;
  float m_time = 0;
  std::vector<SceneTarget> m_targetsHit;
};
RT_DESCRIBE(rpg::bt::EnemyAttackDash) {
  RT_EDITOR(_AttackAnimation, _AttackSound, _DashSpeed, _DashTime, _DashEffect, _PushBackMultiplier, _Stopped, _State,
            _AttackState, _SceneTarget, _LastAttackTime, _FaceToTargetRotationSpeed, _MaxAttackAngle,
            _DoNotFaceOnAttack);
}

// Triggers the trap that a hero stood in when the attack began (with `_Everybody`, one trap for each hero), but none
// that the creature stands in itself. A hero who leaves the trap in time is safe. The clip starts even before the task
// looks for a trap, so trees run the task only now and then.
class EnemyAttackTraps : public CreatureConditional {
  RT_CLASS(EnemyAttackTraps, Conditional)
 public:
  SharedObject _TrapsParent;
  SharedEnemyAnimation _AttackAnimation;
  SharedEnemyState _State;
  SharedText _Warning;      // an effect's template, which marks the trap as soon as the cast sound plays
  SharedText _Returned;     // an effect's template, which flies back to the creature if the trap has caught no hero
  SharedBool _StoreCaught;  // output: whether a hero was still in a trap when it went off
  SharedBool _Everybody;
  SharedBool _Empty;  // takes the trap nearest to a hero, even with nobody in it

  bool interrupts() const override { return true; }

  void OnFirstStart() override {
    OnAnimationEvent("onCastSound", [this] {
      if (!isRunning()) return;
      host().PlayAndSendSound(SoundType::Cast);
      for (const auto& trap : m_chosenTraps)
        if (trap) NetObject::Create<rt::SceneObject>(*_Warning, trap->transform().position(), {});
    });
    if (!*_TrapsParent) return;
    for (Trap* trap : (*_TrapsParent)->GetAllInChildren<Trap>()) m_traps.emplace_back(trap);
  }

  void OnStart() override {
    m_chosenTraps.clear();
    Cast();
  }

  Status OnUpdate() override {
    if (!alive()) return Status::Failure;
    if (m_chosenTraps.empty()) {
      ChooseTraps();
      if (m_chosenTraps.empty()) return Status::Failure;
      Cast();
      Halt();
    }
    if (IsPlayingState(StateHash(*_AttackAnimation))) return Status::Running;
    _StoreCaught = std::ranges::any_of(m_chosenTraps, [](const auto& trap) { return trap && HasCaughtHero(*trap); });
    for (const auto& trap : m_chosenTraps) {
      if (!trap) continue;
      game::TQEvents::SendM2A_CustomEvent(trap->loid(), Trap::ON_EVENT);
      const rt::Vec3 from = trap->transform().position();
      if (!*_StoreCaught && !_Returned->empty())
        NetObject::Create<rt::SceneObject>(*_Returned, from, rt::Quat::Look(here() - from));
    }
    return Status::Success;
  }

  void OnEnd() override { _State = EnemyState::None; }

 private:
  void Cast() {
    Play(StateHash(*_AttackAnimation));
    _State = EnemyState::InstantRangedAttack;
  }

  static bool HasCaughtHero(const Trap& trap) {
    return std::ranges::any_of(App::game()->heroes(),
                               [&](const auto& hero) { return trap.IsInTrap(hero->instanceID()); });
  }

  // Where traps overlap, takes the one whose middle is nearest to the hero.
  void ChooseTraps() {
    float nearest = INFINITY;
    for (const auto& hero : App::game()->heroes()) {
      const game::ITransformation* place = App::game()->GetHeroTransform(hero->instanceID());
      if (!place || !hero->alive()) continue;
      if (*_Everybody) nearest = INFINITY;
      rt::Ref<Trap> best;
      for (const auto& trap : m_traps) {
        if (!trap || (!*_Empty && !trap->IsInTrap(hero->instanceID()))) continue;
        const float distance = rt::Distance(trap->transform().position(), place->position.asVector());
        if (distance < nearest) nearest = distance, best = trap;
      }
      if (!best || std::ranges::count(m_chosenTraps, best)) continue;
      if (!*_Everybody) m_chosenTraps.clear();
      m_chosenTraps.push_back(best);
    }
    std::erase_if(m_chosenTraps, [this](const auto& trap) { return trap->IsInTrap(host().loid()); });
  }

  std::vector<rt::Ref<Trap>> m_traps, m_chosenTraps;  // m_chosenTraps is empty until ChooseTraps has run
};
RT_DESCRIBE(rpg::bt::EnemyAttackTraps) {
  RT_EDITOR(_TrapsParent, _AttackAnimation, _State, _Warning, _Returned, _StoreCaught, _Everybody, _Empty);
}

// Kills the creature itself once its target is within melee reach.
class EnemySuicidal : public CreatureConditional {
  RT_CLASS(EnemySuicidal, Conditional)
 public:
  SharedSceneTarget _SceneTarget;

  Status OnUpdate() override {
    if (m_done) return Status::Success;
    const SceneTarget& target = TargetOf(_SceneTarget);
    const CreatureHost::Stats own = host().stats();
    m_done =
        alive() && target && game::GameUtils::IsAtMeleeDistance(here(), own.radius, target, own.meleeAttackDistance);
    if (m_done) SendHit(host().loid(), host().loid(), own.fullHealth, DamageType::HitNotBlockable);
    return SuccessIf(m_done);
  }

 private:
  bool m_done = false;
};
RT_DESCRIBE(rpg::bt::EnemySuicidal) {
  RT_EDITOR(_SceneTarget);
}

// Deals the creature's damage, within the distance of its ranged attack.
class EnemyExplosion : public CreatureAction {
  RT_CLASS(EnemyExplosion, Action)
 public:
  SharedText _Explosion;  // a template
  SharedTransform _ExplosionPoint;

  Status OnUpdate() override {
    const CreatureHost::Stats own = host().stats();
    if (auto* blast =
            gameobject::Explosion::Create(*_Explosion, *_ExplosionPoint ? (*_ExplosionPoint)->position() : here(), {}))
      blast->Explode(own.damage, own.rangedAttackDistance, host().loid());
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::EnemyExplosion) {
  RT_EDITOR(_Explosion, _ExplosionPoint);
}

}  // namespace rpg::bt
