// Tasks of bosses that run for ever, in parallel with all others.

#include "ai/tasks/creature_task.h"
#include "engine/components/trigger_actions.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/location/targets.h"
#include "runtime/render/particle_system.h"
#include "shell/app.h"
#include "stage/lights/simple_light.h"
#include "world/effects/damage_triggers.h"

using namespace rt::tree;

namespace rpg::bt {

// Sends its tree an event when somebody has entered an area, and another when the last one has left it, each after a
// delay.
class EnemyFinalWarrior : public Action {
  RT_CLASS(EnemyFinalWarrior, Action)
 public:
  SharedObject _Trigger;  // has a TriggerActions component
  SharedFloat _InDelay, _OutDelay;
  SharedText _InEvent, _OutEvent;
  SharedEnemyState _State;  // _OutEvent waits until an attack is over

  void OnFirstStart() override {
    auto* area = *_Trigger ? (*_Trigger)->Get<vald::engine::TriggerActions>() : nullptr;
    if (!area) return;
    area->onEnterActions.Add(this, [this](rt::Collider& other) { OnEnter(GameHelpers::GetSceneTarget(other)); });
    area->onExitActions.Add(this, [this](rt::Collider& other) { OnExit(GameHelpers::GetSceneTarget(other)); });
  }

  Status OnUpdate() override {
    m_time += GameTime::gameDeltaTime();
    if (std::erase_if(m_targetsInside, [](const SceneTarget& one) { return !one; }) && m_targetsInside.empty())
      Begin(State::SendOut);
    const bool calm = *_State == EnemyState::None || *_State == EnemyState::Idle;
    if (m_state == State::SendOut && m_time >= *_OutDelay && calm) Send(*_OutEvent);
    else if (m_state == State::SendIn && m_time >= *_InDelay) Send(*_InEvent);
    return Status::Running;
  }

 private:
  enum class State { Default, SendIn, SendOut };

  void Begin(State state) {
    m_state = state;
    m_time = 0;
  }
  void Send(const std::string& event) {
    m_state = State::Default;
    tree().SendEvent(event);
  }
  void OnEnter(const SceneTarget& one) {
    if (!one) return;
    if (m_targetsInside.empty()) Begin(State::SendIn);
    m_targetsInside.push_back(one);
  }
  void OnExit(const SceneTarget& one) {
    if (!one) return;
    if (auto found = std::ranges::find(m_targetsInside, one); found != m_targetsInside.end())
      m_targetsInside.erase(found);
    if (m_targetsInside.empty() && m_state != State::SendOut) Begin(State::SendOut);
  }

  std::vector<SceneTarget> m_targetsInside;  // a target is listed once for each of its colliders
  State m_state = State::Default;
  float m_time = 0;
};
RT_DESCRIBE(rpg::bt::EnemyFinalWarrior) {
  RT_EDITOR(_Trigger, _InDelay, _OutDelay, _InEvent, _OutEvent, _State);
}

// Shows an object while the creature is immune. Runs on every peer.
class EnemyWard : public CreatureAction {
  RT_CLASS(EnemyWard, Action)
 public:
  SharedObject _Ward;

  Status OnUpdate() override {
    ShowWard(host().record()->inImunne());
    return Status::Running;
  }
  void OnEnd() override { ShowWard(false); }

 private:
  void ShowWard(bool shown) {
    if (*_Ward) (*_Ward)->SetActive(shown);
  }
};
RT_DESCRIBE(rpg::bt::EnemyWard) {
  RT_EDITOR(_Ward);
}

// Keeps a flame burning during the boss's ranged attack. Runs on every peer: the others follow the master's events.
class EnemyRobot : public CreatureAction {
  RT_CLASS(EnemyRobot, Action)
 public:
  SharedObject _Fire;  // has particles and an AutoDamageRepeatTrigger
  SharedEnemySound _FireSound;
  SharedObject _Light;
  SharedEnemyState _State;
  SharedEnemyAttackState _AttackState;

  void OnFirstStart() override {
    if (App::isMaster()) return;
    m_follower = std::make_shared<Follower>(*this);
    game::GameEvents::SubscribeForReceiver<&Follower::OnRangedOn, &Follower::OnRangedOff>(host().loid(),
                                                                                          m_follower.get());
  }

  void OnStart() override {
    if (*_Fire) {
      m_particles = (*_Fire)->Get<rt::ParticleSystem>();
      m_trigger = (*_Fire)->Get<gameobject::AutoDamageRepeatTrigger>();
    }
    if (m_trigger) {
      // Only the master's flame deals damage: otherwise the creature's target would be hit once for each peer.
      if (App::isMaster()) m_trigger->Init(host().loid(), host().stats().damage, game::DamageType::Fire, 0, 0);
      m_trigger->SetEnabled(false);
    }
    if (!m_light && *_Light && (m_light = (*_Light)->Get<SimpleLight>()))
      m_fullIntensity = m_goalIntensity = m_light->intensity();
  }

  Status OnUpdate() override {
    constexpr float kFadeTime = 0.5f;  // seconds
    if (m_light) {
      const float step = m_fullIntensity * GameTime::gameDeltaTime() / kFadeTime;
      m_light->SetIntensity(std::clamp(m_goalIntensity, m_light->intensity() - step, m_light->intensity() + step));
    }
    const bool wanted = *_State == EnemyState::RangedAttack && *_AttackState == EnemyAttackState::Attack;
    if (App::isMaster() && wanted != m_firing) SwitchFire(wanted);
    return Status::Running;
  }

  void OnEnd() override {
    if (m_firing) SwitchFire(false);  // the boss may have died during his attack
  }
  void OnComplete() override { m_follower = nullptr; }

 private:
  struct Follower : rt::Object, std::enable_shared_from_this<Follower> {
    explicit Follower(EnemyRobot& robot) : robot(robot) {}
    void OnRangedOn(const ev::RangedOn&) { robot.SwitchFire(true); }
    void OnRangedOff(const ev::RangedOff&) { robot.SwitchFire(false); }
    EnemyRobot& robot;
  };

  void SwitchFire(bool on) {
    m_firing = on;
    if (m_particles) on ? m_particles->Play() : m_particles->Stop();
    if (m_trigger) m_trigger->SetEnabled(on);
    m_goalIntensity = on ? m_fullIntensity : 0;
    if (on) host().PlayAndSendSound(*_FireSound, true);
    else if (host().sounds()) {
      host().sounds()->Stop();
      game::TQEvents::SendM2O_EnemyPlaySound(host().loid(), SoundType::None, false);
    }
    if (App::isCoop() && App::isMaster())
      game::TQEvents::SendM2A_CustomEvent(host().loid(), on ? ev::RangedOn::kName : ev::RangedOff::kName);
  }

  rt::Ref<rt::ParticleSystem> m_particles;
  rt::Ref<gameobject::AutoDamageRepeatTrigger> m_trigger;
  rt::Ref<SimpleLight> m_light;
  float m_fullIntensity = 0, m_goalIntensity = 0;
  bool m_firing = false;
  std::shared_ptr<Follower> m_follower;
};
RT_DESCRIBE(rpg::bt::EnemyRobot) {
  RT_EDITOR(_Fire, _FireSound, _Light, _State, _AttackState);
}

}  // namespace rpg::bt
