// Tasks that create effects on all peers, and tasks that set something on the creature. All of them succeed, even if
// there is nothing to do.

#include "ai/tasks/creature_task.h"
#include "characters/creatures/enemy_bt.h"
#include "game/events/fights.h"
#include "game/location/targets.h"
#include "world/effects/damage_triggers.h"

using namespace rt::tree;

namespace rpg::bt {

class EnemyImmune : public CreatureAction {
  RT_CLASS(EnemyImmune, Action)
 public:
  SharedBool _Immune, _LocalOnly;

  Status OnUpdate() override {
    if (*_LocalOnly) host().record()->SetImmune(*_Immune);
    else game::TQEvents::SendM2A_EnemySetImmune(host().loid(), *_Immune);
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::EnemyImmune) {
  RT_EDITOR(_Immune, _LocalOnly);
}

namespace tasks {

using game::DamageType;
using gameobject::AutoDamageRepeatTrigger;
using gameobject::NetObject;

class PlayEnemySound : public Action {
  RT_CLASS(PlayEnemySound, Action)
 public:
  SharedEnemySound _SoundType;

  Status OnUpdate() override {
    if (auto* host = object().Get<CreatureHost>()) host->PlayAndSendSound(*_SoundType);
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::PlayEnemySound) {
  RT_EDITOR(_SoundType);
}

class SetForceUpdateEnemyFlag : public Action {
  RT_CLASS(SetForceUpdateEnemyFlag, Action)
 public:
  SharedBool _ForceUpdate;

  Status OnUpdate() override {
    if (auto* host = object().Get<gameobject::Enemy_BT>()) host->forceUpdate = *_ForceUpdate;
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::SetForceUpdateEnemyFlag) {
  RT_EDITOR(_ForceUpdate);
}

class CreateNetObject : public Action {
  RT_CLASS(CreateNetObject, Action)
 public:
  SharedText _Prefab;
  SharedVector _Position;

  Status OnUpdate() override {
    NetObject::Create<rt::SceneObject>(*_Prefab, *_Position, {});
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::CreateNetObject) {
  RT_EDITOR(_Prefab, _Position);
}

// Creates a damage trigger that is turned like the creature.
class CreateAutoDamageTrigger : public Action {
  RT_CLASS(CreateAutoDamageTrigger, Action)
 public:
  SharedText _Prefab;
  SharedVector _Position;
  SharedText _AttackerLOID;
  SharedFloat _Damage, _DamageMultiplier = 1;
  SharedFloat _Turn;      // degrees, added to the creature's own direction
  SharedBool _HeadsAway;  // Turns the trigger by 180 degrees if it would point towards the camera, which looks north.

  Status OnUpdate() override {
    rt::Quat rotation = transform().rotation() * rt::Quat::Euler(0, *_Turn, 0);
    if (*_HeadsAway && (rotation * rt::kForward).z < 0) rotation = rotation * rt::Quat::Euler(0, 180, 0);
    if (auto* made = gameobject::AutoDamageTrigger::Create(*_Prefab, *_Position, rotation))
      made->Init(*_AttackerLOID, *_Damage * *_DamageMultiplier, DamageType::Hit, 0);
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::CreateAutoDamageTrigger) {
  RT_EDITOR(_Prefab, _Position, _AttackerLOID, _Damage, _DamageMultiplier, _Turn, _HeadsAway);
}

class CreateAutoDamageRepeatTrigger : public Action {
  RT_CLASS(CreateAutoDamageRepeatTrigger, Action)
 public:
  SharedText _Prefab;
  SharedVector _Position;
  SharedText _AttackerLOID;
  SharedFloat _Damage, _DamageMultiplier = 1, _PushBack, _Duration;
  SharedObject _CreatedTrigger;

  Status OnUpdate() override {
    auto* made = AutoDamageRepeatTrigger::Create(*_Prefab, *_Position, {});
    if (!made) return Status::Success;
    made->Init(*_AttackerLOID, *_Damage * *_DamageMultiplier, DamageType::Hit, *_Duration, *_PushBack);
    _CreatedTrigger = &made->object();
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::CreateAutoDamageRepeatTrigger) {
  RT_EDITOR(_Prefab, _Position, _AttackerLOID, _Damage, _DamageMultiplier, _PushBack, _Duration, _CreatedTrigger);
}

class AutoDamageRepeatTrigger_Enable : public Action {
  RT_CLASS(AutoDamageRepeatTrigger_Enable, Action)
 public:
  SharedObject _Trigger;  // empty: the same trigger as last time
  SharedBool _Value;

  Status OnUpdate() override {
    if (*_Trigger) m_trigger = (*_Trigger)->Get<AutoDamageRepeatTrigger>();
    if (m_trigger) m_trigger->SetEnabled(*_Value);
    return Status::Success;
  }

 private:
  rt::Ref<AutoDamageRepeatTrigger> m_trigger;
};
RT_DESCRIBE(rpg::bt::tasks::AutoDamageRepeatTrigger_Enable) {
  RT_EDITOR(_Trigger, _Value);
}

class CreateFirePillar : public Action {
  RT_CLASS(CreateFirePillar, Action)
 public:
  SharedText _Prefab;
  SharedVector _Position;
  SharedText _AttackerLOID;
  SharedSceneTarget _Target;
  SharedFloat _Damage, _DamageMultiplier = 1, _Duration;

  Status OnUpdate() override {
    if (auto* made = NetObject::Create<gameobject::FirePillar>(*_Prefab, *_Position, {}))
      made->Init(*_AttackerLOID, TargetOf(_Target).loid(), *_Damage * *_DamageMultiplier, DamageType::Fire, *_Duration);
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::CreateFirePillar) {
  RT_EDITOR(_Prefab, _Position, _AttackerLOID, _Target, _Damage, _DamageMultiplier, _Duration);
}

}  // namespace tasks
}  // namespace rpg::bt
