#pragma once

#include "data/game_item.h"

namespace rpg::gameitem {

// An item with levels, of one parameter or several. Derived classes call SetParameters in their constructor and in
// OnDeserialized.
class UpgradableGameItem : public GameItemInstance, public virtual vald::store::IUpgradableGood {
  RT_CLASS(UpgradableGameItem, GameItemInstance)
 public:
  using Parameter = std::shared_ptr<const vald::store::IUpgradeParameter>;

  std::span<const Parameter> parameters() const final { return m_upgrades; }
  const vald::store::IUpgradeParameter* GetParameter(std::string_view parameterID) const final;
  int GetUpgradeIndex(std::string_view parameterID) const final;               // 0 until it is set; -1 for an empty id
  bool SetUpgradeIndex(std::string_view parameterID, int upgradeIndex) final;  // to any level that exists

  // The main parameter
  virtual std::string_view upgradeParameterName() const = 0;
  int upgradeIndex() const { return GetUpgradeIndex(upgradeParameterName()); }
  int upgradeCount() const;

  std::shared_ptr<const vald::store::IPrice> price() const override;  // the price of the first level
  bool changed() const override;                                      // some parameter is above its first level
  bool known() const override { return upgradeCount() > 0; }

 protected:
  using GameItemInstance::GameItemInstance;
  // Ignores null parameters. A saved index above the last level counts as that level, but stays saved: a row may be
  // missing.
  void SetParameters(std::vector<Parameter> parameters);

 private:
  std::vector<Parameter> m_upgrades;
  rt::OrderedMap<std::string, int> m_upgradeIndices;
};

// One parameter of another thing, sold as a good of its own: the hero's backpack in the shop. Never saved.
class CustomUpgradableGameItem : public UpgradableGameItem {
  RT_CLASS(CustomUpgradableGameItem, UpgradableGameItem)
 public:
  CustomUpgradableGameItem(std::string_view itemID, std::string instanceID, Parameter upgrade, Type gameType);

  Type gameItemType() const override { return m_type; }
  std::string_view upgradeParameterName() const override;

 private:
  Type m_type;
};

}  // namespace rpg::gameitem
