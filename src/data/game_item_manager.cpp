/*
 * Makes definitions from item ids: the prefix selects the class, and an item that the tables don't
 * know becomes null. Plain items and location objects go through a cache, so repeated requests
 * give the same object, while the other kinds are built at each call. Init must supply the
 * generator of instance ids before CreateGameItem is used for equipment or heroes. The maker of
 * heroes is registered separately, through a HeroMaker object.
 */
#include "data/game_item_manager.h"

#include "data/equipment.h"
#include "data/plain_items.h"
#include "foundation/log.h"

namespace rpg::gameitem {

namespace {

using Type = GameItem::Type;

struct KnownItems {
  std::function<std::string()> generateInstanceID;
  rt::OrderedMap<std::string, std::shared_ptr<GameItem>> shared;
};
rt::PerPeer<KnownItems> s_items;
// Set by HeroMaker objects during the start of the program, in an order between source files that
// C++ leaves open. constinit makes this null before any such constructor runs, so a registration
// can't be overwritten afterwards.
constinit GameItemManager::HeroMaker::Make s_makeHero = nullptr;

template <class T, class... Arguments>
std::shared_ptr<GameItem> MakeKnown(Arguments... arguments) {
  auto item = std::make_shared<T>(std::move(arguments)...);
  return item->known() ? std::move(item) : nullptr;
}

// Refuses a hero without a first level, since a new hero relies on it.
std::shared_ptr<GameItem> MakeHero(std::string_view itemID, std::string instanceID) {
  auto levels = GameParamManager::GetHero(itemID);
  if (!levels) return nullptr;
  // The tables can hold a hero with no levels at all, when each of its rows had an invalid level
  // number. Finding the entry is therefore not enough.
  if (s_makeHero && levels->upgradeCount() > 0) return s_makeHero(itemID, std::move(instanceID));
  vald::LOG::ErrorF("GameItemManager.CreateGameItem: unable to make hero '{0}'", itemID);
  return nullptr;
}

std::shared_ptr<GameItem> Make(std::string_view itemID, std::string instanceID) {
  switch (GameItem::GetGameItemType(itemID)) {
    case Type::Weapon: return MakeKnown<Weapon>(itemID, std::move(instanceID));
    case Type::Hat: return MakeKnown<Hat>(itemID, std::move(instanceID));
    case Type::Shield: return MakeKnown<Shield>(itemID, std::move(instanceID));
    case Type::Hero: return MakeHero(itemID, std::move(instanceID));
    // The cached kinds have no identity of their own, so the instance id is ignored here.
    case Type::Item: return GameItemManager::GetCreate<Item>(itemID);
    case Type::LocObject: return GameItemManager::GetCreate<LocObject>(itemID);
    case Type::Enemy: return MakeKnown<Enemy>(itemID);
    case Type::Pet: return MakeKnown<Pet>(itemID);
    case Type::HP: return MakeKnown<HP>(itemID);
    case Type::Interactable: return MakeKnown<Interactable>(itemID);
    case Type::None: break;
  }
  if (!itemID.empty()) vald::LOG::ErrorF("GameItemManager.CreateGameItem: invalid itemID '{0}'", itemID);
  return nullptr;
}

}  // namespace

GameItemManager::HeroMaker::HeroMaker(Make make) {
  s_makeHero = make;
}

void GameItemManager::Init(std::function<std::string()> generateInstanceID) {
  s_items->generateInstanceID = std::move(generateInstanceID);
}

std::shared_ptr<GameItem> GameItemManager::CreateGameItem(std::string_view itemID) {
  // The instance id is drawn before the item is made, so an unknown id such as "weapon_x" still
  // uses one up.
  return Make(itemID, IsInstanceItem(itemID) ? GenerateInstanceID() : std::string());
}

template <class T>
std::shared_ptr<GameItem> GameItemManager::GetCreate(std::string_view itemID) {
  // Only successes are cached. An id that failed is tried again at the next request.
  if (auto* known = s_items->shared.Get(itemID)) return *known;
  std::shared_ptr<GameItem> item = MakeKnown<T>(itemID);
  if (item) s_items->shared[itemID] = item;
  return item;
}
// The template's body is in this file, so other files can link only to the two versions
// instantiated here.
template std::shared_ptr<GameItem> GameItemManager::GetCreate<Item>(std::string_view);
template std::shared_ptr<GameItem> GameItemManager::GetCreate<LocObject>(std::string_view);

bool GameItemManager::IsValidItemID(std::string_view itemID) {
  // Makes the item and drops it again, so a bad id is logged as in CreateGameItem. The empty
  // instance id spares a call of the generator; a valid plain item stays in the cache.
  return Make(itemID, {}) != nullptr;
}

bool GameItemManager::IsInstanceItem(std::string_view itemID) {
  Type type = GameItem::GetGameItemType(itemID);
  return type == Type::Weapon || type == Type::Hat || type == Type::Shield || type == Type::Hero;
}

std::string GameItemManager::GenerateInstanceID(std::string_view) {
  return s_items->generateInstanceID();
}

std::vector<std::shared_ptr<GameItem>> GameItemManager::GetAllGameItems() {
  std::vector<std::shared_ptr<GameItem>> items;
  for (const std::vector<std::string>& ids : {GameParamManager::GetWeapons(), GameParamManager::GetHats(),
                                              GameParamManager::GetShields(), GameParamManager::GetHeroes()})
    for (const std::string& id : ids) items.push_back(Make(id, {}));
  for (auto& row : GameParamManager::GetItems()) items.push_back(Make(row->id, {}));
  // Make returns null for a hero without a first level, or when no hero maker is registered.
  std::erase(items, nullptr);
  return items;
}

}  // namespace rpg::gameitem
