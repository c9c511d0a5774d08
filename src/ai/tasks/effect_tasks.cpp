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
  type.editor("_Immune", &EnemyImmune::_Immune).editor("_LocalOnly", &EnemyImmune::_LocalOnly);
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
  type.editor("_SoundType", &PlayEnemySound::_SoundType);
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
  type.editor("_ForceUpdate", &SetForceUpdateEnemyFlag::_ForceUpdate);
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
  type.editor("_Prefab", &CreateNetObject::_Prefab).editor("_Position", &CreateNetObject::_Position);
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
  type.editor("_Prefab", &CreateAutoDamageTrigger::_Prefab)
      .editor("_Position", &CreateAutoDamageTrigger::_Position)
      .editor("_AttackerLOID", &CreateAutoDamageTrigger::_AttackerLOID)
      .editor("_Damage", &CreateAutoDamageTrigger::_Damage)
      .editor("_DamageMultiplier", &CreateAutoDamageTrigger::_DamageMultiplier)
      .editor("_Turn", &CreateAutoDamageTrigger::_Turn)
      .editor("_HeadsAway", &CreateAutoDamageTrigger::_HeadsAway);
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
  type.editor("_Prefab", &CreateAutoDamageRepeatTrigger::_Prefab)
      .editor("_Position", &CreateAutoDamageRepeatTrigger::_Position)
      .editor("_AttackerLOID", &CreateAutoDamageRepeatTrigger::_AttackerLOID)
      .editor("_Damage", &CreateAutoDamageRepeatTrigger::_Damage)
      .editor("_DamageMultiplier", &CreateAutoDamageRepeatTrigger::_DamageMultiplier)
      .editor("_PushBack", &CreateAutoDamageRepeatTrigger::_PushBack)
      .editor("_Duration", &CreateAutoDamageRepeatTrigger::_Duration)
      .editor("_CreatedTrigger", &CreateAutoDamageRepeatTrigger::_CreatedTrigger);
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
  type.editor("_Trigger", &AutoDamageRepeatTrigger_Enable::_Trigger)
      .editor("_Value", &AutoDamageRepeatTrigger_Enable::_Value);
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
  type.editor("_Prefab", &CreateFirePillar::_Prefab)
      .editor("_Position", &CreateFirePillar::_Position)
      .editor("_AttackerLOID", &CreateFirePillar::_AttackerLOID)
      .editor("_Target", &CreateFirePillar::_Target)
      .editor("_Damage", &CreateFirePillar::_Damage)
      .editor("_DamageMultiplier", &CreateFirePillar::_DamageMultiplier)
      .editor("_Duration", &CreateFirePillar::_Duration);
}

}  // namespace tasks
}  // namespace rpg::bt
