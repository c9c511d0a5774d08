#pragma once

#include "runtime/scene/component.h"

namespace rpg {

class Money;

// An amount of each currency. The constructors and operators here never give an amount below 0.
class MoneyData {
 public:
  enum class Type { Coins, HC, Wood, Stone, Count, None };
  static const MoneyData ZERO;

  MoneyData() = default;
  MoneyData(Type type, int amount) { Set(type, amount); }
  MoneyData(int coins, int wood, int stone);

  int Get(Type type) const { return m_money.at(std::size_t(type)); }
  int coins() const { return Get(Type::Coins); }
  int hc() const { return Get(Type::HC); }
  int wood() const { return Get(Type::Wood); }
  int stone() const { return Get(Type::Stone); }

  bool Enough(const MoneyData& m) const;  // whether this has at least as much of every currency
  bool Insufficient(const MoneyData& m) const { return !Enough(m); }

  Money operator+(const MoneyData& other) const;
  Money operator-(const MoneyData& other) const;
  Money operator*(int factor) const;
  bool operator==(const MoneyData&) const = default;
  std::size_t GetHashCode() const;

 protected:
  void Set(Type type, std::int64_t amount);

  std::array<int, 6> m_money{};  // by Type

 private:
  static Money ForEachKind(auto amountOf);
};

class Money : public MoneyData {
 public:
  using MoneyData::MoneyData;
  void Add(Type type, int amount);  // may leave a negative amount, and then logs an error
};

}  // namespace rpg

// Three amounts that can be set in a scene file.
class MoneyInspector : public rt::Component {
  RT_CLASS(MoneyInspector, rt::Component)
 public:
  int _Coins = 0, _Wood = 0, _Stone = 0;
};
