#include "data/upgradable_game_item.h"

#include "foundation/log.h"

RT_DESCRIBE(rpg::gameitem::UpgradableGameItem) {
  type.stored("m_upgradeIndices", &UpgradableGameItem::m_upgradeIndices);
}

RT_DESCRIBE(rpg::gameitem::CustomUpgradableGameItem) {}

namespace rpg::gameitem {

const vald::store::IUpgradeParameter* UpgradableGameItem::GetParameter(std::string_view parameterID) const {
  for (const Parameter& parameter : m_upgrades)
    if (parameter->parameterID() == parameterID) return parameter.get();
  return nullptr;
}

int UpgradableGameItem::GetUpgradeIndex(std::string_view parameterID) const {
  if (parameterID.empty()) return -1;
  const int* index = m_upgradeIndices.Get(parameterID);
  const auto* parameter = GetParameter(parameterID);
  if (!index || !parameter || parameter->upgradeCount() == 0) return index ? *index : 0;
  return std::min(*index, parameter->upgradeCount() - 1);
}

bool UpgradableGameItem::SetUpgradeIndex(std::string_view parameterID, int upgradeIndex) {
  auto* parameter = GetParameter(parameterID);
  if (parameterID.empty() || !parameter || !parameter->GetUpgrade(upgradeIndex)) return false;
  m_upgradeIndices[parameterID] = upgradeIndex;
  return true;
}

int UpgradableGameItem::upgradeCount() const {
  auto* parameter = GetParameter(upgradeParameterName());
  return parameter ? parameter->upgradeCount() : 0;
}

std::shared_ptr<const vald::store::IPrice> UpgradableGameItem::price() const {
  return upgradeCount() > 0 ? GetParameter(upgradeParameterName())->GetUpgrade(0)->price() : nullptr;
}

bool UpgradableGameItem::changed() const {
  return std::ranges::any_of(m_upgradeIndices, [](auto& entry) { return entry.second > 0; });
}

void UpgradableGameItem::SetParameters(std::vector<Parameter> parameters) {
  m_upgrades = std::move(parameters);
  std::erase(m_upgrades, nullptr);
  for (const Parameter& parameter : m_upgrades) {
    int* index = m_upgradeIndices.Get(parameter->parameterID());
    if (parameter->upgradeCount() == 0) {
      vald::LOG::ErrorF("{0} has no level of {1}", itemID(), parameter->parameterID());
    } else if (index && !parameter->GetUpgrade(*index)) {
      vald::LOG::ErrorF("{0} has no {1} index {2}", itemID(), parameter->parameterID(), *index);
      *index = std::max(*index, 0);
    }
  }
}

CustomUpgradableGameItem::CustomUpgradableGameItem(std::string_view itemID, std::string instanceID, Parameter upgrade,
                                                   Type gameType)
    : UpgradableGameItem(itemID, std::move(instanceID)), m_type(gameType) {
  SetParameters({std::move(upgrade)});
}

std::string_view CustomUpgradableGameItem::upgradeParameterName() const {
  return parameters().empty() ? std::string_view() : parameters()[0]->parameterID();
}

}  // namespace rpg::gameitem
