#include "services/social/social.h"

#include <ranges>

#include "foundation/saves/games_service.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "quests/nodes/effect_nodes.h"
#include "quests/quest_system.h"
#include "shell/app.h"
#include "shell/saves/slot_backups.h"

namespace rpg {

using Type = Achievement::Type;
using game::DamageType;

namespace {

template <class T>
std::vector<T*> LoadAll(std::string_view folder) {
  std::vector<T*> assets;
  for (const std::string& path : rt::Resources::List(folder, rt::TypeOf<T>()))
    assets.push_back(rt::Resources::Load<T>(path));
  return assets;
}

// Empty if no location is loaded, or if it has no such object.
std::string ItemIDOf(std::string_view loid) {
  if (!App::game() || !App::game()->onLocation()) return {};
  auto item = App::game()->location()->GetGameItem<gameitem::GameItem>(loid);
  return item ? item->itemID() : "";
}

// Whether a quest of this location has such an effect with that id, e.g. one that gives that achievement.
template <class Effect>
bool HasQuestEffect(std::string Effect::*member, std::string_view id) {
  const questsystem::QuestSystem* quests = App::game() ? App::game()->questSystem() : nullptr;
  bool isDone = false;
  if (quests) quests->ForeachNode<Effect>([&](const Effect& node) { isDone = isDone || node.*member == id; });
  return isDone;
}

// Quests open locations; the world map opens Gloamfen once Aunt Bilge has fallen. A guest knows only from the host's
// variables whether she has: it may have been on an evening before he joined.
bool IsOpenedHere(std::string_view locationID) {
  const game::Game* game = App::game();
  if (!game || !game->currentLocationMap()) return HasQuestEffect(&questsystem::OpenLevelNode::levelID, locationID);
  return locationID == game::Game::gloamfenFirstLocationID &&
         game->gameVariables()->GetGlobalQuestVariable_Bool("goblin_boss_kill");
}

}  // namespace

std::vector<Achievement*> Social::LoadAchievements() {
  return LoadAll<Achievement>("Social/Achievements");
}

std::vector<vald::social::engine::Leaderboard*> Social::LoadLeaderboards() {
  return LoadAll<vald::social::engine::Leaderboard>("Social/Leaderboards");
}

void Social::Init(const rt::Value& param, const rt::Value& socialState, vald::social::Social::Handler onAuthenticated) {
  if (std::exchange(m_initialized, true)) return;
  std::vector<vald::social::IAchievementParams> achievements;
  for (const Achievement* asset : LoadAchievements()) {
    achievements.push_back(*asset);
    AchvData& data = m_achievements[asset->achievementType].emplace_back(AchvData{asset->gameID});
    for (auto piece : std::views::split(asset->stringParameter, ','))
      data.param.emplace_back(piece.begin(), piece.end());
  }
  std::vector<vald::social::ILeaderboardParams> leaderboards;
  for (const auto* asset : LoadLeaderboards()) leaderboards.push_back(*asset);

  m_social.Init(achievements, leaderboards, param, socialState);
  if (vald::GamesService::exists()) m_social.Authenticate(std::move(onAuthenticated));
  else if (onAuthenticated) onAuthenticated("no games service");
}

void Social::InitEvents() {
  m_hostSecretCount = 0;
  m_completedByHost = false;
  game::GameEvents::Subscribe<&Social::OnDead, &Social::OnInteracted, &Social::OnSecret, &Social::OnLocationOpen,
                              &Social::OnLocationComplete, &Social::OnCompleteAchievement>(this);
}

rt::Value Social::GetState() {
  m_hasNews = false;
  return m_social.GetState();
}

// --- Progress

bool Social::IsAchievementComplete(std::string_view id) const {
  const auto* record = m_social.GetAchivement(id);
  return record && record->achieved();
}

const std::vector<Social::AchvData>& Social::GetAchievements(Type type) const {
  static const std::vector<AchvData> EMPTY_ACHIEVEMENTS;
  const auto* list = m_achievements.Get(type);
  return list ? *list : EMPTY_ACHIEVEMENTS;
}

void Social::ProgressAchievement(std::string_view achievementID) {
  bool wasComplete = IsAchievementComplete(achievementID);
  m_social.AddAchievementProgress(achievementID, 1);
  App::CountAchievementStep(achievementID);
  // Saves the achievements at once, so that they agree with the slot's steps in every file.
  App::dataProvider().Save(App::SOCIAL_SUBPATH, rt::Value(m_social.GetState()));
  if (wasComplete || !IsAchievementComplete(achievementID)) return;
  m_hasNews = true;
  onAchievementUnlocked(std::string(achievementID));
}

void Social::ProgressAchievement(Type type) {
  for (const AchvData& data : GetAchievements(type))
    if (data.param.empty()) ProgressAchievement(data.id);
}

void Social::ProgressAchievement(Type type, const Parameters& param) {
  for (const AchvData& data : GetAchievements(type))
    if (std::ranges::find_first_of(data.param, param) != data.param.end()) ProgressAchievement(data.id);
}

void Social::SendSurvivalScores(std::string_view leaderboardID, int score) {
  if (const auto* board = GetLeaderboard(leaderboardID); board && score > board->value) m_hasNews = true;
  m_social.SetLeaderboardScore(leaderboardID, score);
}

// --- Events

void Social::OnDead(const ev::S2S_Dead& e) {
  DamageType cause = e.data();
  if (App::game() && !e.receiver().empty() && e.receiver() == App::game()->firstHeroID()) {
    for (const AchvData& data : GetAchievements(Type::HeroDeath)) ProgressAchievement(data.id);
    if (cause == DamageType::Drown) ProgressAchievement(Type::HeroDeathDrown);
    if (cause == DamageType::Fall) ProgressAchievement(Type::HeroDeathFall);
    if (cause == DamageType::Poison) ProgressAchievement(Type::HeroDeathPoison);
  }

  std::string itemID = ItemIDOf(e.receiver());
  if (itemID.empty()) return;
  ProgressAchievement(Type::Kill, {itemID});
  if (cause != DamageType::Explosion) return;
  ProgressAchievement(Type::KillExplosion, {itemID});
  ProgressAchievement(Type::KillExplosion);
}

void Social::OnInteracted(const ev::M2A_Interacted& e) {
  std::string itemID = ItemIDOf(e.receiver());
  if (!itemID.empty() && App::game()->IsLocalHero(e.data())) ProgressAchievement(Type::Interact, {itemID});
}

// The host of an online game can send this event any number of times: only as many count as the location has secrets.
void Social::OnSecret(const ev::M2A_OnSecretFound& e) {
  if (e.senderID() != 0 && ++m_hostSecretCount > game::Game::CalculateSecretCount(App::game()->questSystem())) return;
  ProgressAchievement(Type::FindSecret);
}

// Counts only locations that can have been opened here: the host of an online game can send any.
void Social::OnLocationOpen(const ev::M2A_OpenLocation& e) {
  if (e.senderID() != 0 && !IsOpenedHere(e.data())) return;
  if (e.data().empty()) ProgressAchievement(Type::OpenLocation);
  else ProgressAchievement(Type::OpenLocation, {e.data()});
}

void Social::OnLocationComplete(const ev::M2A_LocationCompleted& e) {
  if (e.senderID() != 0 && (e.data() != App::game()->currentLocationID() || std::exchange(m_completedByHost, true)))
    return;
  Parameters param{e.data()};
  if (game::Game::IsRandomLevel(e.data()) && game::Game::IsDungeonLevel(e.data())) param.push_back("dungeon");
  ProgressAchievement(Type::CompleteLocation, param);
}

void Social::OnCompleteAchievement(const ev::M2A_CompleteAchievement& e) {
  if (e.senderID() == 0 || HasQuestEffect(&questsystem::CompleteAchievementNode::achievementID, e.data()))
    ProgressAchievement(e.data());
}

void Social::OnBuyItem(const ev::S2S_ItemBought& e) {
  ProgressAchievement(Type::Buy, {e->gameItem ? e->gameItem->itemID() : e->entityID});
}

}  // namespace rpg
