#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::ev {
struct M2A_ItemPicked;
struct M2P_PickItemFailed;
struct S2S_ItemPicked;
}  // namespace rpg::ev

namespace rpg::location {
class Drop;
}

namespace rpg::gameobject {

class DropObject;

// Picking up drops. A hero asks the master for each drop within reach, as soon as there is room for it. On guests, the
// drop is shown as picked before the answer comes.
class HeroPickups : public HeroPart {
 public:
  using HeroPart::HeroPart;

  void Init();
  void Update(float dt);

  void OnPickGranted(const ev::M2A_ItemPicked& e);
  void OnPickFailed(const ev::M2P_PickItemFailed& e);
  void OnItemPicked(const ev::S2S_ItemPicked& e);

 private:
  struct DropInReach {
    rt::Ref<DropObject> object;
    bool reported = false;  // whether the player knows that there is no room for it
  };

  void OnPickTriggerEnter(rt::Collider& other);
  void PickUp(const DropObject& object, const location::Drop& drop);
  bool WillFit(const location::Drop& drop) const;

  float m_standsFor = INFINITY;                // seconds since the hero's last step
  bool m_hasPickedOnWalk = false;              // whether he has picked up something since he last set off
  std::vector<DropInReach> m_dropsInReach;     // without those that the hero has asked for
  std::vector<std::string> m_optimisticPicks;  // loids of drops for which the master's answer is still to come
  // Drops that the master has refused lie at the hero's feet again. Showing them as picked once more would make them
  // flicker for ever.
  std::vector<std::string> m_refusedPicks;
};

}  // namespace rpg::gameobject
