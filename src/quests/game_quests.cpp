// Quests: what their scripts can ask about the game, and what they can change in it.

#include "data/game_item_manager.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/interrupted_dialogs.h"
#include "game/journal.h"
#include "game/location/location.h"
#include "game/location/state_machines.h"
#include "game/location/targets.h"
#include "game/location/triggers.h"
#include "game/storage/interfaces.h"
#include "quests/nodes/effect_nodes.h"
#include "quests/nodes/task_nodes.h"
#include "quests/quest_system.h"

namespace rpg::game {

using gameitem::GameItemManager;
using questsystem::QuestSystem;
using questsystem::SecretFoundNode;
using questsystem::TaskNode;

namespace {

constexpr int kSecretExperience = 100;

bool IsWearing(const gameitem::Hero& hero, std::string_view itemID) {
  auto isIt = [&](const auto& worn) { return worn && worn->itemID() == itemID; };
  return isIt(hero.weapon()) || isIt(hero.hat()) || isIt(hero.shield()) || (!hero.hat() && itemID == "hat_hair");
}

// Null for any other node, and for a task outside a quest.
const TaskNode* FindTask(const QuestSystem* questSystem, std::string_view nodeID) {
  auto* task = questSystem ? dynamic_cast<TaskNode*>(questSystem->GetNodeInChildren(nodeID)) : nullptr;
  return task && task->quest() ? task : nullptr;
}

}  // namespace

// --- The quest graph

void Game::LoadQuests() {
  auto trigger = [this](Text loid) { return m_currentLocation->GetBehavior<location::Interactable_Trigger>(loid); };
  auto answers = std::make_shared<QuestSystem::Callbacks>();
  answers->gameMode = gameMode();
  answers->loadQuestCallback = [this](Text questID) {
    return m_initData.questProvider->Load<QuestSystem>(fmt::format("{0}.{1}", m_currentLocationID, questID));
  };
  answers->getVariable = [this](Text name) { return m_gameVariables->GetGlobalQuestVariable(name); };
  // During a dialogue, the amount that its hero has. Otherwise the largest amount of any hero: he can hand it in.
  answers->getItemAmount = [this](Text itemID) {
    if (onDialog()) return GetPartyAmount(m_currentDialogHeroID, itemID);
    int maxAmount = 0;
    for (auto& data : m_heroesData) maxAmount = std::max(maxAmount, GetPartyAmount(data->heroID, itemID));
    return maxAmount;
  };
  answers->isItemEquipped = [this](Text itemID) {
    return std::ranges::any_of(m_heroes, [&](const SharedHero& hero) {
      return (!onDialog() || hero->instanceID() == m_currentDialogHeroID) && IsWearing(*hero, itemID);
    });
  };
  answers->getSMState = [this](Text loid) {
    auto* machine = m_currentLocation->GetBehavior<location::Interactable_StateMachine>(loid);
    return machine ? machine->state() : std::string();
  };
  answers->inTrigger = [this, trigger](Text triggerID, Text objectID) {
    auto* zone = trigger(triggerID);
    if (!zone || objectID != "hero") return zone && zone->InTrigger(objectID);
    return std::ranges::any_of(m_heroesData, [&](auto& data) { return zone->InTrigger(data->heroID); });
  };
  answers->inTriggerItemType = [trigger](Text triggerID, Text itemID) {
    auto* zone = trigger(triggerID);
    return zone && zone->InTriggerItemType(itemID);
  };
  answers->inTriggerRegex = [trigger](Text triggerID, const QuestSystem::Callbacks::Pattern& pattern) {
    auto* zone = trigger(triggerID);
    return zone && pattern && zone->InTrigger(std::cref(pattern));
  };
  answers->isAlive = [this](Text loid) {
    if (auto* enemy = m_currentLocation->GetBehavior<location::Enemy>(loid)) return enemy->alive();
    auto* destructible = m_currentLocation->GetBehavior<location::HP>(loid);
    return destructible && destructible->alive();
  };
  answers->isInHand = [this](Text loid) { return IsInHand(loid); };
  answers->isInteracted = [this](Text loid) {
    auto* object = m_currentLocation->GetBehavior<location::Interactable>(loid);
    return object && object->interacted();
  };

  m_questSystem = m_initData.questProvider->Load<QuestSystem>(m_currentLocationID);
  if (!m_questSystem) m_questSystem = std::make_shared<QuestSystem>();
  auto state = m_initData.questStateProvider->Load<questsystem::QuestSystemState>(m_currentLocationID);
  m_questSystem->Init(master() || !multiplayer() ? state.get() : nullptr, std::move(answers));
}

void Game::UpdateQuests(float dt) {
  // Doesn't run a guest's quests: the master sends him their state (net/coop_tasks.h).
  const bool guest = multiplayer() && !master();
  if (m_questSystem && !guest) m_questSystem->Update(dt);
}

void Game::StoreQuests() const {
  // Keeps the saved quests while the script has a mistake: there is no graph then.
  if (!m_questSystem->nodes().empty() || !m_initData.questStateProvider->Exist(m_currentLocationID))
    m_initData.questStateProvider->Save(m_currentLocationID, m_questSystem->GetState());
}

int Game::CalculateFoundSecrets(QuestSystem* questSystem) {
  int found = 0;
  if (questSystem) questSystem->ForeachNode<SecretFoundNode>([&](SecretFoundNode& secret) { found += secret.found; });
  return found;
}

int Game::CalculateSecretCount(QuestSystem* questSystem) {
  int count = 0;
  if (questSystem) questSystem->ForeachNode<SecretFoundNode>([&](SecretFoundNode&) { ++count; });
  return count;
}

// --- Quest items

bool Game::HasQuestItem(Text itemID) const {
  return std::ranges::count(m_questItems, itemID) > 0;
}

bool Game::AddQuestItem(Text itemID) {
  if (!IsQuestItem(itemID) || HasQuestItem(itemID)) return false;
  m_questItems.emplace_back(itemID);
  return true;
}

bool Game::RemoveQuestItem(Text itemID) {
  // A copy: itemID may be the list's own string.
  return IsQuestItem(itemID) && std::erase(m_questItems, std::string(itemID)) > 0;
}

int Game::GetPartyAmount(Text heroID, Text itemID) const {
  return IsQuestItem(itemID) ? HasQuestItem(itemID) : m_initData.getItemAmount(heroID, itemID);
}

void Game::OnM2A_AddQuestItem(const ev::M2A_AddQuestItem& e) {
  AddQuestItem(e.data());
}

void Game::OnM2A_GiveQuestItem(const ev::M2A_GiveQuestItem& e) {
  if (AddQuestItem(e.data()) || !master()) return;
  ITransformation* place = GetHeroTransform(e.receiver());
  if (!place) place = GetHeroTransform(firstHeroID());
  if (place) DropGameItem(GameItemManager::CreateGameItem(e.data()), 1, place->position, DropType::Other);
}

void Game::OnM2A_TakeQuestItem(const ev::M2A_TakeQuestItem& e) {
  RemoveQuestItem(e.data());
}

// --- Variables and rewards

void Game::OnM2M_SetQuestVariable(const ev::M2M_SetQuestVariable& e) {
  if (!master()) return;
  m_gameVariables->SetGlobalQuestVariable(e->variable, e->value);
  if (e->variable == "gf_animal_head") TQEvents::SendM2A_UpdateHeroHead(e->value == "true" ? 1 : 0);
}

void Game::AddExperienceToAll(int amount) const {
  if (!master() || amount < 1) return;
  for (auto& data : m_heroesData) TQEvents::SendM2A_AddExperience(data->heroID, amount);
}

void Game::OnM2M_QuestAddExperience(const ev::M2M_QuestAddExperience& e) {
  AddExperienceToAll(experience().GetExperience(e.data()));
}

void Game::M2A_OnSecretFound(const ev::M2A_OnSecretFound&) {
  if (!onLocation()) return;
  int found = m_gameVariables->GetLevelFoundSecrets(m_currentLocationID);
  m_gameVariables->SetLevelFoundSecrets(m_currentLocationID, found + 1);
  AddExperienceToAll(kSecretExperience);
}

// --- The party's one dialogue

void Game::OnM2M_StartDialog(const ev::M2M_StartDialog& e) {
  if (!master() || onDialog() || !GetHero(e->heroID)) return;
  m_currentDialogHeroID = e->heroID;
  m_currentDialogNpcID = e->npcID;
  m_dialogChoices = {e->senderID};
  if (!IsLocalHero(e->heroID)) RecordStartedDialog(e->heroID, e->senderID);
  TQEvents::SendM2A_DialogStart(e.data());
}

void Game::OnA2M_NextDialog(const ev::A2M_NextDialog& e) {
  if (!onDialog() || e.data() != m_currentDialogHeroID || !std::ranges::count(m_dialogChoices, e.receiver())) return;
  m_dialogChoices.clear();  // otherwise a second answer would end the branch that the first one has started
  TQEvents::SendM2A_DialogNext(e.receiver());
}

void Game::OnM2A_DialogAvailable(const ev::M2A_DialogAvailable& e) {
  if (master() && e->available) RecordNextDialog(e.receiver(), e->nodeID);
}

void Game::OnM2A_DialogSetSpeech(const ev::M2A_DialogSetSpeech& e) {
  if (master() && e.receiver() == m_currentDialogNpcID) m_dialogChoices.push_back(e->senderID);
}

void Game::OnM2A_DialogEnd(const ev::M2A_DialogEnd& e) {
  const bool wasCut = e.data().empty();  // otherwise a node of the dialogue has ended it
  if (wasCut && master() && onDialog() && !IsLocalHero(m_currentDialogHeroID))
    RecordInterruptedDialog(m_currentDialogHeroID);
  m_currentDialogHeroID.clear();
}

void Game::OnM2M_DialogGiveItem(const ev::M2M_DialogGiveItem& e) {
  if (!onDialog()) return;
  if (IsQuestItem(e->itemID)) return TQEvents::SendM2A_GiveQuestItem(m_currentDialogHeroID, e->itemID);
  for (auto& data : m_heroesData) {
    SharedItem gift = GameItemManager::CreateGameItem(e->itemID);  // a separate instance for each hero
    if (!gift) return;
    TQEvents::SendM2P_PutToBackpack(data->heroID, TQEvents::PutToBackpackParams::Create(
                                                      gameitem::Hero::BackpackType::Backpack, gift, e->amount, false));
  }
}

void Game::OnM2M_DialogTakeItem(const ev::M2M_DialogTakeItem& e) {
  if (!onDialog()) return;
  TQEvents::SendM2P_TakeFromBackpack(
      m_currentDialogHeroID,
      {.type = gameitem::Hero::BackpackType::Backpack, .entityID = e->itemID, .amount = e->amount});
}

// --- The journal

void Game::M2A_TaskGot(const ev::M2A_TaskGot& e) {
  const TaskNode* task = FindTask(questSystem(), e.receiver());
  if (!task || task->quest()->notJournal) return;
  std::string npcID = m_initData.getIDFromAlias(task->quest()->npcToPassID);
  if (auto npc = m_journal->GetCreateLocation(m_currentLocationID)->GetCreateNPC(npcID))
    npc->AddTask(e.receiver(), npc->conversationCount() - 1, task->taskDescriptionID);
}

void Game::M2A_TaskComplete(const ev::M2A_TaskComplete& e) {
  const TaskNode* task = FindTask(questSystem(), e.receiver());
  if (!task) return;
  m_journal->SetTaskState(m_currentLocationID, m_initData.getIDFromAlias(task->quest()->npcToPassID), e.receiver(),
                          e.data().empty() ? Journal::Task::TaskState::Closed : Journal::Task::TaskState::Complete);
}

void Game::M2A_CloseTasks(const ev::M2A_CloseTasks& e) {
  if (!onLocation()) return;
  m_journal->SetAllTasksState(m_currentLocationID, m_initData.getIDFromAlias(e.data()),
                              Journal::Task::TaskState::Closed);
}

}  // namespace rpg::game
