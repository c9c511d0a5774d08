#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::ev {
struct M2A_ItemPicked;
struct M2P_PickItemFailed;
struct S2S_ItemPicked;
}  // namespace rpg::ev

namespace rpg::gameobject {

// Walking into a drop asks the master for it. Other peers don't wait for the answer to show it.
class HeroPicks : public HeroPart {
 public:
  using HeroPart::HeroPart;

  void Init();

  void OnPickGranted(const ev::M2A_ItemPicked& e);
  void OnPickFailed(const ev::M2P_PickItemFailed& e);
  void OnItemPicked(const ev::S2S_ItemPicked& e);

 private:
  void OnPickTriggerEnter(rt::Collider& other);
  bool WillFit(const gameitem::GameItem& item) const;

  std::vector<std::string> m_optimisticPicks;  // loids of drops that are shown as picked, and wait for the answer
  std::vector<std::string> m_refusedPicks;     // they are back at the hero's feet, and would come and go for ever
};

}  // namespace rpg::gameobject
