#include "data/price.h"

#include <climits>

namespace rpg {

namespace {
struct Prices {
  float multiplier = 1;
};
rt::PerPeer<Prices> s_prices;
}  // namespace

int ScaleAmount(int amount, float factor) {
  return int(std::clamp<double>(std::ceil(float(amount) * factor), INT_MIN, INT_MAX));
}

void Price::ItemPrice::Add(int amount) {
  if (amount > 0) m_amount = std::min(m_amount, INT_MAX - amount) + amount;
}

float Price::priceMultiplier() {
  return s_prices->multiplier;
}

void Price::SetPriceMultiplier(float multiplier) {
  s_prices->multiplier = multiplier;
}

void Price::AddPrice(std::string_view itemID, int amount) {
  if (itemID.empty() || amount < 1) return;
  auto line = std::ranges::find(m_prices, itemID, &ItemPrice::itemID);
  if (line == m_prices.end()) m_prices.emplace_back(std::string(itemID), amount);
  else line->Add(amount);
}

Price operator+(Price sum, const Price& other) {
  for (const Price::ItemPrice& line : other.m_prices) sum.AddPrice(line.itemID(), line.notScaledAmount());
  return sum;
}

}  // namespace rpg
