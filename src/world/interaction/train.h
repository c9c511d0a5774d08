#pragma once

#include "stage/world_sign.h"
#include "world/interaction/damage_flash.h"
#include "world/interaction/item_flight.h"

namespace rpg::ev {
struct M2A_DecorationEvent;
struct S2S_Damaged;
struct TrainGotFuel;
struct TrainState;
}  // namespace rpg::ev

namespace rt {
class ParticleSystem;
class Spline;
class SplineCursor;
}  // namespace rt
namespace rpg::location {
class Interactable_Train;
}

namespace rpg::gameobject {

// A locomotive that heroes fuel, guard and repair. The master drives it, and the other peers follow its states.
//
//   NoFuel -> Stopped <-> Moving -> NoFuel        any -> Broken -> Repair -> NoFuel        any -> GoAway -> Finished
class Train : public HeroInteractionObject {
  RT_CLASS(Train, HeroInteractionObject)
 public:
  enum class State {
    None,
    NoFuel,
    Stopped,
    Moving,
    Broken,
    Repair,
    GoAway,
    Finished
  };  // these numbers are sent to other peers
  RT_NESTED_ENUM(State, None, NoFuel, Stopped, Moving, Broken, Repair, GoAway, Finished)

  rt::Ref<rt::Spline> _RailsCurve;  // an object of the level, with a SplineCursor
  float _TrainSpeed = 0;
  rt::Ref<TriggerGameObjectDetector> _ObstacleDetector;

  float _FuelConsumptionPerSecond = 0;  // pieces of firewood, also while it is stopped
  rt::Ref<TriggerGameObjectDetector> _FuelDetector;
  rt::Ref<rt::Transform> _LandingPoint;
  float _FlySpeed = 0;

  std::vector<rt::Ref<rt::Renderer>> _HighlightRenderers;
  rt::Ref<rt::Transform> _RepairSignPoint;
  std::vector<rt::Ref<rt::ParticleSystem>> _WorkingParticles;
  rt::Ref<rt::ParticleSystem> _SmokeParticles;
  rt::Color _SmokeColor100, _SmokeColor0;  // at full health, and at none
  rt::Ref<AutoEffect> _FuelEffect, _DestroyEffect, _RepairEffect;
  rt::Ref<rt::AudioSource> _RepairingSound, _TrainSound;
  rt::Ref<rt::AudioClip> _DamageSound;

  State state() const { return m_state; }
  void SetState(State state);
  bool hasObstacles() const;
  void AddItem(HIO_PlatformItem& item);

  void OnUpdate() override;

 protected:
  void Init() override;
  void OnDestruction() override;
  void OnGameEvent(const game::IEvent& e) override;

 private:
  void Leave(State next);
  void Enter(State state);
  void AnnounceState() const;
  void RunEngine(bool run);
  void ShowRepairSign(bool show);
  void UpdateHealthBar();

  void Drive(float dt);
  void UpdateBroken();
  void BurnFuel(float dt);
  void KnockOverGraves() const;
  void OnGetFuel(HIO_PlatformItem& firewood);
  void UpdateTrainPosition();

  void OnDecoration(const ev::M2A_DecorationEvent& e);
  void OnGotFuel(const ev::TrainGotFuel& e);
  void OnState(const ev::TrainState& e);
  void OnDamaged(const ev::S2S_Damaged& e);

  // The train's behaviour, which the base owns; null: the train can't run.
  location::Interactable_Train* m_train = nullptr;
  rt::Ref<rt::SplineCursor> m_cursor;
  State m_state = State::None;
  float m_fuel = 0;  // pieces of firewood; not saved
  FuelFlights m_items;
  DamageFlash m_flash;
  WorldSign m_repairSign;
};

}  // namespace rpg::gameobject
