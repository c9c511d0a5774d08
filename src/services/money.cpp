#include "services/money.h"

#include <climits>
#include <numeric>

#include "foundation/log.h"

RT_DESCRIBE(MoneyInspector) {
  RT_EDITOR(_Coins, _Wood, _Stone);
}

namespace rpg {

const MoneyData MoneyData::ZERO;

MoneyData::MoneyData(int coins, int wood, int stone) {
  Set(Type::Coins, coins);
  Set(Type::Wood, wood);
  Set(Type::Stone, stone);
}

void MoneyData::Set(Type type, std::int64_t amount) {
  m_money.at(std::size_t(type)) = int(std::clamp<std::int64_t>(amount, 0, INT_MAX));
}

bool MoneyData::Enough(const MoneyData& m) const {
  return std::ranges::equal(m_money, m.m_money, std::greater_equal());
}

Money MoneyData::ForEachKind(auto amountOf) {
  Money result;
  for (std::size_t i = 0; i < result.m_money.size(); ++i) result.Set(Type(i), amountOf(Type(i)));
  return result;
}

Money MoneyData::operator+(const MoneyData& other) const {
  return ForEachKind([&](Type type) { return std::int64_t(Get(type)) + other.Get(type); });
}

Money MoneyData::operator-(const MoneyData& other) const {
  return ForEachKind([&](Type type) { return std::int64_t(Get(type)) - other.Get(type); });
}

Money MoneyData::operator*(int factor) const {
  return ForEachKind([&](Type type) { return std::int64_t(Get(type)) * factor; });
}

std::size_t MoneyData::GetHashCode() const {
  return std::accumulate(m_money.begin(), m_money.end(), std::size_t(0));
}

void Money::Add(Type type, int amount) {
  int& held = m_money.at(std::size_t(type));
  held = int(std::clamp<std::int64_t>(std::int64_t(held) + amount, INT_MIN, INT_MAX));
  if (held < 0) vald::LOG::Error("negative resource amount detected");
}

}  // namespace rpg
