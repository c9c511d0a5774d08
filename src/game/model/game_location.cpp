// Entering, loading and saving the current location.

#include "foundation/log.h"
#include "game/drop_manager.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/game.h"
#include "game/hubs.h"
#include "game/location/location_repairs.h"
#include "game/location/markers.h"
#include "game/location/object_makers.h"
#include "game/location/triggers.h"
#include "game/storage/interfaces.h"

namespace rpg::game {

using location::Location;
using location::LocationState;

// --- Entering

void Game::EnterLocation(std::string newLocation, std::string newEnter) {
  if (newLocation.empty()) return;
  if (newEnter.empty() && newLocation == tutorialLocationID && !HasLocationSave(newLocation))
    newEnter = tutorialLocationEnterID;
  // Doesn't count a loaded save as an arrival: the party never left. An arrival that was interrupted is still marked in
  // the save.
  if (onLocation() || newLocation != m_currentLocationID) ArriveAtLocation(std::move(newLocation));
  PrepareLocation(std::move(newEnter));
}

void Game::BeginNewAttempt() {
  m_isNewAttempt = true;
  ReturnPotionsUsedAtBoss();
}

void Game::ArriveAtLocation(std::string newLocation) {
  BeginNewAttempt();
  m_currentLocationEntered = newLocation != m_currentLocationID;
  const std::shared_ptr<Transformation> place = m_currentLocationSavePos;
  ExitLocation(newLocation);
  m_currentLocationID = std::move(newLocation);
  for (Text road : {m_previousLocationID, m_currentLocationID})
    if (IsRoadLevel(road)) m_gameVariables->SetLevelFoundSecrets(road, 0);
  if (!m_currentLocationEntered) return;

  constexpr std::size_t kMaxVisitedLocations = 1000;  // limits the size of the save in a long game
  if (m_visitedLocations.size() >= kMaxVisitedLocations) m_visitedLocations.erase(m_visitedLocations.begin());
  m_visitedLocations.push_back(m_currentLocationID);
  if (auto back = KeepOrForgetDungeon(m_previousLocationID, m_currentLocationID, place))
    m_currentLocationSavePos = back;
}

static bool HasExitTo(std::string_view goal, const Location* place) {
  return place && std::ranges::any_of(place->GetAllLocationObjects(), [&](const location::ILocationObject* object) {
           const auto* exit = object->behaviorAs<location::Interactable_Exit>();
           return exit && exit->location == goal;
         });
}

// Roads and generated dungeons are new on each visit. But a party that goes from a dungeon to a hub, to sell things,
// and straight back finds the same dungeon, whether it enters from the world map or through a location with stairs to
// it. Then this returns the party's last save position there.
std::shared_ptr<Transformation> Game::KeepOrForgetDungeon(Text left, Text now,
                                                          const std::shared_ptr<Transformation>& place) {
  constexpr Text kKeptDungeon = "sys_keptDungeon", kPlaceInDungeon = "left";
  GameVariables& variables = *m_gameVariables;
  const std::string kept = variables.GetGlobalQuestVariable(kKeptDungeon);
  auto isOnTheWay = [&] {
    return IsHub(now) || IsRoadLevel(now) || now == mapLocationID ||
           HasExitTo(kept, m_initData.locationProvider->Load<Location>(now).get());
  };
  if (!kept.empty() && !isOnTheWay()) {
    variables.SetGlobalQuestVariable(kKeptDungeon, {});
    if (now == kept && HasLocationSave(kept))
      return variables.GetLevelVariables(kept)->GetVariable<std::shared_ptr<Transformation>>(kPlaceInDungeon);
    DeleteLocationState(kept);
  }
  if (IsRandomLevel(left) && IsHub(now)) {
    variables.SetGlobalQuestVariable(kKeptDungeon, left);
    variables.GetLevelVariables(left)->SetVariable(kPlaceInDungeon, place);
  } else if (IsRandomLevel(left) || IsRoadLevel(left)) {
    DeleteLocationState(left);
  }
  return nullptr;
}

void Game::DeleteLocationState(Text locationID) {
  if (master()) MoveDropsToCampChest(locationID);
  m_initData.locationStateProvider->Delete(locationID);
  m_initData.questStateProvider->Delete(locationID);
  m_gameVariables->GetLevelVariables(locationID)->DeleteVariable("hud");  // removes the location's tasks and its arrow
}

// Drops that nobody had room for go from the location's saved state into a local hero's camp chest; what a hero has
// lost in dying goes back to him.
void Game::MoveDropsToCampChest(Text locationID) {
  auto state = m_initData.locationStateProvider->Load<LocationState>(locationID);
  if (!state) return;
  ItemsWithAmounts own, ofGuests;
  for (const auto& [loid, object] : state->objects)
    if (const auto* drop = object->behaviorAs<location::Drop>();
        drop && object->runtime() && !ReturnToOwner(loid, *drop))
      (location::MakerOf(loid).empty() ? own : ofGuests).emplace_back(drop->dropItem, drop->dropAmount);
  PutToAnyCampChest(own);
  PutGuestItemsToCampChest(std::move(ofGuests));
}

// False if the drop is meant for nobody, for a hero who isn't in the game any more, or for one who has no room at all.
bool Game::ReturnToOwner(Text loid, const location::Drop& drop) {
  using enum gameitem::Hero::BackpackType;
  HeroData* owner = GetHeroData(drop.meantFor);
  if (!owner || !drop.dropItem) return false;
  if (owner->local)
    return owner->hero->PutToCampChest(drop.dropItem, drop.dropAmount) ||
           PutToBackpack(owner->heroID, drop.dropItem, drop.dropAmount);
  TQEvents::SendM2P_PutToBackpack(
      owner->heroID, TQEvents::PutToBackpackParams::Create(CampChest, drop.dropItem, drop.dropAmount, true));
  owner->unconfirmedReturns[loid] = {drop.dropItem, drop.dropAmount};
  return true;
}

void Game::OnReturnConfirmed(Text heroID, Text loid) {
  if (HeroData* owner = GetHeroData(heroID)) owner->unconfirmedReturns.erase(loid);
}

// If all chests are full, the first hero's gets another slot.
void Game::PutToAnyCampChest(const ItemsWithAmounts& items) const {
  if (m_localHeroes.empty()) return;
  for (const auto& [item, amount] : items) {
    auto hasRoom = [&](const SharedHero& hero) {
      return hero->PutToBackpack(gameitem::Hero::BackpackType::CampChest, item, amount);
    };
    if (std::ranges::none_of(m_localHeroes, hasRoom)) m_localHeroes.front()->PutToCampChest(item, amount);
  }
}

// For what guests have dropped, or lost before they left. Takes only a few stacks: a guest could fill the chest with
// rubbish.
void Game::PutGuestItemsToCampChest(ItemsWithAmounts items) const {
  constexpr std::size_t kMaxStacks = 4;
  items.resize(std::min(items.size(), kMaxStacks));
  PutToAnyCampChest(items);
}

void Game::PrepareLocation(std::string enterID) {
  m_currentEnterID = std::move(enterID);
  for (auto& data : m_heroesData) data->score = 0;
  m_dropManager->enableExclusions = m_currentLocationID != HALLOWEEN_LOCATION_ID;
  if (multiplayer() && master()) RepairStoredState();
}

// Online, all peers load the state that the master has saved. So it is repaired here, once for all. Only a Location
// knows which parts of its state need to be saved, so the state is applied to one and read back.
void Game::RepairStoredState() {
  auto state = m_initData.locationStateProvider->Load<LocationState>(m_currentLocationID);
  if (state) m_currentLocation = m_initData.locationProvider->Load<Location>(m_currentLocationID);
  if (!onLocation()) return;
  RepairState(*state);
  m_currentLocation->Init(m_currentLocationID, state.get());
  std::shared_ptr<LocationState> repaired = GetCurrentLocationState();
  m_currentLocation = nullptr;
  repaired->customData = state->customData;
  m_initData.locationStateProvider->Save(m_currentLocationID, repaired);
}

// A party that enters the same location again, as after its death, keeps its save position, torch and loot.
void Game::ExitLocation(Text newLocation) {
  if (m_currentLocationID.empty()) return;
  UnloadLocation();
  m_fogOfWar = nullptr;
  m_previousLocationID = m_currentLocationID;
  if (newLocation == m_currentLocationID) return;

  ClearCurrentLocationSavePos();
  for (auto& data : m_heroesData) {
    data->loot.clear();
    data->initialLoot.reset();
    data->addToLocationTransform = nullptr;
    data->onFallDeath = data->deathShown = false;
    data->damages.clear();
  }
}

void Game::UnloadLocation() {
  m_heroAtTorches.clear();  // the scene reports the heroes at torches anew
  m_areaGrants.clear();
  m_currentDialogHeroID.clear();
  m_questSystem = nullptr;
  m_currentLocation = nullptr;
  for (const CarryRecord& carry : std::exchange(m_inHands, {}))
    if (!carry.trapItemID.empty()) ReleaseFromHand(carry);
  TakeBackUnsentDrops();
}

// --- Loading

bool Game::LoadCurrentLocation() {
  UnloadLocation();
  const std::string& id = m_currentLocationID;
  if (!id.empty()) m_currentLocation = m_initData.locationProvider->Load<Location>(id);
  if (!m_currentLocation) {
    vald::LOG::ErrorF("Game.LoadCurrentLocation: unknown location \"{0}\"", id);
    return false;
  }

  std::shared_ptr<LocationState> state = m_initData.locationStateProvider->Load<LocationState>(id);
  if (state && !multiplayer()) RepairState(*state);
  m_currentLocation->Init(id, state.get());
  location::RemoveDeadObjects(*m_currentLocation);
  LoadQuests();

  for (auto& data : m_heroesData)
    AddHeroOnLocation(*data,
                      data->addToLocationTransform ? *data->addToLocationTransform : GetResurrectPoint(data->heroID));
  if (!m_gameVariables->HasLevelFoundSecrets(id))
    m_gameVariables->SetLevelFoundSecrets(id, CalculateFoundSecrets(questSystem()));
  if (auto* saved = state ? dynamic_cast<LocationData*>(state->customData.get()) : nullptr)
    m_fogOfWar = saved->fogOfWar;
  m_isNewAttempt = false;
  if (std::exchange(m_currentLocationEntered, false)) TQEvents::SendM2A_OnLocationEnter();
  return true;
}

void Game::RepairState(LocationState& state) const {
  location::ResetUnbeatenEnemies(*m_currentLocation, state, m_isNewAttempt,
                                 !m_isNewAttempt || difficultyParams().saveBossHP);
  location::RemoveVisitorsFromTriggers(*m_currentLocation, state);
  if (m_currentLocationID == gloamfenStoneBossLocationID) location::FixGFStoneBossSphere(*m_currentLocation, state);
  else location::ResetTransportableObjects(*m_currentLocation, state, m_currentLocationEntered);
  location::RemoveSummonedPets(state, m_currentLocationEntered);

  // Trees and rocks grow back only after a journey, not when the party steps out onto the world map and straight back.
  auto map = std::find(m_visitedLocations.rbegin(), m_visitedLocations.rend(), mapLocationID);
  bool travelled = m_visitedLocations.rend() - map > 1 && map[1] != m_currentLocationID;
  if (m_currentLocationEntered && travelled)
    location::RestoreDestroyedItems(*m_currentLocation, state, LOCATION_REGENERATION_PROPORTION);
}

// --- Saving

std::shared_ptr<LocationState> Game::GetCurrentLocationState() const {
  return GetStateWithout({});
}

std::shared_ptr<LocationState> Game::GetStateWithout(std::span<const std::string> excludedHeroes) const {
  if (!onLocation()) return nullptr;
  return m_currentLocation->GetState(m_initData.locationProvider->Load<Location>(m_currentLocationID).get(),
                                     excludedHeroes);
}

void Game::StoreCurrentLocation() const {
  std::vector<std::string> heroIDs;
  for (auto& data : m_heroesData) heroIDs.push_back(data->heroID);
  std::shared_ptr<LocationState> state = GetStateWithout(heroIDs);
  if (!state) return;

  auto customData = std::make_shared<LocationData>();
  customData->fogOfWar = m_fogOfWar;
  state->customData = customData;
  m_initData.locationStateProvider->Save(m_currentLocationID, state);
  StoreQuests();
}

void Game::SaveCurrentLocationState(Text heroID) {
  if (!onLocation()) return;
  StoreCurrentLocation();
  if (ITransformation* place = GetHeroTransform(heroID)) SetCurrentLocationSavePos(*place);
  for (auto& data : m_heroesData)
    if (data->hero->alive()) data->loot = GetHeroLoot(*data->hero);
}

bool Game::HasLocationSave(Text locationID) const {
  return !locationID.empty() && m_initData.locationStateProvider->Exist(locationID);
}

void Game::ClearCurrentLocationSavePos() {
  m_currentLocationSavePos = nullptr;
  m_currentLocationTorchID.clear();
}

// --- Progress

void Game::OnM2A_OpenLocation(const ev::M2A_OpenLocation& e) {
  m_gameVariables->OpenLevel(e.data());
}

void Game::OnM2A_LocationCompleted(const ev::M2A_LocationCompleted& e) {
  m_gameVariables->CompleteLevel(e.data());
}

}  // namespace rpg::game
