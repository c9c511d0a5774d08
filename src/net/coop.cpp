// The online game's life cycle, its players, and the state that they send each other.

#include "net/coop.h"

#include "data/localization.h"
#include "foundation/log.h"
#include "foundation/record_json.h"
#include "game/events/all_events.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "net/coop_objects.h"
#include "net/coop_pass.h"
#include "net/coop_tasks.h"
#include "net/coop_views.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "shell/app.h"
#include "shell/client_events.h"

namespace rpg {

using game::TQEventType;

Coop::Coop()
    : m_streamBuffer(NetServer::kMaxEventSize),
      m_objects(std::make_unique<CoopObjects>()),
      m_tasks(std::make_unique<CoopTasks>()) {}

Coop::~Coop() = default;

void Coop::Init(NetServer& server, SharedHero hero) {
  m_server = &server;
  m_isMaster = server.isMaster();
  m_masterID = server.masterID();
  server.gate.OnGameStarted(m_masterID);
  m_player = &AddPlayer(server.netPlayer(), hero, 0);
  m_views = std::make_shared<CoopViews>(*this, server);
  if (m_isMaster) return;
  if (std::string secret = CoopPass::Find(server.relay().room()->name, hero->instanceID()); !secret.empty()) {
    ByteStreamBuffer& out = NewPayload();
    out.WriteString(hero->instanceID());
    out.WriteString(CoopPass::ProofOf(secret));
    Send(Events::ComeBack, Payload(), m_masterID);
  }
  RequestAdmission();
}

void Coop::Destroy() {
  m_views->Destroy();
}

void Coop::InitEvents() {
  using enum TQEventType;
  game::GameEvents::SubscribeForEvent(M2A_Transform, this, [](Coop& me, const game::IEvent& e) {
    const Player* player = me.GetPlayerInt(e.receiver());
    const auto place = ev::M2A_Transform(e).data();
    if (player && place && me.m_server) me.m_server->gate.OnHeroPlaced(*player, place->position.asVector());
  });
  if (!m_isMaster) return m_views->InitEvents();
  game::GameEvents::SubscribeForEvent(M2A_DroppedFromHand, this, [](Coop& me, const game::IEvent& e) {
    me.OnThingThrown(e.receiver(), ev::M2A_DroppedFromHand(e).data());
  });
  game::GameEvents::SubscribeForEvent(S2S_ItemDropped, this,
                                      [](Coop& me, const game::IEvent& e) { me.OnItemDropped(e.receiver()); });
  game::GameEvents::SubscribeForEvent({M2A_DialogStart, M2A_DialogSetSpeech, M2A_DialogNext, M2A_DialogEnd,
                                       M2A_DialogAvailable, M2A_DialogNeedTalk, M2A_DialogSetGiveItem},
                                      this, [](Coop& me, const game::IEvent& e) { me.OnDialogEvent(e); });
}

void Coop::ClearLocationData() {
  m_views->Clear();
  m_objects->Clear();
  m_tasks->Clear();
  m_dialogEvents.clear();
  m_drops.Clear();
  onMapEvent = {};
  m_loadLevelData = {};
}

void Coop::ManualUpdate() {
  if (!m_server || m_isLeaving) return;
  if (m_isMaster) UpdateMaster();
  else UpdateNonMaster();
  ApplyReceivedHealth();
  m_views->Update();
}

// --- The players

std::vector<const Coop::IPlayer*> Coop::players() const {
  std::vector<const IPlayer*> all;
  for (auto& player : m_players) all.push_back(player.get());
  return all;
}

Coop::Player* Coop::GetPlayerInt(int playerID) const {
  auto found = std::ranges::find(m_players, playerID, &Player::playerID);
  return found == m_players.end() ? nullptr : found->get();
}

Coop::Player* Coop::GetPlayerInt(std::string_view heroID) const {
  auto found = std::ranges::find_if(m_players, [&](auto& player) { return player->hero->instanceID() == heroID; });
  return found == m_players.end() ? nullptr : found->get();
}

const Coop::IPlayer* Coop::GetPlayer(std::string_view heroID) const {
  return GetPlayerInt(heroID);
}

const Coop::IPlayer* Coop::GetPlayer(int playerID) const {
  return GetPlayerInt(playerID);
}

const Coop::IPlayer* Coop::GetMasterPlayer() const {
  return m_server ? GetPlayerInt(m_server->masterID()) : nullptr;
}

std::string Coop::GetPlayerName(std::string_view) {
  return Localization::heroName();
}

// True also when the connection to the master is lost: the loading screen must not wait for it, since only the level
// reports the loss.
bool Coop::masterReady() const {
  const IPlayer* master = GetMasterPlayer();
  return (master && master->ready) || !m_server || !m_server->inGame();
}

bool Coop::allPlayersReady() const {
  return std::ranges::all_of(m_players, &Player::ready);
}

double Coop::SecondsWaitedFor(const IPlayer& player) const {
  if (player.ready || !onLevel() || App::game()->currentLocationMap()) return 0;
  return std::max(0.0, rt::Clock::current().unscaledTime - std::max(player.joinedAt, m_sceneReachedAt));
}

Coop::Player& Coop::AddPlayer(const rt::net::Player& netPlayer, SharedHero hero, int coopID) {
  return *m_players.emplace_back(std::make_unique<Player>(netPlayer, std::move(hero), coopID));
}

void Coop::RemovePlayer(int playerID) {
  Player* player = GetPlayerInt(playerID);
  if (!player || player == m_player || !App::game()) return;
  if (CoopAdmission::Hero* admitted = m_admission.FindHero(player->hero->instanceID())) {
    // While the party loads a location, the gate still has the player's place in the last one.
    game::ITransformation* shown = onLevel() ? App::game()->GetHeroTransform(admitted->heroID) : nullptr;
    admitted->place = shown && player->hero->alive() ? shown->Clone() : nullptr;
    if (admitted->place) admitted->place->position = game::Position(*m_server->gate.VerifiedPlaceOf(*player));
  }
  if (const std::string held = App::game()->InHand(player->hero->instanceID()); m_isMaster && !held.empty())
    OnThingThrown(player->hero->instanceID(), held);
  m_drops.OnGuestLeft(player->hero->instanceID());
  App::game()->RemoveHero(player->hero);
  if (m_isMaster) m_views->ForgetID(player->hero->instanceID());
  App::game()->UpdateDifficulty();
  // Destroys the effects that the player has created: the next player with this co-op index numbers his from the start
  // again.
  m_objects->DestroyAllOf(player->coopID);
  std::erase_if(m_players, [&](auto& other) { return other.get() == player; });
  m_server->gate.OnPlayerRemoved(playerID);
  if (m_isMaster) ClientEvents::SendEvent("notification", Localization::GetUIText("notif_monsters_down"));
}

void Coop::ResetPlayersStates() {
  for (auto& player : m_players) {
    player->inPreviousScene |= player->ready;
    player->ready = player->agreedToExit = player->hasCaughtUp = false;
    player->onUI = OnUIType::None;
  }
}

// --- Their flags

void Coop::OnReadyToPlay() {
  m_player->inPreviousScene = false;
  Send(Events::ReadyToPlay, m_player->playerID);
}

void Coop::OnSceneReached() {
  m_sceneReachedAt = rt::Clock::current().unscaledTime;
  m_pauseOpen = false;
}

void Coop::OnReadyToPlayEvent(const NetEvent& e) {
  Player* player = FindPlayerConcerned(e, e.Get<int>());
  if (!player) return;
  player->ready = true;
  player->inPreviousScene = false;
  m_views->Activate(player->hero->instanceID());
  if (m_isMaster && player != m_player && onLevel() && !std::exchange(player->hasCaughtUp, true)) {
    SendTasks(player->playerID);
    if (const auto& seen = App::game()->fogOfWar())  // null on the world map
      Send(Events::SeenMap, vald::ToJSON(seen), player->playerID);
  }
  if (player != m_player) SendMissedState(player->playerID);
  onPlayerReady(*player);
  if (std::exchange(m_heroAdded, false))
    ClientEvents::SendEvent("notification", Localization::GetUIText("notif_monsters_up"));
}

// Sends this player's flags and equipment to a player who has just finished loading, and so has missed them.
void Coop::SendMissedState(int playerID) {
  if (m_player->agreedToExit) Send(Events::AgreeToExit, true, playerID);
  if (m_player->onUI != OnUIType::None) Send(Events::OnUI, int(m_player->onUI), playerID);

  const gameitem::Hero& hero = *m_player->hero;
  auto wears = [&](const auto& worn, std::string_view bare) {
    game::TQEvents::SendA2O_ItemEquipped(hero.instanceID(), worn ? worn->itemID() : bare);
  };
  if (hero.weapon()) wears(hero.weapon(), {});
  wears(hero.hat(), gameitem::Hero::UNEQUIPPED_HAT_ITEMID);
  wears(hero.shield(), gameitem::Hero::UNEQUIPPED_SHIELD_ITEMID);
}

void Coop::AgreeToExit(bool agree) {
  if (std::exchange(m_player->agreedToExit, agree) != agree) Send(Events::AgreeToExit, agree);
}

void Coop::OnAgreeToExit(const NetEvent& e) {
  GetPlayerInt(e.senderID)->agreedToExit = e.Get<bool>();
}

void Coop::SetOnUI(OnUIType onUI) {
  if (std::exchange(m_player->onUI, onUI) != onUI) Send(Events::OnUI, int(onUI));
}

void Coop::OnOnUI(const NetEvent& e) {
  auto onUI = OnUIType(e.Get<int>());
  if (onUI < OnUIType::None || onUI > OnUIType::OnDialog) throw std::runtime_error("no such screen");
  GetPlayerInt(e.senderID)->onUI = onUI;
}

void Coop::SendRestart() {
  Send(Events::Restart, {});
}

void Coop::SendPlayerPlatform(const Player& about, int playerID) {
  ByteStreamBuffer& out = NewPayload();
  out.WriteInt(about.playerID);
  out.WriteString(about.platform);
  out.WriteInt(int(about.socialNetwork));
  Send(Events::PlayerPlatform, Payload(), playerID);
}

void Coop::OnPlayerPlatform(const NetEvent& e) {
  ByteStreamBuffer in(e.Get<vald::Bytes>());
  Player* player = FindPlayerConcerned(e, in.ReadInt());
  std::string platform = in.ReadString();
  int socialNetwork = in.ReadInt();
  if (!player || player == m_player) return;
  if (platform.size() > rt::net::kMaxTextSize) throw std::runtime_error("the name of the platform is too long");
  player->platform = std::move(platform);
  player->socialNetwork = vald::SocialNetworkType(socialNetwork);
  if (!m_isMaster || std::exchange(player->isPlatformForwarded, true)) return;
  for (auto& other : m_players)
    if (other.get() != player && other.get() != m_player) SendPlayerPlatform(*player, other->playerID);
}

// --- Their values

void Coop::SendChangedHeroParams() {
  if (!m_player) return;
  const gameitem::Hero& hero = *m_player->hero;
  if (hero.uiHealth() != m_player->GetItemAmount(Player::HEALTH_PARAM) ||
      hero.maxHealth() != m_player->GetItemAmount(Player::MAX_HEALTH_PARAM)) {
    m_player->ResetHero(m_player->hero);
    ByteStreamBuffer& out = NewPayload();
    out.WriteInt(m_player->playerID);
    for (std::string_view key : {Player::HEALTH_PARAM, Player::MAX_HEALTH_PARAM}) {
      out.WriteString(key);
      out.WriteInt(m_player->GetItemAmount(key));
    }
    Send(Events::PlayerParams, Payload());
  }
  if (m_isMaster) SendTasks();
  else SendChangedBackpack();
}

// The master needs to know what is in each backpack, for doors that need a key and for quests.
void Coop::SendChangedBackpack() {
  game::IBackpack& backpack = m_player->hero->backpack();
  std::vector<std::pair<std::string, int>> changes;
  auto compare = [&](const std::string& key) {
    int total = backpack.GetAmount(key);
    if (total != m_player->GetItemAmount(key) && !std::ranges::count(changes, std::pair(key, total)))
      changes.emplace_back(key, total);
  };
  for (game::IBackpackSlot& slot : backpack.slots())
    if (!slot.empty()) compare(slot.item()->instanceID());
  for (auto& [key, amount] : m_player->params)
    if (key != Player::HEALTH_PARAM && key != Player::MAX_HEALTH_PARAM) compare(key);
  if (changes.empty()) return;

  ByteStreamBuffer& out = NewPayload();
  out.WriteInt(m_player->playerID);
  for (auto& [key, total] : changes) {
    m_player->SetParam(key, total);
    out.WriteString(key);
    if (total < 256) out.WriteByte(std::uint8_t(total));
    else out.WriteInt(total);
  }
  Send(Events::PlayerParams, Payload(), m_masterID);
}

void Coop::OnPlayerParams(const NetEvent& e) {
  constexpr std::size_t kMaxParams = 2000, kMaxKeySize = 200;  // more than any backpack has
  ByteStreamBuffer in(e.Get<vald::Bytes>());
  if (in.ReadInt() != e.senderID) throw std::runtime_error("these parameters belong to another player");
  Player& player = *GetPlayerInt(e.senderID);
  while (!in.end()) {
    std::string key = in.ReadString();
    rt::Value value = in.ReadObject();
    if (key.size() > kMaxKeySize || (player.params.size() >= kMaxParams && !player.params.contains(key)))
      throw std::runtime_error("too many parameters, or too long a name");
    if (auto* number = value.GetIf<std::int32_t>()) player.SetParam(key, *number);
    else if (auto* byte = value.GetIf<std::uint8_t>()) player.SetParam(key, *byte);
    else
      vald::LOG::ErrorF("Coop.ProcessEvent invalid parameter type={0} event={1}", ByteStream::TypeName(value),
                        e.eventCode);
  }
}

// Corrects the health of the other players' heroes. A hit that was blocked on their own peer may hurt them here, where
// the shield goes up later.
void Coop::ApplyReceivedHealth() {
  for (auto& player : m_players) {
    gameitem::Hero& hero = *player->hero;
    const int received = player->health();
    if (player.get() == m_player || !hero.alive() || received < 1)
      continue;  // deaths and revivals have their own events
    // A higher maximum means that the hero has spent a point on health; or has reached a new level, if that event is
    // still queued.
    if (hero.maxHealth() < player->maxHealth() && game::GameEvents::idle())
      hero.UsePoint(gameitem::Hero::PointType::Health);
    if (hero.uiHealth() != received) hero.SetHealth(float(received));
  }
}

// --- Views and effects

void Coop::InitGameItemObject(ICoopObject& gio) {
  m_views->InitGameItemObject(gio);
}

void Coop::DeinitGameItemObject(ICoopObject& gio) {
  m_views->DeinitGameItemObject(gio);
}

bool Coop::AddNetView_Transform(std::string_view id, rt::SceneObject* go, float) {
  return !id.empty() && go && m_views->AddNetView_Transform(id, *go);
}

void Coop::TransferOwnership(std::string_view loid, std::string_view toHeroID) {
  if (const IPlayer* player = GetPlayer(toHeroID)) m_views->TransferOwnership(loid, player->playerID);
}

int Coop::SendCreateGameObject(std::string_view path, rt::Vec3 position, rt::Quat rotation) {
  if (path.empty()) return INVALID_GAMEOBJECT_ID;
  int id = m_objects->GenerateGameObjectID(m_player->coopID);
  ByteStreamBuffer& out = NewPayload();
  out.WriteString(path);
  out.WriteInt(id);
  out.WritePosition(game::Position(position));
  out.WriteRotation(game::Rotation(rotation));
  Send(Events::CreateGameObject, Payload());
  return id;
}

void Coop::SendGameObjectMessage(int id, std::string_view message, const rt::Value& param) {
  if (id == INVALID_GAMEOBJECT_ID || message.empty()) return;
  ByteStreamBuffer& out = NewPayload();
  out.WriteInt(id);
  out.WriteString(message);
  out.WriteObject(param);
  Send(Events::GameObjectMessage, Payload());
}

void Coop::SendDestroyGameObject(int id) {
  if (id == INVALID_GAMEOBJECT_ID) return;
  Send(Events::DestroyGameObject, id);
  m_objects->Forget(id);
}

}  // namespace rpg
