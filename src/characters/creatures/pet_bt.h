#pragma once

#include "characters/creatures/creature_host.h"

namespace rpg::ev {
struct PetOwner;
}

namespace rpg::gameobject {

// A creature on the heroes' side. Right after it has been summoned, an event names its owner.
class Pet_BT : public CreatureHost {
  RT_CLASS(Pet_BT, CreatureHost)
 public:
  gameitem::Pet* pet() const;
  Stats stats() const override;
  bool skillPet() const;  // summoned by a skill
  GameItemObject* petOwner() const { return m_petOwner.get(); }

 private:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;
  bool hasHealthBar() const override { return !skillPet(); }
  std::uint32_t areaMask() const override;
  void DoInitBehavior() override;
  void SetStartVariables(rt::BehaviorTree& tree) override;
  void BeforeUpdate() override;
  void Shoot(const SceneTarget& target) override;
  void OnOwner(const ev::PetOwner& e);

  rt::Ref<GameItemObject> m_petOwner;  // null after the owner's death: a resurrected hero is a new object
};

}  // namespace rpg::gameobject
