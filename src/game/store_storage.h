#pragma once

#include "game/game.h"

namespace rpg::game {

// Connects a hero's store to the main backpack. Equipment and the hero itself can be upgraded there, but not sold.
class Game::StoreStorage final : public vald::store::IStoreStorage {
 public:
  explicit StoreStorage(std::shared_ptr<gameitem::Hero> hero) : m_hero(std::move(hero)) {}

  bool AddGoods(std::string_view id, int amount) override;
  bool TakeGoods(std::string_view id, int amount) override;
  int GetGoodAmount(std::string_view id) const override { return m_hero->GetItemAmount(id); }
  std::shared_ptr<vald::store::IGoodInstance> GetGoodInstance(std::string_view instanceID) const override;
  bool AddGoodInstance(std::shared_ptr<vald::store::IGoodInstance> instance) override;
  bool TakeGoodInstance(std::string_view instanceID) override { return TakeGoods(instanceID, 1); }
  // Heroes have no lifetime goods: those that can be bought only once and are kept for good.
  bool HasLifetime(std::string_view) const override { return false; }
  void SetLifetime(std::string_view) override {}

 private:
  std::shared_ptr<gameitem::Hero> m_hero;
};

}  // namespace rpg::game
