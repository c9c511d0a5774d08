#pragma once

#include "data/experience_data.h"
#include "data/fog_of_war_data.h"
#include "data/global_params.h"
#include "foundation/store/store.h"
#include "game/events/tq_event_records.h"
#include "game/game_levels.h"
#include "game/game_variables.h"
#include "game/hero/hero.h"

// clang-format off
namespace rpg::ev {
struct A2A_Die; struct A2A_Dig; struct A2A_Freeze; struct A2A_Heal; struct A2A_Hit; struct A2A_ItemUpgraded;
struct A2A_PowerUpArea; struct A2M_DropFromHand; struct A2M_Interact; struct A2M_NextDialog; struct A2M_PickItem;
struct A2M_PlaceFromHand; struct A2M_StopInteraction; struct A2M_TakeToHand; struct A2M_TakeToHandFromBackpack;
struct A2O_ItemDropped; struct A2O_ItemEquipped; struct M2A_Activate; struct M2A_AddExperience;
struct M2A_AddQuestItem; struct M2A_CloseTasks; struct M2A_DialogAvailable; struct M2A_DialogEnd;
struct M2A_DialogSetSpeech; struct M2A_EnemySetImmune; struct M2A_Exploded;
struct M2A_GameItemAdded; struct M2A_GameItemDeleted;
struct M2A_GiveQuestItem; struct M2A_Interacted; struct M2A_LocationCompleted; struct M2A_OnSecretFound;
struct M2A_OpenLocation; struct M2A_Resurrected; struct M2A_TakeQuestItem; struct M2A_TaskComplete;
struct M2A_TaskGot; struct M2A_Transform; struct M2A_UpdateHeroHead; struct M2M_DialogGiveItem;
struct M2M_DialogTakeItem; struct M2M_Drop; struct M2M_InteractQuest; struct M2M_QuestAddExperience;
struct M2M_SetQuestVariable; struct M2M_Spawn; struct M2M_StartDialog; struct M2P_ItemPicked;
struct M2P_PutToBackpack; struct M2P_TakeFromBackpack; struct S2S_BuyItem; struct S2S_DeathShown;
struct S2S_DropEquipped; struct S2S_DropFromBackpack; struct S2S_EquipFromBackpack; struct S2S_EquipItem;
struct S2S_SellItem; struct S2S_SetQuickPanelItem; struct S2S_SetQuickPanelSkill; struct S2S_SortBackpackSlots;
struct S2S_SwapBackpackSlots; struct S2S_UnequipItem; struct S2S_UpgradeHeroSkill; struct S2S_UpgradeItem;
struct S2S_UseHeroPoint; struct S2S_UseItem;
}  // namespace rpg::ev
// clang-format on

namespace rpg::location {
class Drop;
class Location;
class LocationObject;
class LocationState;
}  // namespace rpg::location

namespace rpg::questsystem {
class QuestSystem;
}

namespace rpg::game {

class DropManager;
class IDataProvider;
class IDataReader;
class IEvent;
class Journal;
class SpawnManager;
class SpawnsData;

// The game model: heroes, current location and progress of one running game. It owns no scene objects. Everybody may
// read it; changes are requested with events (TQEvents), which its handlers apply.
//
//   make or load -> Init -> AddHero -> EnterLocation -> LoadCurrentLocation -> Update ... -> SaveCurrentLocationState
//                                           ^-------------------------------------------------------'
//
// It is saved as the record "game" of a save slot. The functions are implemented in model/, one file for each topic.
class Game : public rt::Object, public GameLevels, public std::enable_shared_from_this<Game> {
  RT_CLASS(Game, rt::Object)
  using Text = std::string_view;
  using SharedHero = std::shared_ptr<gameitem::Hero>;
  using SharedItem = std::shared_ptr<gameitem::GameItem>;
  using ItemsWithAmounts = std::vector<std::pair<SharedItem, int>>;

 public:
  static constexpr int MAX_COUCH_PLAYERS = 4;
  // Share of the felled trees and rocks that grow back after a journey.
  static constexpr float LOCATION_REGENERATION_PROPORTION = 0.15f;

  // All that the application hands over when a game starts.
  struct InitData {
    GameMode gameMode{};
    bool master = false;  // this peer has authority over the shared state
    std::function<IGameDifficulty&(GameDifficulty difficulty)> getDifficulty;

    std::shared_ptr<const gameitem::Hero::SkillsData> skillsData;
    std::shared_ptr<const vald::store::IStoreItems> storeItems;
    std::shared_ptr<const ExperienceData> experienceData;
    std::shared_ptr<const SpawnsData> spawnData;

    // By location id: the locations as the content defines them, and their states in the save slot.
    std::shared_ptr<const IDataReader> locationProvider;
    std::shared_ptr<IDataProvider> locationStateProvider;
    std::shared_ptr<const IDataReader> questProvider;
    std::shared_ptr<IDataProvider> questStateProvider;

    std::function<int(Text heroID, Text itemID)> getItemAmount;  // also for a remote hero
    std::function<void(Text heroID, Text loid)> onTakenToHand;
    std::function<std::string(Text alias)> getIDFromAlias;

    // These may be left unset.
    int masterActor = 0;  // online: the relay's number of the master
    // Online: the relay's number of the peer that plays the hero.
    std::function<std::optional<int>(Text heroID)> actorOfHero;
    std::function<bool()> isGFCitadelDisableSavesOn;  // the village is under siege
  };

  // One registered hero. Not stored.
  struct HeroData {
    using ItemAmounts = rt::OrderedMap<std::string, int>;  // instance or item id -> amount

    std::string heroID;
    SharedHero hero;
    bool local = false;  // played on this device
    vald::store::Store store;

    // On the current location
    rt::OrderedMap<std::string, float> damages;  // dealt, by the target's loid
    // Everything that the hero owned on arrival, or has bought or taken from his chest since. Unset before the first
    // spawn.
    std::optional<ItemAmounts> initialLoot;
    ItemAmounts loot;  // like initialLoot, but as of the last spawn or save: a dying hero loses what he owns beyond it
    int score = 0;     // the experience of a survival game
    bool onFallDeath = false;
    bool deathShown = false;
    // The health that areas have given the hero since the last A2A_Heal for them, and the seconds since then.
    float unsentHeal = 0, sinceHeal = INFINITY;
    // Where a hero that was added between locations will spawn.
    std::shared_ptr<ITransformation> addToLocationTransform;

    // On the master, by loid: drops that were returned to this guest when the party left their location, until he
    // confirms it. If his connection breaks before that, a local hero gets them.
    rt::OrderedMap<std::string, std::pair<SharedItem, int>> unconfirmedReturns;

    HeroData() { damages.reserve(128); }
    void AddDamage(Text id, float damage) { damages[id] += damage; }
    float GetDamage(Text id) const;  // 0 for a target that it hasn't hurt
  };

  using LocationData = game::LocationData;
  using DropType = TQEvents::DropItemParams::DropType;
  class StoreStorage;

  int lastTipNumber = 0;  // number of the last tip that a loading screen has shown; stored

  // --- the game (game.cpp)
  Game();
  ~Game() override;
  void Init(InitData data);  // once, after the game was created or loaded
  void InitEvents();         // called by Init; call it again after each GameEvents::Clear
  void Update(float dt);     // seconds, or 0 to only process events. Ends with GameEvents::SendAllEvents.

  GameMode gameMode() const { return m_initData.gameMode; }
  bool multiplayer() const { return gameMode() == GameMode::Coop; }
  bool couch() const { return gameMode() == GameMode::Couch; }
  bool master() const { return m_initData.master; }
  GameDifficulty difficulty() const { return m_difficulty; }
  IGameDifficulty& difficultyParams() const { return m_initData.getDifficulty(m_difficulty); }
  void SetDifficulty(GameDifficulty newDifficulty);  // None is ignored
  // Makes the creatures as strong as it takes for the present number of heroes. AddHero does so by itself, but
  // RemoveHero doesn't.
  void UpdateDifficulty();
  const ExperienceData& experience() const { return *m_initData.experienceData; }

  // --- progress (game.cpp); never null after Init
  const std::shared_ptr<GameVariables>& gameVariables() const { return m_gameVariables; }
  void SetGameVariables(std::shared_ptr<GameVariables> gv);  // on a guest, these are the master's; ignores null
  const std::shared_ptr<Journal>& journal() const { return m_journal; }
  int heroHeadIndex() const { return m_heroHeadIndex; }
  bool storyComplete() const { return m_gameVariables->GetGlobalQuestVariable_Bool("kill_final_boss"); }
  bool princessProtected() const { return m_gameVariables->GetGlobalQuestVariable_Bool("princess_protected"); }
  bool CanGoTavern() const { return CanGoTo(tavernLocationID); }
  bool CanGoSwamp() const { return CanGoTo(swampLocationID); }
  bool CanGoVillage() const { return CanGoTo(villageLocationID); }

  // --- quests (src/quests/game_quests.cpp). Quest items belong to the whole party, and are never in a backpack.
  static bool IsQuestItem(Text itemID) { return itemID.starts_with("item_quest_"); }
  static bool IsQuestItem(const SharedItem& gi) { return gi && IsQuestItem(gi->itemID()); }
  const std::vector<std::string>& questGameItems() const { return m_questItems; }
  bool HasQuestItem(Text itemID) const;
  bool AddQuestItem(Text itemID);  // false if it isn't a quest item, or the party has it already
  bool RemoveQuestItem(Text itemID);

  questsystem::QuestSystem* questSystem() const { return m_questSystem.get(); }  // the quests of the loaded location
  static int CalculateFoundSecrets(questsystem::QuestSystem* questSystem);
  static int CalculateSecretCount(questsystem::QuestSystem* questSystem);
  const std::string& currentDialogHeroID() const { return m_currentDialogHeroID; }  // known to the master only
  bool onDialog() const { return !m_currentDialogHeroID.empty(); }

  // --- heroes (model/game_heroes.cpp), in the order in which they were added. For an unknown id: null, false, 0, or
  // the index -1.
  // Without a transformation, the hero spawns beside the first one, or between locations at its respawn point.
  void AddHero(SharedHero hero, bool local, std::shared_ptr<ITransformation> transform = nullptr);
  void RemoveHero(SharedHero hero);

  const std::vector<SharedHero>& heroes() const { return m_heroes; }
  const std::vector<SharedHero>& localHeroes() const { return m_localHeroes; }
  int heroCount() const { return int(m_heroes.size()); }
  int localHeroCount() const { return int(m_localHeroes.size()); }
  SharedHero firstHero() const { return m_heroes.empty() ? nullptr : m_heroes.front(); }
  const std::string& firstHeroID() const;
  SharedHero GetHero(Text heroID) const;
  SharedHero GetLocalHero(Text heroID) const;
  SharedHero GetLocalHero(int index) const;
  bool IsLocalHero(Text heroID) const;
  int GetHeroIndex(Text heroID) const;
  int GetLocalHeroIndex(Text heroID) const;

  HeroData* GetHeroData(Text heroID) const;
  vald::store::Store* GetStore(Text heroID) const;
  int CanBuyItemAmount(Text heroID, Text itemID) const;
  int GetHeroScore(Text heroID) const;
  bool OnFallDeath(Text heroID) const;
  bool IsAllHeroesDeadAndDeathShown() const;
  // accepts any location object; the result is valid until that is deleted
  ITransformation* GetHeroTransform(Text loid) const;
  rt::OrderedMap<SharedItem, int> GetCurrentLocationLoot(Text heroID) const;  // gained since the hero arrived

  void SetHeroAtTorch(Text torchID, Text heroID);
  void RemoveHeroAtTorch(Text torchID, Text heroID);
  void RemoveHeroAtTorches(Text heroID);
  bool IsAnyHeroAtTorch(Text torchID) const;  // whether a living hero is there
  Transformation GetResurrectPoint(Text heroID) const;
  void ResurrectHero(Text heroID);  // on the master only

  // --- the current location (model/game_location.cpp)
  void EnterLocation(std::string newLocation, std::string newEnter = {});  // call it while the old scene still exists
  // Makes the next load a new attempt at the location's bosses, and gives fallen heroes back the potions that they
  // drank near them.
  void BeginNewAttempt();
  // Call it when the new scene is loaded; false, with an error line, for an unknown location.
  bool LoadCurrentLocation();
  // A checkpoint: the position of this hero becomes the save position, and heroes who die from now on keep what they
  // own by now.
  void SaveCurrentLocationState(Text heroID = {});
  void StoreCurrentLocation() const;  // only puts the location's state into the save slot
  std::shared_ptr<location::LocationState> GetCurrentLocationState() const;  // null without a location

  // Whether a location is loaded; never on the world map.
  bool onLocation() const { return m_currentLocation != nullptr; }
  location::Location* location() const { return m_currentLocation.get(); }
  location::Location* GetCurrentLocation() const { return location(); }
  const std::string& currentLocationID() const { return m_currentLocationID; }
  const std::string& currentEnterID() const { return m_currentEnterID; }
  const std::string& previousLocationID() const { return m_previousLocationID; }
  // The torch used last: the checkpoint.
  const std::string& currentLocationTorchID() const { return m_currentLocationTorchID; }
  // true from an arrival until M2A_OnLocationEnter has been sent
  bool currentLocationEntered() const { return m_currentLocationEntered; }

  bool currentLocationDungeon() const { return IsDungeonLevel(m_currentLocationID); }
  bool currentLocationInterior() const { return IsInteriorLevel(m_currentLocationID); }
  bool currentLocationRandom() const { return IsRandomLevel(m_currentLocationID); }
  bool currentLocationMap() const { return m_currentLocationID == mapLocationID; }
  bool currentLocationSurvival() const { return IsSurvivalLevel(m_currentLocationID); }
  bool currentLocationCitadel() const { return IsCitadelLevel(m_currentLocationID); }
  bool currentLocationGFCitadel() const { return IsGFCitadelLevel(m_currentLocationID); }
  bool currentLocationGF() const { return IsGloamfenLevel(m_currentLocationID); }
  int currentLocationChapterIndex() const { return GetChapterIndex(m_currentLocationID); }

  bool HasLocationSave(Text locationID) const;
  bool hasCurrentLocationSave() const { return HasLocationSave(m_currentLocationID); }
  bool regenerateCurrentLocation() const { return currentLocationRandom() && !hasCurrentLocationSave(); }
  ITransformation* GetCurrentLocationSavePos() const { return m_currentLocationSavePos.get(); }
  void SetCurrentLocationSavePos(ITransformation& t) { m_currentLocationSavePos = t.Clone(); }
  void ClearCurrentLocationSavePos();  // also clears the torch's id
  void SetCurrentLocationTorch(Text loid) { m_currentLocationTorchID = loid; }
  const std::shared_ptr<FogOfWarData>& fogOfWar() const { return m_fogOfWar; }
  void SetFogOfWar(std::shared_ptr<FogOfWarData> fogOfWar) { m_fogOfWar = std::move(fogOfWar); }

  // --- its objects (model/game_objects.cpp)
  const location::LocationObject* AddToLocation(SharedItem gi, Position pos, Rotation rot,
                                                Text loid = {});      // sends M2A_GameItemAdded
  void RemoveFromLocation(Text loid);                                 // sends M2A_GameItemDeleted
  static void SendGameItemAdded(const location::LocationObject* lo);  // ignores null
  static void SendS2S_GameItemAdded(const location::LocationObject* lo);
  void RemoveObjectsFromLocationTriggers(std::span<const std::string> ids);

  // --- items (model/game_items.cpp)
  // Puts an item into a local hero's main backpack. False if it doesn't fit: then it is dropped at the hero's feet, or
  // goes into the hero's camp chest if no location is loaded.
  bool PutToBackpack(Text heroID, const SharedItem& gi, int amount, int slotIndex = gameitem::Hero::kAnySlot,
                     bool byInteraction = false);
  void RecordPotionUsedAtBoss(Text heroID, Text itemID);  // call it when a local hero has drunk one
  // Refuses a guest's drop: it returns to his backpack, or goes into his camp chest if that is full.
  void ReturnDropToGuest(const ev::A2O_ItemDropped& e);
  // What a guest has dropped is still his until he knows that the master has it: his saves have it in his backpack, and
  // if he leaves, the master removes it (CoopDrops). So it is neither lost nor doubled, although a connection
  // may have been broken for seconds, in one direction or both, before anybody notices.
  struct UnconfirmedDrop {
    SharedItem item;
    int amount = 0;
    bool isSent = false;
  };
  using UnconfirmedDrops = rt::OrderedMap<std::string, UnconfirmedDrop>;  // by loid
  const UnconfirmedDrops& unconfirmedDrops() const { return m_unconfirmedDrops; }
  void OnDropSent(Text loid);
  void OnDropConfirmed(Text loid) { m_unconfirmedDrops.erase(loid); }
  void OnReturnConfirmed(Text heroID, Text loid);  // on the master: see HeroData::unconfirmedReturns
  // Drops an item on the ground. With a `loid` this repeats another peer's drop; without one the other peers are
  // notified.
  location::Drop* DropGameItem(const SharedItem& gi, int amount, Position position, DropType dropType,
                               bool playSound = true, int dropIndex = 0, Text loid = {}, Position downPos = {},
                               Position dropDir = {});  // null if there is no location
  location::Drop* DropGameItem(const SharedItem& gi, int amount, Position position, Position dropDir, DropType dropType,
                               bool playSound = true, int dropIndex = 0, Text loid = {}, Position downPos = {}) {
    return DropGameItem(gi, amount, position, dropType, playSound, dropIndex, loid, downPos, dropDir);
  }

  // --- carrying (model/game_carrying.cpp); only the master has these data
  std::string InHand(Text id) const;  // what that hero carries, or who carries that object
  bool IsInHand(Text id) const { return !InHand(id).empty(); }
  bool CanInteract(Text heroID, Text itemID) const;  // neither of them carries anything or is carried
  bool CanBuild(Text heroID) const;                  // a guest has a limited number of walls and towers standing

  // --- combat (model/game_combat.cpp)
  void Die(Text loid, DamageType deathCause);  // the consequences of a death on this peer
  void CreateHeroGrave(ITransformation& t);

 private:
  // A hero and the thing that it carries. A trap has no location object yet: then `object` is the item id of the thing
  // that will be placed.
  struct CarryRecord {
    std::string carrier, object;
    std::string trapItemID;  // the trap's item id in the backpack; empty for an object
  };
  // A power-up that a hero gets from another player's area while it stands there.
  struct AreaGrant {
    int senderID = 0;
    std::string heroID, areaID;
    PowerUpType type{};
  };

  // --- game.cpp
  void HealInAreas(float dt);
  void KillFallenHeroes();
  bool CanGoTo(Text hubID) const;
  bool hasLocationAuthority() const { return master() && onLocation(); }
  // These two log an event that isn't valid here. Events that only come too late are ignored without a log line.
  static void LogRefusedEvent(const IEvent& e, Text reason);
  HeroData* FindLocalReceiver(const IEvent& e) const;

  // --- model/game_heroes.cpp
  void AddHeroOnLocation(HeroData& data, Transformation transform);
  void RemoveHeroFromLocation(const HeroData& data);
  static HeroData::ItemAmounts GetHeroLoot(const gameitem::Hero& hero);
  void ExcludeFromLoot(HeroData& data, Text entityID, int amount);
  void ExcludeSaleFromLoot(HeroData& data, Text entityID, int amount, int coins);
  void OnS2S_UpgradeHeroSkill(const ev::S2S_UpgradeHeroSkill& e);
  void OnS2S_UseHeroPoint(const ev::S2S_UseHeroPoint& e);
  void OnM2A_AddExperience(const ev::M2A_AddExperience& e);
  void OnM2A_UpdateHeroHead(const ev::M2A_UpdateHeroHead& e);

  // --- model/game_location.cpp
  void ArriveAtLocation(std::string newLocation);
  std::shared_ptr<Transformation> KeepOrForgetDungeon(Text left, Text now,
                                                      const std::shared_ptr<Transformation>& place);
  void DeleteLocationState(Text locationID);
  void MoveDropsToCampChest(Text locationID);
  bool ReturnToOwner(Text loid, const location::Drop& drop);
  void PutToAnyCampChest(const ItemsWithAmounts& items) const;
  void PutGuestItemsToCampChest(ItemsWithAmounts items) const;
  void ExitLocation(Text newLocation);
  void ReturnPotionsUsedAtBoss();
  void PrepareLocation(std::string enterID);
  void RepairStoredState();
  void UnloadLocation();
  void RepairState(location::LocationState& state) const;
  std::shared_ptr<location::LocationState> GetStateWithout(std::span<const std::string> excludedHeroes) const;
  void OnM2A_OpenLocation(const ev::M2A_OpenLocation& e);
  void OnM2A_LocationCompleted(const ev::M2A_LocationCompleted& e);

  // --- model/game_objects.cpp
  void Interact(Text heroID, Text loid);
  bool HasNeededItem(Text heroID, Text loid) const;
  void OnM2A_GameItemAdded(const ev::M2A_GameItemAdded& e);
  void OnM2A_GameItemDeleted(const ev::M2A_GameItemDeleted& e);
  void OnM2ATransform(const ev::M2A_Transform& e);
  void OnM2A_Activate(const ev::M2A_Activate& e);
  void OnM2M_Spawn(const ev::M2M_Spawn& e);
  void OnA2M_Interact(const ev::A2M_Interact& e);
  void OnM2M_InteractQuest(const ev::M2M_InteractQuest& e);
  void OnA2M_StopInteraction(const ev::A2M_StopInteraction& e);
  void OnM2A_Interacted(const ev::M2A_Interacted& e);
  void OnA2A_Dig(const ev::A2A_Dig&) {}  // the treasures have handlers for it

  // --- model/game_combat.cpp
  void GrantExperienceFor(Text victim);
  void ApplyDeathPenalty(const HeroData& data);
  void EndPowerUpAreasOf(Text heroID);
  void OnA2A_Hit(const ev::A2A_Hit& e);
  void OnA2A_Die(const ev::A2A_Die& e);
  void OnS2S_DeathShown(const ev::S2S_DeathShown& e);
  void OnM2A_Resurrected(const ev::M2A_Resurrected& e);
  void OnA2A_Heal(const ev::A2A_Heal& e);
  void OnA2AFreeze(const ev::A2A_Freeze& e);
  void OnA2APowerUpArea(const ev::A2A_PowerUpArea& e);
  void OnM2A_Exploded(const ev::M2A_Exploded& e);
  void M2A_EnemySetImmune(const ev::M2A_EnemySetImmune& e);

  // --- model/game_items.cpp
  void OnM2M_Drop(const ev::M2M_Drop& e);
  void OnA2O_ItemDropped(const ev::A2O_ItemDropped& e);
  bool HasRoomForDrop() const;
  void TakeBackUnsentDrops();
  void OnA2M_PickItem(const ev::A2M_PickItem& e);
  void OnM2P_ItemPicked(const ev::M2P_ItemPicked& e);
  void OnM2P_PutToBackpack(const ev::M2P_PutToBackpack& e);
  void OnM2P_TakeFromBackpack(const ev::M2P_TakeFromBackpack& e);
  void OnS2S_DropFromBackpack(const ev::S2S_DropFromBackpack& e);
  void OnS2S_UseItem(const ev::S2S_UseItem& e);
  void OnS2S_SwapBackpackSlots(const ev::S2S_SwapBackpackSlots& e);
  void OnS2S_SortBackpackSlots(const ev::S2S_SortBackpackSlots& e);
  void OnS2S_SetQuickPanelSlot(const ev::S2S_SetQuickPanelItem& e);
  void OnS2S_SetQuickPanelSkill(const ev::S2S_SetQuickPanelSkill& e);

  // --- model/game_equipment.cpp
  void OnS2S_EquipItem(const ev::S2S_EquipItem& e);
  void OnS2S_EquipFromBackpack(const ev::S2S_EquipFromBackpack& e);
  void OnS2S_UnequipItem(const ev::S2S_UnequipItem& e);
  void OnS2S_DropEquipped(const ev::S2S_DropEquipped& e);
  void OnA2O_ItemEquipped(const ev::A2O_ItemEquipped& e);

  // --- model/game_trade.cpp
  HeroData* FindLivingReceiver(const IEvent& e) const;
  void OnS2S_BuyItem(const ev::S2S_BuyItem& e);
  void OnS2S_SellItem(const ev::S2S_SellItem& e);
  void OnS2S_UpgradeItem(const ev::S2S_UpgradeItem& e);
  void OnA2A_ItemUpgraded(const ev::A2A_ItemUpgraded& e);

  // --- model/game_carrying.cpp
  const CarryRecord* FindCarryRecord(Text id) const;  // the entry in which `id` carries something or is carried
  void TakeToHand(CarryRecord carry);
  void ReleaseFromHand(CarryRecord carry);  // a trap goes back into the backpack
  bool TakeToHandFromBackpack(const ev::A2M_TakeToHandFromBackpack& e);
  void RemoveWallsOfAbsentGuests();
  void OnA2M_TakeToHand(const ev::A2M_TakeToHand& e);
  void OnA2M_TakeToHandFromBackpack(const ev::A2M_TakeToHandFromBackpack& e);
  void OnA2M_DropFromHand(const ev::A2M_DropFromHand& e);
  void OnA2M_PlaceFromHand(const ev::A2M_PlaceFromHand& e);

  // --- src/quests/game_quests.cpp
  void LoadQuests();
  void UpdateQuests(float dt);
  void StoreQuests() const;
  const std::string& questHeroID() const { return onDialog() ? m_currentDialogHeroID : firstHeroID(); }
  // For a quest item, the amount that the party has; for any other item, the hero's.
  int GetPartyAmount(Text heroID, Text itemID) const;
  void AddExperienceToAll(int amount) const;
  void OnM2A_AddQuestItem(const ev::M2A_AddQuestItem& e);
  void OnM2A_GiveQuestItem(const ev::M2A_GiveQuestItem& e);
  void OnM2A_TakeQuestItem(const ev::M2A_TakeQuestItem& e);
  void OnM2M_SetQuestVariable(const ev::M2M_SetQuestVariable& e);
  void OnM2M_QuestAddExperience(const ev::M2M_QuestAddExperience& e);
  void M2A_OnSecretFound(const ev::M2A_OnSecretFound& e);
  void OnM2M_StartDialog(const ev::M2M_StartDialog& e);
  void OnA2M_NextDialog(const ev::A2M_NextDialog& e);
  void OnM2A_DialogAvailable(const ev::M2A_DialogAvailable& e);
  void OnM2A_DialogSetSpeech(const ev::M2A_DialogSetSpeech& e);
  void OnM2A_DialogEnd(const ev::M2A_DialogEnd& e);
  void OnM2M_DialogGiveItem(const ev::M2M_DialogGiveItem& e);
  void OnM2M_DialogTakeItem(const ev::M2M_DialogTakeItem& e);
  void M2A_TaskGot(const ev::M2A_TaskGot& e);
  void M2A_TaskComplete(const ev::M2A_TaskComplete& e);
  void M2A_CloseTasks(const ev::M2A_CloseTasks& e);

  InitData m_initData;
  std::unique_ptr<SpawnManager> m_spawnManager;

  // Stored
  std::shared_ptr<DropManager> m_dropManager;
  std::shared_ptr<GameVariables> m_gameVariables;
  std::shared_ptr<Journal> m_journal;
  std::vector<std::string> m_questItems;
  GameDifficulty m_difficulty = GameDifficulty::None;
  int m_heroHeadIndex = 0;
  std::string m_currentLocationID, m_currentEnterID, m_currentLocationTorchID, m_previousLocationID;
  bool m_currentLocationEntered = false;
  // Whether the next load begins a new attempt at the location's fights: true after an arrival or a defeat, false when
  // a saved game is continued.
  bool m_isNewAttempt = false;
  rt::OrderedMap<std::string, HeroData::ItemAmounts> m_potionsUsedAtBoss;  // by hero id: drunk near a living boss
  std::shared_ptr<Transformation> m_currentLocationSavePos;
  std::vector<std::string> m_visitedLocations;  // in order, with repeats

  std::vector<SharedHero> m_heroes, m_localHeroes;
  std::vector<std::unique_ptr<HeroData>> m_heroesData;  // same order as m_heroes
  rt::OrderedMap<std::string, std::vector<std::string>> m_heroAtTorches;
  std::shared_ptr<FogOfWarData> m_fogOfWar;

  // While a location is loaded
  std::shared_ptr<location::Location> m_currentLocation;
  std::shared_ptr<questsystem::QuestSystem> m_questSystem;
  std::string m_currentDialogHeroID, m_currentDialogNpcID;
  std::vector<std::string> m_dialogChoices;  // on the master: the nodes with which the dialogue can go on now
  std::vector<CarryRecord> m_inHands;
  std::vector<AreaGrant> m_areaGrants;

  UnconfirmedDrops m_unconfirmedDrops;  // on a guest; outlast the location

  // Hero id -> unscaled time at which the guest was first missing.
  std::map<std::string, double, std::less<>> m_buildersAbsentSince;
  double m_nextWallCheck = 0;
};

}  // namespace rpg::game
