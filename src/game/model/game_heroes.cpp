// The heroes of the game: adding and removing, spawning and resurrecting, experience and skills.

#include "data/game_item_manager.h"
#include "foundation/log.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/location/interactable.h"
#include "game/location/location.h"
#include "game/shop.h"
#include "game/store_storage.h"
#include "runtime/core/clock.h"

namespace rpg::game {

using gameitem::GameItem;
using gameitem::Hero;

namespace {

constexpr float kMinHealthOnArrival = 0.15f;  // a share of the maximum

int IndexOf(const std::vector<std::shared_ptr<Hero>>& heroes, std::string_view heroID) {
  auto found = std::ranges::find(heroes, heroID, [](auto& hero) -> std::string_view { return hero->instanceID(); });
  return found == heroes.end() ? -1 : int(found - heroes.begin());
}

}  // namespace

float Game::HeroData::GetDamage(Text id) const {
  const float* damage = damages.Get(id);
  return damage ? *damage : 0;
}

// --- Coming and going

void Game::AddHero(SharedHero hero, bool local, std::shared_ptr<ITransformation> transform) {
  if (!hero) return;
  if (GetHero(hero->instanceID()))
    return vald::LOG::ErrorF("Game.AddHero: already contains hero {0}", hero->instanceID());

  hero->InitHero(m_initData.skillsData);
  m_heroes.push_back(hero);
  if (local) m_localHeroes.push_back(hero);
  UpdateDifficulty();

  HeroData& data = *m_heroesData.emplace_back(std::make_unique<HeroData>());
  data.heroID = hero->instanceID();
  data.hero = hero;
  data.local = local;
  data.store.Init(*m_initData.storeItems, std::make_shared<StoreStorage>(hero),
                  [](Text id) { return gameitem::GameItemManager::CreateGameItem<vald::store::IInstance>(id); });

  if (!onLocation()) {
    data.addToLocationTransform = std::move(transform);
    return;
  }
  ITransformation* place = transform ? transform.get() : GetHeroTransform(firstHeroID());
  AddHeroOnLocation(data, place ? *place : GetResurrectPoint(data.heroID));
}

void Game::RemoveHero(SharedHero hero) {
  if (!hero) return;
  const std::string& heroID = hero->instanceID();
  int index = GetHeroIndex(heroID);
  if (index < 0) return vald::LOG::ErrorF("Game.RemoveHero: doesn't contains hero {0}", heroID);

  // Ends what would stay open for the other players: the hero's power-up areas and his dialogue.
  EndPowerUpAreasOf(heroID);
  std::erase_if(m_areaGrants, [&](const AreaGrant& grant) { return grant.heroID == heroID; });
  if (m_currentDialogHeroID == heroID) {
    m_currentDialogHeroID.clear();
    TQEvents::SendM2A_DialogEnd({}, m_currentDialogNpcID);
  }

  ItemsWithAmounts unconfirmed;
  for (const auto& [loid, returned] : m_heroesData[index]->unconfirmedReturns) unconfirmed.push_back(returned);
  PutGuestItemsToCampChest(std::move(unconfirmed));
  if (onLocation()) RemoveHeroFromLocation(*m_heroesData[index]);
  std::erase(m_localHeroes, m_heroes[index]);
  m_heroes.erase(m_heroes.begin() + index);
  m_heroesData.erase(m_heroesData.begin() + index);
}

void Game::AddHeroOnLocation(HeroData& data, Transformation transform) {
  // Set even for a hero who can't be spawned: otherwise he would lose everything that he has brought along when he
  // dies.
  data.loot = GetHeroLoot(*data.hero);
  if (!data.initialLoot) data.initialLoot = data.loot;

  location::ILocationObject* object = m_currentLocation->AddRuntimeObject(data.hero, transform);
  if (!object) return;
  SendGameItemAdded(object);
  TQEvents::SendM2A_Transform(data.heroID, transform);

  Hero& hero = *data.hero;
  auto full = float(hero.maxHealth());
  hero.SetHealth(hero.alive() ? std::max(hero.health(), kMinHealthOnArrival * full) : full);
  hero.ClearSkillCooldowns();
  hero.ClearPowerUps();

  data.onFallDeath = data.deathShown = false;
}

// Removes only the hero's own objects: his player chooses their ids, and something else here may have one of them.
void Game::RemoveHeroFromLocation(const HeroData& data) {
  auto remove = [this](const auto& own) {
    location::ILocationObject* present = own ? m_currentLocation->GetObject(own->instanceID()) : nullptr;
    if (own && (!present || present->gameItem() == own)) RemoveFromLocation(own->instanceID());
  };
  remove(data.hero->weapon());
  remove(data.hero->hat());
  RemoveHeroAtTorches(data.heroID);
  remove(data.hero);
}

// --- Queries

const std::string& Game::firstHeroID() const {
  static const std::string none;
  return m_heroes.empty() ? none : m_heroes.front()->instanceID();
}

int Game::GetHeroIndex(Text heroID) const {
  return IndexOf(m_heroes, heroID);
}

int Game::GetLocalHeroIndex(Text heroID) const {
  return IndexOf(m_localHeroes, heroID);
}

Game::HeroData* Game::GetHeroData(Text heroID) const {
  int index = GetHeroIndex(heroID);
  return index < 0 ? nullptr : m_heroesData[index].get();
}

Game::SharedHero Game::GetHero(Text heroID) const {
  HeroData* data = GetHeroData(heroID);
  return data ? data->hero : nullptr;
}

Game::SharedHero Game::GetLocalHero(Text heroID) const {
  return GetLocalHero(GetLocalHeroIndex(heroID));
}

Game::SharedHero Game::GetLocalHero(int index) const {
  return index >= 0 && index < localHeroCount() ? m_localHeroes[index] : nullptr;
}

bool Game::IsLocalHero(Text heroID) const {
  return GetLocalHeroIndex(heroID) >= 0;
}

vald::store::Store* Game::GetStore(Text heroID) const {
  HeroData* data = GetHeroData(heroID);
  return data ? &data->store : nullptr;
}

int Game::CanBuyItemAmount(Text heroID, Text itemID) const {
  HeroData* data = GetHeroData(heroID);
  return data ? data->store.GetCanBuyItemAmount(itemID) : 0;
}

int Game::GetHeroScore(Text heroID) const {
  HeroData* data = GetHeroData(heroID);
  return data ? data->score : 0;
}

bool Game::OnFallDeath(Text heroID) const {
  HeroData* data = GetHeroData(heroID);
  return data && data->onFallDeath;
}

bool Game::IsAllHeroesDeadAndDeathShown() const {
  return std::ranges::all_of(m_heroesData, [](auto& data) { return data->deathShown && !data->hero->alive(); });
}

ITransformation* Game::GetHeroTransform(Text loid) const {
  location::ILocationObject* object = onLocation() ? m_currentLocation->GetObject(loid) : nullptr;
  return object ? &object->transform() : nullptr;
}

// --- Loot

Game::HeroData::ItemAmounts Game::GetHeroLoot(const Hero& hero) {
  HeroData::ItemAmounts holdings;
  for (IBackpackSlot& slot : hero.backpack().slots())
    if (!slot.empty()) holdings[slot.item()->instanceID()] += slot.amount();
  if (!GameItem::Same(hero.weapon(), hero.defaultWeapon())) holdings[hero.weapon()->instanceID()] = 1;
  if (hero.hat()) holdings[hero.hat()->instanceID()] = 1;
  if (hero.shield()) holdings[hero.shield()->instanceID()] = 1;
  return holdings;
}

// Marks items that the hero has bought or taken from his chest as his own: they aren't loot, and he doesn't lose them
// when he dies. A negative `amount` is what he has put into the chest: it is subtracted from the loot first.
void Game::ExcludeFromLoot(HeroData& data, Text entityID, int amount) {
  if (!onLocation() || !data.initialLoot) return;
  for (HeroData::ItemAmounts* holdings : {&*data.initialLoot, &data.loot}) {
    int& oldAmount = (*holdings)[entityID];
    oldAmount = std::min(oldAmount + std::max(amount, 0), data.hero->backpack().GetAmount(entityID));
  }
}

// Call it when the hero has sold items. Loot is sold first. Coins for items that were his own count as his own, too, so
// he doesn't lose them when he dies.
void Game::ExcludeSaleFromLoot(HeroData& data, Text entityID, int amount, int coins) {
  if (!onLocation() || !data.initialLoot) return;
  const IBackpack& backpack = data.hero->backpack();
  const int left = backpack.GetAmount(entityID);
  for (HeroData::ItemAmounts* holdings : {&*data.initialLoot, &data.loot}) {
    int& oldAmount = (*holdings)[entityID];
    const int ownSold = std::clamp(oldAmount - left, 0, amount);
    oldAmount = std::min(oldAmount, left);
    int& oldCoins = (*holdings)[Shop::coinID];
    const int ownCoins = int(std::int64_t(coins) * ownSold / amount);
    oldCoins = std::min(oldCoins + ownCoins, backpack.GetAmount(Shop::coinID));
  }
}

rt::OrderedMap<Game::SharedItem, int> Game::GetCurrentLocationLoot(Text heroID) const {
  rt::OrderedMap<SharedItem, int> gains;
  HeroData* data = GetHeroData(heroID);
  if (!data) return gains;
  IBackpack& backpack = data->hero->backpack();
  for (IBackpackSlot& slot : backpack.slots()) {
    if (slot.empty() || backpack.GetSlot(slot.item()) != &slot) continue;  // counts each item once, at its first stack
    const int* oldAmount = data->initialLoot ? data->initialLoot->Get(slot.item()->instanceID()) : nullptr;
    if (int gained = backpack.GetAmount(slot.item()) - (oldAmount ? *oldAmount : 0); gained > 0)
      gains[slot.item()] = gained;
  }
  return gains;
}

// --- Torches and resurrection

void Game::SetHeroAtTorch(Text torchID, Text heroID) {
  SharedHero hero = GetHero(heroID);
  if (torchID.empty() || !hero || !hero->alive()) return;
  std::vector<std::string>& standing = m_heroAtTorches[torchID];
  if (std::ranges::count(standing, heroID) == 0) standing.emplace_back(heroID);
}

void Game::RemoveHeroAtTorch(Text torchID, Text heroID) {
  if (auto* standing = m_heroAtTorches.Get(torchID)) std::erase(*standing, heroID);
}

void Game::RemoveHeroAtTorches(Text heroID) {
  for (auto& [torchID, standing] : m_heroAtTorches) std::erase(standing, heroID);
}

bool Game::IsAnyHeroAtTorch(Text torchID) const {
  auto* standing = m_heroAtTorches.Get(torchID);
  return standing && std::ranges::any_of(m_heroes, [&](const SharedHero& hero) {
           return hero->alive() && std::ranges::count(*standing, hero->instanceID()) > 0;
         });
}

Transformation Game::GetResurrectPoint(Text heroID) const {
  if (!onLocation()) return {};
  auto& savesDisabled = m_initData.isGFCitadelDisableSavesOn;
  if (currentLocationGFCitadel() && savesDisabled && savesDisabled())
    if (ITransformation* point = GetHeroTransform(villageLocationResurrectEnterID)) return *point;
  if (m_currentLocationSavePos) return *m_currentLocationSavePos;
  if (ITransformation* enter = GetHeroTransform(m_currentEnterID)) return *enter;

  auto& starts = m_currentLocation->startPositions;
  int index = GetHeroIndex(heroID);
  if (heroCount() > 1 && index >= 0 && index < std::ssize(starts) && starts[index]) return *starts[index];
  return m_currentLocation->startPosition ? *m_currentLocation->startPosition : Transformation();
}

// In a couch game all share one screen. So a hero respawns at the torch where a friend stands, or else beside a friend.
// The scene then finds free ground nearby.
static ITransformation* RespawnPlaceNearFriend(const Game& game) {
  if (!game.couch()) return nullptr;
  for (location::ILocationObject* object : game.location()->GetAllLocationObjects())
    if (object->behaviorType() == location::BehaviorType::iTorch && game.IsAnyHeroAtTorch(object->loid()))
      return &object->transform();
  auto friendly = std::ranges::find_if(game.heroes(), &Hero::alive);
  return friendly == game.heroes().end() ? nullptr : game.GetHeroTransform((*friendly)->instanceID());
}

void Game::ResurrectHero(Text heroID) {
  HeroData* data = GetHeroData(heroID);
  if (!hasLocationAuthority() || !data) return;
  RemoveHeroFromLocation(*data);
  ITransformation* place = RespawnPlaceNearFriend(*this);
  AddHeroOnLocation(*data, place ? *place : GetResurrectPoint(data->heroID));
  // Reset by M2A_Resurrected. Otherwise the position of the hero's old scene object would count as a fall.
  data->onFallDeath = true;
  TQEvents::SendM2A_Resurrected(data->heroID, data->hero->health());
}

// --- Experience and skills

// Rate limit for experience that another peer gives. Even the end of a chapter gives less than kBurstLimit, and an
// evening of fights less than kRefillPerSecond per second.
static bool IsCredibleExperience(int experience) {
  constexpr double kBurstLimit = 5000, kRefillPerSecond = 10;
  struct LeakyBucket {
    double sum = 0, since = 0;
  };
  static rt::PerPeer<LeakyBucket> given;
  const double now = rt::Clock::current().unscaledTime;
  const double sum = std::max(0.0, given->sum - (now - given->since) * kRefillPerSecond) + experience;
  if (sum > kBurstLimit) return false;
  *given = {sum, now};
  return true;
}

void Game::OnM2A_AddExperience(const ev::M2A_AddExperience& e) {
  HeroData* data = GetHeroData(e.receiver());
  if (!data || e.data() < 1) return;
  if (e.senderID() != 0 && data->local && !IsCredibleExperience(e.data()))
    return LogRefusedEvent(e, "nobody earns so much");
  data->hero->AddExperience(e.data());
  if (currentLocationSurvival()) data->score += std::min(e.data(), std::numeric_limits<int>::max() - data->score);
}

void Game::OnS2S_UseHeroPoint(const ev::S2S_UseHeroPoint& e) {
  HeroData* data = FindLocalReceiver(e);
  if (data && data->hero->UsePoint(e.data())) TQEvents::SendS2S_HeroPointUsed(data->heroID, e.data());
}

void Game::OnS2S_UpgradeHeroSkill(const ev::S2S_UpgradeHeroSkill& e) {
  HeroData* data = FindLocalReceiver(e);
  if (!data || !data->hero->CanUpgradeSkill(e.data())) return;
  Hero& hero = *data->hero;
  const Hero::Skill::LevelParams& next = *hero.GetSkill(e.data())->GetNextLevelParams();
  if (!hero.UpgradeSkill(e.data())) return;
  for (auto& [itemID, amount] : next.upgradeCost) hero.TakeFromBackpack(Hero::BackpackType::Backpack, itemID, amount);
  TQEvents::SendS2S_HeroSkillUpgraded(data->heroID, e.data());
}

void Game::OnM2A_UpdateHeroHead(const ev::M2A_UpdateHeroHead& e) {
  m_heroHeadIndex = e.data();
}

}  // namespace rpg::game
