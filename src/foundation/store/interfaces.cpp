/*
 * Builds the list of steps from upgradeCount and GetUpgrade, so implementers needn't write it
 * themselves.
 */
#include "foundation/store/interfaces.h"

namespace vald::store {

std::vector<const IUpgrade*> IUpgradeParameter::upgrades() const {
  std::vector<const IUpgrade*> steps;
  for (int i = 0; i < upgradeCount(); ++i) steps.push_back(GetUpgrade(i));
  return steps;
}

}  // namespace vald::store
