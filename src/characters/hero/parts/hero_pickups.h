#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::ev {
struct M2A_ItemPicked;
struct M2P_PickItemFailed;
struct S2S_ItemPicked;
struct S2S_TakenFromBackpack;
}  // namespace rpg::ev

namespace rpg::gameobject {

// Picking up drops. A hero that walks into a drop asks the master for it. On guests, the drop is shown as picked before
// the answer comes.
class HeroPickups : public HeroPart {
 public:
  using HeroPart::HeroPart;

  void Init();

  void OnPickGranted(const ev::M2A_ItemPicked& e);
  void OnPickFailed(const ev::M2P_PickItemFailed& e);
  void OnItemPicked(const ev::S2S_ItemPicked& e);
  void OnTakenFromBackpack(const ev::S2S_TakenFromBackpack& e);

 private:
  void OnPickTriggerEnter(rt::Collider& other);
  bool WillFit(const gameitem::GameItem& item) const;

  // Loids of drops that are shown as picked, although the master's answer is still to come.
  std::vector<std::string> m_optimisticPicks;
  // Drops that the master has refused lie at the hero's feet again. Showing them as picked once more would make them
  // flicker for ever.
  std::vector<std::string> m_refusedPicks;
  // Lies within reach, but the backpack was full. The hero takes it as soon as there is room: so a player can throw out
  // one thing for another.
  rt::Ref<rt::Collider> m_dropWithoutRoom;
};

}  // namespace rpg::gameobject
