#pragma once

#include "game/events/fights.h"
#include "world/interaction/damage_flash.h"
#include "world/interaction/hio_state_machine.h"

namespace rpg::gameobject {

// Reports heroes or enemies that come near its centre; its behaviour then closes it.
class HIO_Cage : public HIO_StateMachine {
  RT_CLASS(HIO_Cage, HIO_StateMachine)
 public:
  enum class Targets { Hero = 1, Enemy = 2 };  // flags
  RT_NESTED_ENUM(Targets, Hero, Enemy)

  Targets _Targets{};
  float _MinDistanceToTarget = 0;  // along the ground; 0: touching its trigger is enough
  std::vector<rt::Ref<rt::Renderer>> _HighlightRenderers;
  rt::Ref<rt::AudioClip> _DamageSound;

  bool IsTarget(const GameItemObject& gio) const;

  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;
  void OnUpdate() override;

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;

 private:
  struct Visitor {
    rt::Ref<GameItemObject> gio;
    bool isClose = false;  // closer than _MinDistanceToTarget
  };
  void OnDamaged(const ev::S2S_Damaged& e);
  std::vector<Visitor>::iterator Find(GameItemObject* gio);

  std::vector<Visitor> m_inTriggerItems;
  DamageFlash m_flash;
};

}  // namespace rpg::gameobject
