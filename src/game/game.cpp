#include "game/game.h"

#include "data/plain_items.h"
#include "foundation/log.h"
#include "game/drop_manager.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/journal.h"
#include "game/location/location.h"
#include "game/spawn_manager.h"

RT_DESCRIBE(rpg::game::Game) {
  type.stored("dropManager", &Game::m_dropManager)
      .stored("gameVariables", &Game::m_gameVariables)
      .stored("questItems", &Game::m_questItems)
      .stored("currentLocationID", &Game::m_currentLocationID)
      .stored("currentEnterID", &Game::m_currentEnterID)
      .stored("currentLocationEntered", &Game::m_currentLocationEntered)
      .stored("newTry", &Game::m_isNewAttempt)
      .stored("drunkAtBoss", &Game::m_potionsUsedAtBoss, {})
      .stored("currentLocationSavePos", &Game::m_currentLocationSavePos)
      .stored("currentLocationTorchID", &Game::m_currentLocationTorchID)
      .stored("previousLocationID", &Game::m_previousLocationID)
      .stored("visitedLocations", &Game::m_visitedLocations)
      .stored("journal", &Game::m_journal)
      .stored("difficulty", &Game::m_difficulty)
      .stored("lastTipNumber", &Game::lastTipNumber)
      .stored("heroHeadIndex", &Game::m_heroHeadIndex);
}

namespace rpg::game {

constexpr float kFallDeathHeight = -5;  // metres

// --- Creation

Game::Game() = default;
Game::~Game() = default;

void Game::Init(InitData data) {
  m_initData = std::move(data);
  if (!m_initData.master) m_potionsUsedAtBoss.clear();  // otherwise the master's data could give a guest any items
  m_spawnManager = std::make_unique<SpawnManager>(*m_initData.spawnData);
  if (!m_gameVariables) m_gameVariables = std::make_shared<GameVariables>();
  if (!m_dropManager) m_dropManager = std::make_shared<DropManager>();
  if (!m_journal) m_journal = std::make_shared<Journal>();
  if (m_difficulty == GameDifficulty::None) m_difficulty = GameDifficulty::Normal;
  m_dropManager->Init(GameParamManager::GetDropItems(), GameParamManager::GetDrops());
  UpdateDifficulty();
  InitEvents();
}

void Game::InitEvents() {
  // clang-format off
  GameEvents::Subscribe<
      &Game::OnS2S_UpgradeHeroSkill, &Game::OnS2S_UseHeroPoint, &Game::OnM2A_AddExperience, &Game::OnM2A_UpdateHeroHead,

      &Game::OnM2A_OpenLocation, &Game::OnM2A_LocationCompleted,

      &Game::OnM2A_GameItemAdded, &Game::OnM2A_GameItemDeleted, &Game::OnM2ATransform, &Game::OnM2A_Activate,
      &Game::OnM2M_Spawn, &Game::OnA2M_Interact, &Game::OnM2M_InteractQuest, &Game::OnA2M_StopInteraction,
      &Game::OnM2A_Interacted, &Game::OnA2A_Dig,

      &Game::OnA2A_Hit, &Game::OnA2A_Die, &Game::OnS2S_DeathShown, &Game::OnM2A_Resurrected, &Game::OnA2A_Heal,
      &Game::OnA2AFreeze, &Game::OnA2APowerUpArea, &Game::OnM2A_Exploded, &Game::M2A_EnemySetImmune,

      &Game::OnM2M_Drop, &Game::OnA2O_ItemDropped, &Game::OnA2M_PickItem, &Game::OnM2P_ItemPicked,
      &Game::OnM2P_PutToBackpack, &Game::OnM2P_TakeFromBackpack, &Game::OnS2S_DropFromBackpack, &Game::OnS2S_UseItem,
      &Game::OnS2S_SwapBackpackSlots, &Game::OnS2S_SortBackpackSlots, &Game::OnS2S_SetQuickPanelSlot,
      &Game::OnS2S_SetQuickPanelSkill,

      &Game::OnS2S_EquipItem, &Game::OnS2S_EquipFromBackpack, &Game::OnS2S_UnequipItem, &Game::OnS2S_DropEquipped,
      &Game::OnA2O_ItemEquipped,

      &Game::OnS2S_BuyItem, &Game::OnS2S_SellItem, &Game::OnS2S_UpgradeItem, &Game::OnA2A_ItemUpgraded,

      &Game::OnA2M_TakeToHand, &Game::OnA2M_TakeToHandFromBackpack, &Game::OnA2M_DropFromHand,
      &Game::OnA2M_PlaceFromHand,

      &Game::OnM2A_AddQuestItem, &Game::OnM2A_GiveQuestItem, &Game::OnM2A_TakeQuestItem, &Game::OnM2M_SetQuestVariable,
      &Game::OnM2M_QuestAddExperience, &Game::M2A_OnSecretFound, &Game::OnM2M_StartDialog, &Game::OnA2M_NextDialog,
      &Game::OnM2A_DialogAvailable, &Game::OnM2A_DialogSetSpeech, &Game::OnM2A_DialogEnd, &Game::OnM2M_DialogGiveItem,
      &Game::OnM2M_DialogTakeItem, &Game::M2A_TaskGot, &Game::M2A_TaskComplete, &Game::M2A_CloseTasks>(this);
  // clang-format on
}

// --- Difficulty and progress

void Game::SetDifficulty(GameDifficulty newDifficulty) {
  if (newDifficulty == GameDifficulty::None || newDifficulty == m_difficulty) return;
  m_difficulty = newDifficulty;
  UpdateDifficulty();
}

void Game::UpdateDifficulty() {
  IGameDifficulty& params = difficultyParams();
  gameitem::Enemy::SetHealthMultilier(params.enemyHealthMultiplier * params.GetCoopEnemyHealthMultiplier(heroCount()));
  gameitem::Enemy::SetDamageMultilier(params.enemyDamageMultiplier * params.GetCoopEnemyDamageMultiplier(heroCount()));
  gameitem::Enemy::SetHeroCount(heroCount());
  gameitem::Pet::SetHealthMultiplier(1);
  gameitem::Pet::SetDamageMultiplier(1);
  gameitem::Item::SetHealMultiplier(params.healerMultiplier);
  Price::SetPriceMultiplier(params.priceMultiplier);
  Drop::SetCrystalDropMultiplier(params.GetCoopCrystalDropMultiplier(heroCount()));
}

void Game::SetGameVariables(std::shared_ptr<GameVariables> gv) {
  if (gv) m_gameVariables = std::move(gv);
}

bool Game::CanGoTo(Text hubID) const {
  return m_gameVariables->IsLevelOpen(hubID) && HasLocationSave(hubID);
}

// --- The step

void Game::Update(float dt) {
  UpdateQuests(dt);
  if (m_currentLocation) m_currentLocation->Update(dt);
  if (dt > 0) {
    KillFallenHeroes();
    RemoveWallsOfAbsentGuests();
    for (auto& data : m_heroesData)
      if (couch() && data->deathShown &&
          std::ranges::any_of(m_heroAtTorches, [this](auto& torch) { return IsAnyHeroAtTorch(torch.first); }))
        ResurrectHero(data->heroID);
    HealInAreas(dt);
  }
  GameEvents::SendAllEvents();
}

// Sends the healing of areas in portions: an event in every frame would exceed the other peers' rate limit.
void Game::HealInAreas(float dt) {
  constexpr float kInterval = 0.2f;  // seconds
  for (auto& data : m_heroesData) {
    const float perSecond = data->local && data->hero->alive() ? data->hero->GetHealPowerUpValue() : 0;
    data->sinceHeal += dt;
    data->unsentHeal += std::max(perSecond, 0.0f) * dt;
    // A hero who leaves the area gets the rest at once.
    if (data->unsentHeal <= 0 || (perSecond > 0 && data->sinceHeal < kInterval)) continue;
    data->sinceHeal = 0;
    TQEvents::SendA2A_Heal(data->heroID, {.value = std::exchange(data->unsentHeal, 0.0f)});
  }
}

void Game::KillFallenHeroes() {
  if (!m_currentLocation || !(m_currentLocation->deathOnFall || currentLocationRandom())) return;
  for (auto& data : m_heroesData) {
    ITransformation* place = data->local && !data->onFallDeath ? GetHeroTransform(data->heroID) : nullptr;
    if (!place || place->position.y > kFallDeathHeight) continue;
    data->onFallDeath = true;
    TQEvents::SendA2A_Die(data->heroID, DamageType::Fall);
  }
}

// --- Invalid events

void Game::LogRefusedEvent(const IEvent& e, Text reason) {
  vald::LOG::Warning(fmt::format("Game: refused {0} of player {1}: {2}", e.ToString(), e.senderID(), reason));
}

Game::HeroData* Game::FindLocalReceiver(const IEvent& e) const {
  if (IsLocalHero(e.receiver())) return GetHeroData(e.receiver());
  LogRefusedEvent(e, "no hero of this device");
  return nullptr;
}

}  // namespace rpg::game
