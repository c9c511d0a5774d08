#pragma once

#include "visit.h"

// What the leader does in the hubs that have traders.
namespace story {

// From the front: a trader and her stall stand close, and from the side one gets the prompt of either.
void StepUpTo(Party& party, std::string_view loid);
void Shop(Party& party, std::string_view stall, const std::function<void()>& deals);

// --- At an open stall. Each begins and ends on the page of the goods.
void SellWhatNoUpgradeTakes(Party& party);
void BuyUpTo(Party& party, std::string_view itemID, int amount);  // as far as the coins go
void BuyWhatTheUpgradeTakes(Party& party);                        // and sells potions if the coins are short
void UpgradeTheWeapon(Party& party);

}  // namespace story
