#include "shell/game_starts.h"

#include "app/app.h"
#include "app/scene_flow.h"
#include "foundation/log.h"
#include "game/game.h"
#include "game/hero/new_heroes.h"
#include "game/spawns_data.h"
#include "game/storage/data_provider.h"
#include "game/storage/data_provider_temp.h"
#include "input/game_input.h"
#include "net/coop.h"
#include "net/net_server.h"
#include "services/analytics/stat.h"
#include "services/shop.h"
#include "shell/app_data.h"
#include "shell/assets.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/saves.h"
#include "ui/menus/hero_customisation_textures.h"

namespace App {

using namespace rpg;
using game::IDataProviderExt;
using vald::LOG;

namespace {

using Hero = std::shared_ptr<gameitem::Hero>;
using SaveProvider = std::shared_ptr<IDataProviderExt>;

void GoOffline() {
  data().coopDataProvider = nullptr;
  data().saveIndexByHero.clear();
  ReinitServer();
  server().ConnectOffline();
  server().CreateGameOffline();
  UpdateMasterState();
}

SaveProvider OpenGame(int saveIndex, GameDifficulty difficulty) {
  int index = OpenSlot(saveIndex);
  SaveProvider slot = CreateSaveProvider(index);
  data().currentSaveIndex = index;
  data().slotHoldsGame = true;
  LoadCreateGame(*slot);
  game()->SetDifficulty(difficulty);
  return slot;
}

Hero Customise(Hero hero, const Customisation& customisation) {
  if (customisation) hero->SetCustomisation(*customisation);
  return hero;
}

// In multiplayer, a hero without a weapon gets the starting items.
Hero EnsureWeapon(Hero hero) {
  if (!hero->weapon()) GameHelpers::GiveStartItemsToHero(*hero, false);
  return hero;
}

void AddLocalHero(const Hero& hero, int saveIndex) {
  data().saveIndexByHero[hero->instanceID()] = saveIndex;
  game()->AddHero(hero, true);
}

// Without players, the single player's input is used.
void BindInput(const std::vector<CouchPlayer>& players = {}) {
  std::vector<IInputActions*> inputs;
  for (const CouchPlayer& player : players) inputs.push_back(player.input);
  GameInput::ResetInput(inputs);
}

void UpdatePortraits() {
  ui::HeroCustomisationTextures::Heroes heroes;
  for (const Hero& hero : game()->heroes()) heroes.emplace_back(hero, int(heroes.size()));
  ui::HeroCustomisationTextures::ReinitForHeroes(heroes, game()->heroHeadIndex());
}

void LoadLocation(const std::string& newLocationID) {
  if (!newLocationID.empty()) ChangeLocation(newLocationID, {});
  LoadCurrentLocation();
}

void OpenCoop(const Hero& hero) {
  if (coop()) coop()->Destroy();
  data().coop = std::make_shared<Coop>();
  coop()->onHeroAdded.Add(coop(), [](const Coop::IPlayer& player) {
    ui::HeroCustomisationTextures::AddHero(player.hero, player.coopID, game()->heroHeadIndex());
    ui::HeroCustomisationTextures::KeepOnly(game()->heroes());
  });
  coop()->Init(server(), hero);
}

bool JoinCoop(int saveIndex, const Customisation& customisation) {
  if (saveIndex != -1 && !LoadHeroFromSave(saveIndex)) return false;
  int index = OpenSlot(saveIndex);
  SaveProvider slot = CreateSaveProvider(index);
  Hero hero = Customise(EnsureWeapon(LoadCreateHero(*slot)), customisation);
  if (saveIndex == -1) SaveHero(hero.get(), slot.get(), false);
  data().slotHoldsGame = false;
  data().currentSaveIndex = data().saveIndexByHero[hero->instanceID()] = index;
  BindInput();
  ui::HeroCustomisationTextures::ReinitForHeroes({{hero, 0}}, 0);
  OpenCoop(hero);
  return true;
}

game::IGameDifficulty& GetDifficulty(GameDifficulty difficulty) {
  return GlobalParams::game().GetDifficulty(difficulty);
}

int GetItemAmount(std::string_view heroID, std::string_view itemID) {
  if (Hero local = game()->GetLocalHero(heroID)) return local->backpack().GetAmount(itemID);
  const Coop::IPlayer* player = coop() ? coop()->GetPlayer(heroID) : nullptr;
  return player ? player->GetItemAmount(itemID) : 0;
}

void OnTakenToHand(std::string_view heroID, std::string_view loid) {
  if (coop()) coop()->TransferOwnership(loid, heroID);
}

}  // namespace

void LoadCreateGame(IDataProviderExt& saveProvider) {
  using enum game::GameMode;
  auto stored = saveProvider.Load<game::Game>(GAME_SUBPATH);
  data().game = stored ? stored : std::make_shared<game::Game>();
  game::GameMode offline = isCouch() ? Couch : Single;
  game()->Init({
      .gameMode = server().isCoop() ? Coop : offline,
      .master = isMaster(),
      .getDifficulty = &GetDifficulty,
      .skillsData = LoadParams<gameitem::Hero::SkillsData>(GlobalParams::HERO_SKILLS_PATH),
      .storeItems = Shop::storeItems(),
      .experienceData = LoadParams<game::ExperienceData>(GlobalParams::EXPERIENCE_PATH),
      .spawnData = LoadParams<game::SpawnsData>(GlobalParams::SPAWNS_PATH),
      .locationProvider = CreateLocationProvider(),
      .locationStateProvider = GetLocationStateProvider(saveProvider),
      .questProvider = CreateQuestProvider(),
      .questStateProvider = GetQuestStateProvider(saveProvider),
      .getItemAmount = &GetItemAmount,
      .onTakenToHand = &OnTakenToHand,
      .getIDFromAlias = [](std::string_view alias) { return aliases().GetID(alias); },
      .masterActor = server().masterID(),
      .actorOfHero = server().actorOfHero,
      .isGFCitadelDisableSavesOn = &GameHelpers::isGFCitadelDisableSavesOn,
  });
}

void StartSingle(int saveIndex, GameDifficulty difficulty, Customisation customisation, std::string newLocationID) {
  LOG::LogF("starting single. save={0} newLocation={1}", saveIndex, newLocationID);
  data().isSingle = true;
  GoOffline();
  SaveProvider slot = OpenGame(saveIndex, difficulty);
  AddLocalHero(Customise(LoadCreateHero(*slot), customisation), currentSaveIndex());
  BindInput();
  UpdatePortraits();
  LoadLocation(newLocationID);
}

void StartCouch(int saveIndex, const std::vector<CouchPlayer>& players, GameDifficulty difficulty,
                std::string newLocationID) {
  LOG::LogF("starting couch. save={0} newLocation={1} players={2}", saveIndex, newLocationID, players.size());
  data().isCouch = true;
  GoOffline();
  OpenGame(saveIndex, difficulty);
  for (const CouchPlayer& player : players) {
    // For slot -1, OpenSlot returns the first free one. In a new game, that is still the slot of the game itself, and
    // the first new hero gets it.
    int index = OpenSlot(player.saveIndex);
    SaveProvider slot = CreateSaveProvider(index);
    Hero hero = EnsureWeapon(LoadCreateHero(*slot));
    AddLocalHero(hero, index);
    Customise(hero, player.customisation);
    // marks the slot as used: otherwise the next new hero would get it, too
    if (player.saveIndex == -1) SaveHero(hero.get(), slot.get(), false);
  }
  BindInput(players);
  LoadLocation(newLocationID);
  UpdatePortraits();
  STAT::OnCouchGameStarted(int(players.size()));
}

void StartSurvival(std::string levelName, const std::vector<CouchPlayer>& players, Customisation singleCustomisation) {
  data().isSingle = players.empty();
  data().isCouch = !players.empty();
  LOG::LogF("starting survival. level={0} couch={1}", levelName, isCouch() ? "True" : "False");
  GoOffline();
  data().currentSaveIndex = -1;
  game::DataProvider_Temp nowhere;
  LoadCreateGame(nowhere);
  auto add = [](const Customisation& look) { AddLocalHero(Customise(GameHelpers::CreateHero(true, true), look), -1); };
  if (players.empty()) add(singleCustomisation);
  for (const CouchPlayer& player : players) add(player.customisation);
  BindInput(players);
  if (isCouch()) STAT::OnCouchGameStarted(int(players.size()));
  game()->EnterLocation(levelName);
  UpdatePortraits();
  LoadLevel(game()->currentLocationID(), game()->currentEnterID(), State::Game);
}

// --- Online

bool StartCoop(int saveIndex, Customisation customisation, GameDifficulty difficulty, std::string newLocationID) {
  LOG::LogF("starting coop. save={0} newLocation={1}", saveIndex, newLocationID);
  data().coopDataProvider = nullptr;
  UpdateMasterState();
  if (!isMaster()) return JoinCoop(saveIndex, customisation);

  SaveProvider slot = OpenGame(saveIndex, difficulty);
  AddLocalHero(Customise(EnsureWeapon(LoadCreateHero(*slot)), customisation), currentSaveIndex());
  BindInput();
  UpdatePortraits();
  OpenCoop(game()->firstHero());
  LoadLocation(newLocationID);
  STAT::OnCreatedCoopGame();
  return true;
}

void Coop_LoadGame(std::string heroData, std::string gameData, const game::Transformation& heroTransform,
                   const std::vector<std::string>& additionalData) {
  LOG::Log("loading coop game");
  auto texts = std::make_shared<game::DataProvider_Temp>(nullptr, serializer());
  for (std::size_t i = 0; i + 1 < additionalData.size(); i += 2)
    if (const std::string& name = additionalData[i]; !name.empty() && game::IsValidDataID(name))
      texts->SetData(name, additionalData[i + 1]);
  // Sets these last, so that no record from the master can replace this player's hero.
  texts->SetData(HERO_SUBPATH, std::move(heroData));
  texts->SetData(GAME_SUBPATH, std::move(gameData));
  data().coopDataProvider = std::make_shared<game::DataProvider>(texts, serializer());

  LoadCreateGame(*data().coopDataProvider);
  Hero hero = LoadCreateHero(*data().coopDataProvider);
  game()->AddHero(hero, true, heroTransform.Clone());
  BindInput();
  ui::HeroCustomisationTextures::ReinitForHeroes({{hero, coop()->player().coopID}}, game()->heroHeadIndex());
}

bool Coop_LoadLevel(std::string locationID, std::string enterID, std::string locationState) {
  if (!data().coopDataProvider) return false;
  if (!IsSceneNameValid(locationID)) {
    LOG::ErrorF("App: the master leads to {0:?}, which we don't have", locationID);
    return false;
  }
  if (locationID == game::GameLevels::mapLocationID) {
    LoadMap();
    return true;
  }
  auto states = GetLocationStateProvider(*data().coopDataProvider);
  auto storeMastersState = [&] {
    if (locationState.empty()) states->Delete(locationID);
    else states->Save(locationID, locationState);
  };
  storeMastersState();
  LoadLevel(locationID, enterID);
  // Stores the master's state again: if the party was in this location already, leaving it has just stored this
  // player's own state instead.
  storeMastersState();
  return true;
}

// --- Deep links from outside the game

bool OnDeepLink(std::string_view url) {
  if (url.empty()) return false;
  LOG::LogF("OnDeepLink:{0}", url);
  if (!url.starts_with(GlobalParams::DEEP_LINK_EVENT)) return false;
  if (!isInMainMenu() || data().stateMachine.hasNewState()) return false;  // a running game would be lost
  url.remove_prefix(GlobalParams::DEEP_LINK_EVENT.size());
  std::string_view event = url.substr(0, url.find('?'));
  if (event == "graveyard") StartSurvival("level_survival_graveyard");
  else if (event == "halloween") StartSurvival("level_survival_halloween_2019");
  else return false;
  return true;
}

}  // namespace App
