#pragma once

#include "world/interaction/hero_interaction_object.h"

namespace rpg::gameobject {

// A trader. Opens the shop window on the device of the hero who talks to it.
class HIO_Shop : public HeroInteractionObject {
  RT_CLASS(HIO_Shop, HeroInteractionObject)
 public:
  std::string _ShopName, _NPCIcon;
  bool _AllowUpgrades = false, _AllowSell = true;
  bool _CanUpgradeAllWeapons = false, _CanUpgradeAllHats = false, _CanUpgradeAllShields = false;

 protected:
  void OnInteraction(std::string_view actorID) override;
};

}  // namespace rpg::gameobject
