// Special attacks of bosses. Each is a Conditional: it fails until its time has come, and then runs for the length of
// its clip. So trees put it above the boss's ordinary attacks.

#include "ai/tasks/creature_task.h"
#include "ai/tasks/summoned_creatures.h"
#include "characters/creatures/auto_behavior_tree.h"
#include "characters/creatures/enemy_bt.h"
#include "characters/creatures/new_creatures.h"
#include "engine/effects/auto_effect.h"
#include "engine/space/layers.h"
#include "engine/space/nav_mesh_helpers.h"
#include "game/location/location_object.h"
#include "game/location/targets.h"
#include "runtime/physics/physics.h"
#include "world/effects/damage_triggers.h"

using namespace rt::tree;

namespace rpg::bt {

using gameobject::Enemy_BT;
using gameobject::NetObject;
using rt::Vec3;

// Holds the state of one cast. BeginCast stores and plays a clip, the clip's events raise a flag
// between updates, the derived OnUpdate takes the flag and acts on it, and ContinueCasting reports
// success once the clip is over.
class CastingTask : public CreatureConditional {
 public:
  void OnLoad() override { m_healthAtLastStep = host().record()->health(); }
  void OnEnd() override { m_clip = 0; }  // an interrupted cast isn't resumed

 protected:
  bool casting() const { return m_clip != 0; }
  // Clears a signal left from an earlier cast, so a task that wants one at once has to call Signal
  // afterwards.
  Status BeginCast(rt::NameHash clip) {
    Halt();
    Play(m_clip = clip);
    m_signalled = false;
    return Status::Running;
  }
  Status ContinueCasting() { return IsPlayingState(m_clip) ? Status::Running : Status::Success; }

  // Waits for an event of the animation clip "cast". After each, TakeSignal returns true once.
  void ListenFor(std::string_view signal) {
    // The event comes outside OnUpdate, so it is only noted here. Two events before the same
    // update count as one.
    OnAnimationEvent(signal, [this] { m_signalled = m_clip == Names::CastHash; });
    OnAnimationEvent("onCastSound", [this] {
      if (casting()) host().PlayAndSendSound(SoundType::Cast);
    });
  }
  void Signal() { m_signalled = true; }
  bool TakeSignal() { return std::exchange(m_signalled, false); }

  float healthLost() { return m_healthAtLastStep - host().record()->health(); }  // since the last step
  // Rounds the mark down to a multiple of `step`, which must not be 0. With a step of 200 and 780
  // health left the mark is 600, so healthLost starts at -180 and reaches 200 at 400 health. A
  // blow that takes several steps at once causes a single attack.
  void StartNextHealthStep(int step) {
    const float health = host().record()->health();
    m_healthAtLastStep = health - std::fmod(health, float(step));
  }

 private:
  rt::NameHash m_clip = 0;
  bool m_signalled = false;
  float m_healthAtLastStep = 0;
};

// While no cast is under way, OnUpdate asks the derived class through TakeDueAttack whether to
// begin one. During the cast, each onSummon signal brings a group, and OnArrived lets the derived
// class react to each creature.
class SummoningTask : public CastingTask {
 public:
  SharedObjects _SummonPoints;
  SharedInt _SummonAmount;
  SharedText _SummonEnemyID;
  SharedInt _SummonMaxAlive;

  void OnFirstStart() override {
    ListenFor("onSummon");
    m_summoned.Begin(host().loid());
  }

  Status OnUpdate() override {
    if (!alive()) return Status::Failure;
    const int room = *_SummonMaxAlive - m_summoned.aliveCount();
    // The room is tested first because TakeDueAttack uses up the attack when it returns true.
    // Without room the attack stays unspent and can start after a creature has died.
    if (!casting()) return room > 0 && TakeDueAttack() ? BeginCast(Names::CastHash) : Status::Failure;
    // The room is counted anew on each update: if 5 are wanted and there is room for 2, 2 come,
    // and none if it has shrunk to 0.
    if (const auto* boss = object().Get<Enemy_BT>(); TakeSignal() && boss)
      m_summoned.Summon(
          std::min(*_SummonAmount, room), *_SummonPoints, boss->enemyGroupID(),
          [&]() -> std::string_view { return *_SummonEnemyID; }, [&](Vec3 place) { OnArrived(place); });
    return ContinueCasting();
  }

 protected:
  // An override that returns true must also start its next interval or step, or the attack could
  // begin again right after the clip.
  virtual bool TakeDueAttack() = 0;  // whether it is time for the attack
  virtual void OnArrived(Vec3) {}

 private:
  SummonedCreatures m_summoned;
};

template <class Summoner>
static void DescribeSummoner(rt::ClassBuilder<Summoner>& type) {
  type.editor("_SummonPoints", &Summoner::_SummonPoints)
      .editor("_SummonAmount", &Summoner::_SummonAmount)
      .editor("_SummonEnemyID", &Summoner::_SummonEnemyID)
      .editor("_SummonMaxAlive", &Summoner::_SummonMaxAlive);
}

// Summons creatures whenever the boss has lost another _SummonEveryHealth of his health.
class EnemyBanditBossSummon : public SummoningTask {
  RT_CLASS(EnemyBanditBossSummon, Conditional)
 public:
  SharedInt _SummonEveryHealth;

 private:
  bool TakeDueAttack() override {
    // The first test turns the attack off, and also keeps a step of 0 away from
    // StartNextHealthStep.
    if (*_SummonEveryHealth <= 0 || healthLost() < float(*_SummonEveryHealth)) return false;
    StartNextHealthStep(*_SummonEveryHealth);
    return true;
  }
};
RT_DESCRIBE(rpg::bt::EnemyBanditBossSummon) {
  DescribeSummoner(type);
  RT_EDITOR(_SummonEveryHealth);
}

// Summons creatures after _SummonIntervalMax seconds, and already after _SummonIntervalMin if the target hides.
class EnemyUndertakerBossSummon : public SummoningTask {
  RT_CLASS(EnemyUndertakerBossSummon, Conditional)
 public:
  SharedFloat _SummonIntervalMin, _SummonIntervalMax;
  SharedText _SummonEffect;  // a template, which all peers show
  SharedEnemyState _State;
  SharedSceneTarget _SceneTarget;
  SharedFloat _SightHeight;

  // Replaces the OnLoad of CastingTask, whose health mark this attack doesn't use. The first
  // summoning waits for at least _SummonIntervalMin from here.
  void OnLoad() override { m_lastSummon = GameTime::gameTime(); }

 private:
  bool TakeDueAttack() override {
    const double elapsed = GameTime::gameTime() - m_lastSummon;
    if ((*_State != EnemyState::None && *_State != EnemyState::Idle) || elapsed < *_SummonIntervalMin) return false;
    const SceneTarget& target = TargetOf(_SceneTarget);
    // With intervals of 10 and 30 seconds, nothing happens before 10. Between 10 and 30 the attack
    // needs a target that is out of sight, and from 30 on it comes even without a target.
    if (elapsed < *_SummonIntervalMax && (!target || IsInLineOfSight(target, here() + rt::kUp * *_SightHeight)))
      return false;
    // Counts from the start of the cast, so an interrupted cast costs a whole interval.
    m_lastSummon = GameTime::gameTime();
    return true;
  }
  void OnArrived(Vec3 place) override { NetObject::Create<rt::SceneObject>(*_SummonEffect, place, {}); }

  double m_lastSummon = 0;
};
RT_DESCRIBE(rpg::bt::EnemyUndertakerBossSummon) {
  DescribeSummoner(type);
  RT_EDITOR(_SummonIntervalMin, _SummonIntervalMax, _SummonEffect, _State, _SceneTarget, _SightHeight);
}

// Poisons the ground whenever the boss has lost another _PoisonEveryHealth of her health, and lays an egg every
// _EggInterval seconds.
class EnemyNoseMotherPoison : public CastingTask {
  RT_CLASS(EnemyNoseMotherPoison, Conditional)
 public:
  SharedInt _PoisonEveryHealth;
  SharedText _PoisonEffect;  // the template of a repeat trigger
  SharedText _EggID;         // the item id of a destructible thing
  SharedTransform _EggPoint;
  SharedFloat _EggInterval;
  SharedEnemyState _State;

  void OnFirstStart() override {
    ListenFor("onPoison");
    m_lastEgg = GameTime::gameTime();
  }

  // Poison is tested before the egg, so it wins when both are due. Clouds wait for signals of the
  // clip, while an egg is laid before its clip starts. Melee holds back only the eggs.
  Status OnUpdate() override {
    if (!alive()) return Status::Failure;
    if (casting()) {
      if (TakeSignal()) Poison();
      return ContinueCasting();
    }
    if (*_State != EnemyState::None && *_State != EnemyState::Idle && *_State != EnemyState::Melee)
      return Status::Failure;
    if (*_PoisonEveryHealth > 0 && healthLost() > float(*_PoisonEveryHealth)) {
      StartNextHealthStep(*_PoisonEveryHealth);
      BeginCast(Names::CastHash);
      // Has to follow BeginCast, which clears the signal. The next update takes it.
      Signal();  // the first cloud comes at once
      return Status::Running;
    }
    if (*_State == EnemyState::Melee || GameTime::gameTime() - m_lastEgg <= *_EggInterval) return Status::Failure;
    // Set before the attempt, so a place that is still taken costs a whole interval. Such an
    // attempt runs for one update without a clip.
    m_lastEgg = GameTime::gameTime();
    return LayEgg() ? BeginCast(Names::Cast2Hash) : Status::Running;
  }

 private:
  void Poison() {
    auto* cloud = gameobject::AutoDamageRepeatTrigger::Create(*_PoisonEffect, here(), {});
    const auto* effect = cloud ? cloud->Get<AutoEffect>() : nullptr;
    // The trigger gets one less than the destroyDelay of the effect, for example 5 for 6, and 0 if
    // the cloud has no AutoEffect.
    if (cloud)
      cloud->Init(host().loid(), 10, game::DamageType::PoisonOnlyHero, effect ? effect->destroyDelay() - 1 : 0, 0);
  }

  // Lays nothing while a thing with the same item id is within 0.3 of the place, so eggs don't
  // pile up. Other things there don't prevent it.
  bool LayEgg() {
    const game::Transformation place(*_EggPoint ? **_EggPoint : transform());
    rt::Collider* buffer[16];
    for (rt::Collider* there :
         rt::Physics::Overlap(rt::Shape::Sphere(place.position.asVector(), 0.3f), buffer, Layers::ToMask(Layers::hp())))
      if (const auto* thing = GameHelpers::GetGIO(*there);
          thing && thing->gameItem() && thing->gameItem()->itemID() == *_EggID)
        return false;
    return gameobject::AddToLocation(*_EggID, gameitem::GameItem::Type::HP, place, host().loid());
  }

  double m_lastEgg = 0;
};
RT_DESCRIBE(rpg::bt::EnemyNoseMotherPoison) {
  RT_EDITOR(_PoisonEveryHealth, _PoisonEffect, _EggID, _EggPoint, _EggInterval, _State);
}

// While the target keeps away, the boss stands still and spawns creatures behind the target.
class EnemyGFStoneBoss : public CreatureConditional {
  // Stays running while the target is within the distances and there is room, with or without a
  // cast. OnUpdate chooses the point and starts the clip, the animation event spawns the creature
  // there, and a later update moves it from m_pending to m_spawned.
  RT_CLASS(EnemyGFStoneBoss, Conditional)
 public:
  SharedEnemyState _State;  // has no effect
  SharedText _SpawnEnemyID, _SpawnEnemyID2;
  SharedFloat _SpawnInterval;
  SharedInt _SpawnMaxAlive;
  SharedText _SpawnedEnemyGroupID;
  SharedFloat _MinSpawnDistance, _MaxSpawnDistance;
  SharedText _CastEffect, _SpawnEffect;  // templates, which all peers show
  SharedInt _SpawnPatrolMode;
  SharedObjects _SpawnPatrolPoints;
  SharedFloat _SpawnPatrolMinIdleTime, _SpawnPatrolMaxIdleTime;
  SharedSceneTarget _Target;
  SharedFloat _FaceToTargetRotationSpeed;

  void OnFirstStart() override {
    tree().Listen(TreeEvents::onAnimationDamage, this, [this] {
      if (m_casting) SpawnCreature();
    });
  }

  Status OnUpdate() override {
    if (!alive()) return Status::Failure;
    const SceneTarget& target = TargetOf(_Target);
    // Stands before the returns below, so that new creatures are set up during a cast as well.
    std::erase_if(m_pending, [&](const std::string& loid) { return SetUpSpawned(loid, target); });
    std::erase_if(m_spawned, [](const rt::Ref<Enemy_BT>& one) { return !one || !one->sceneTarget(); });
    // A cast that has begun goes on even if the target leaves the range, which is tested again on
    // the update after the clip has ended.
    if (m_casting) {
      m_casting = IsPlayingState(Names::CastHash);
      return Status::Running;
    }
    const float distance = Distance(here(), target.GetPosition());
    if (!target || distance < *_MinSpawnDistance || distance > *_MaxSpawnDistance ||
        std::ssize(m_spawned) >= *_SpawnMaxAlive)
      return Status::Failure;

    if (!IsPlayingState(Names::IdleHash)) Play(Names::IdleHash);
    Halt();
    Turn(target, *_FaceToTargetRotationSpeed);
    // The point is sought only once the interval is over. If none is found, m_lastSpawn stays as
    // it is and the next update tries again. The boss turns towards the target, so his forward
    // direction leads past it. The event later uses this point, wherever the target has gone by
    // then.
    m_casting = GameTime::gameTime() - m_lastSpawn > *_SpawnInterval &&
                NavMeshHelpers::FindPoint(target.GetTargetPosition(), 3, transform().forward(), 2,
                                          NavMeshAreas::enemyWalkableMask(), m_spawnPoint);
    if (!m_casting) return Status::Running;
    m_lastSpawn = GameTime::gameTime();
    Play(Names::CastHash);
    return Status::Running;
  }

  // A late event of an interrupted clip then spawns nothing.
  void OnEnd() override { m_casting = false; }

 private:
  void SpawnCreature() {
    const std::string& itemID = Random::Default.nextBool() ? *_SpawnEnemyID : *_SpawnEnemyID2;
    const location::LocationObject* added =
        gameobject::AddCreature(itemID, {m_spawnPoint, {}}, *_SpawnedEnemyGroupID, host().loid());
    if (!added) return;
    m_pending.push_back(added->loid());
    NetObject::Create<rt::SceneObject>(*_SpawnEffect, m_spawnPoint, {});
    NetObject::Create<rt::SceneObject>(*_CastEffect, here(), transform().rotation());
  }

  // Gives a new creature its target and its patrol. False while the creature has no behaviour tree yet.
  bool SetUpSpawned(std::string_view loid, const SceneTarget& target) {
    auto* one = gameobject::GameItemObject::GetByLOID<Enemy_BT>(loid);
    rt::BehaviorTree* enemyTree = one ? one->behaviorTree() : nullptr;
    if (!enemyTree) return false;
    if (target) one->SetTarget(target);
    enemyTree->SetVariable("patrolPoints", rt::Value::Box(*_SpawnPatrolPoints));
    enemyTree->SetVariable("patrolMode", *_SpawnPatrolMode);
    enemyTree->SetVariable("patrolMinIdleTime", *_SpawnPatrolMinIdleTime);
    enemyTree->SetVariable("patrolMaxIdleTime", *_SpawnPatrolMaxIdleTime);
    one->forceUpdate = true;
    // Comes after the variables are set, so that this run already finds them.
    one->runner()->UpdateBehaviorExecution();
    m_spawned.emplace_back(one);
    return true;
  }

  bool m_casting = false;
  double m_lastSpawn = 0;
  Vec3 m_spawnPoint;
  std::vector<std::string> m_pending;  // loids of new creatures that SetUpSpawned hasn't reached yet
  std::vector<rt::Ref<Enemy_BT>> m_spawned;
};
RT_DESCRIBE(rpg::bt::EnemyGFStoneBoss) {
  RT_EDITOR(_State, _SpawnEnemyID, _SpawnEnemyID2, _SpawnInterval, _SpawnMaxAlive, _SpawnedEnemyGroupID,
            _MinSpawnDistance, _MaxSpawnDistance, _CastEffect, _SpawnEffect, _SpawnPatrolMode, _SpawnPatrolPoints,
            _SpawnPatrolMinIdleTime, _SpawnPatrolMaxIdleTime, _Target, _FaceToTargetRotationSpeed);
}

}  // namespace rpg::bt
