#pragma once

#include "data/game_param_manager.h"
#include "data/upgradable_game_item.h"

namespace rpg::gameitem {

// The common base of weapons, hats and shields. Each has one upgrade parameter, whose current level determines its
// numbers.
template <GameItem::Type kType, class Level, auto FindLevels>
class Equipment : public UpgradableGameItem {
 public:
  static constexpr std::string_view UPGRADE_PARAMETER_NAME = Level::kParameterName;

  Equipment() = default;
  Equipment(std::string_view itemID, std::string instanceID) : UpgradableGameItem(itemID, std::move(instanceID)) {
    Equipment::OnDeserialized();
  }

  Type gameItemType() const override { return kType; }
  std::string_view upgradeParameterName() const override { return UPGRADE_PARAMETER_NAME; }
  int minHeroLevel() const override { return level().heroLevel(); }
  const Level* GetUpgrade(int index) const {
    return parameters().empty() ? nullptr : static_cast<const Level*>(parameters()[0]->GetUpgrade(index));
  }

 protected:
  void OnDeserialized() override { SetParameters({FindLevels(itemID())}); }
  const Level& level() const {
    static const Level zeros{typename Level::Params()};
    const Level* current = GetUpgrade(upgradeIndex());
    return current ? *current : zeros;
  }
};

class Weapon : public Equipment<GameItem::Type::Weapon, GameParamManager::WeaponUpgrade, GameParamManager::GetWeapon> {
  RT_CLASS(Weapon, UpgradableGameItem)
 public:
  using Equipment::Equipment;
  const GameParamManager::WeaponUpgrade& weaponParams() const { return level(); }
  int damage() const { return level().damage(); }
  float pushBack() const { return level().pushBack(); }
  int weaponLevel() const { return upgradeIndex() + 1; }
};

class Hat : public Equipment<GameItem::Type::Hat, GameParamManager::HatUpgrade, GameParamManager::GetHat> {
  RT_CLASS(Hat, UpgradableGameItem)
 public:
  using Equipment::Equipment;
  const GameParamManager::HatUpgrade& hatParams() const { return level(); }
  int armor() const { return level().armor(); }
};

class Shield : public Equipment<GameItem::Type::Shield, GameParamManager::ShieldUpgrade, GameParamManager::GetShield> {
  RT_CLASS(Shield, UpgradableGameItem)
 public:
  using Equipment::Equipment;
  const GameParamManager::ShieldUpgrade& shieldParams() const { return level(); }
  int block() const { return level().block(); }
};

}  // namespace rpg::gameitem
