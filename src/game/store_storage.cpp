#include "game/store_storage.h"

#include "data/game_item_manager.h"

namespace rpg::game {

using vald::store::IGoodInstance;

constexpr auto kMainBackpack = gameitem::Hero::BackpackType::Backpack;

bool Game::StoreStorage::AddGoods(std::string_view id, int amount) {
  return m_hero->PutToBackpack(kMainBackpack, gameitem::GameItemManager::CreateGameItem(id), amount);
}

bool Game::StoreStorage::TakeGoods(std::string_view id, int amount) {
  return m_hero->TakeFromBackpack(kMainBackpack, id, amount);
}

std::shared_ptr<IGoodInstance> Game::StoreStorage::GetGoodInstance(std::string_view instanceID) const {
  if (instanceID == m_hero->instanceID()) return m_hero;
  return std::dynamic_pointer_cast<IGoodInstance>(m_hero->GetItem(instanceID));
}

bool Game::StoreStorage::AddGoodInstance(std::shared_ptr<IGoodInstance> instance) {
  return m_hero->PutToBackpack(kMainBackpack, std::dynamic_pointer_cast<gameitem::GameItem>(instance), 1);
}

}  // namespace rpg::game
