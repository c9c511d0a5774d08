// The network server's rooms, their list and their passwords.
//
// A password is never sent. The lobby shows its hash with salt 1, by which a joiner's own game rejects a wrong one. The
// joiner then proves to the relay that he knows it, with the hash with salt 2. No other player ever gets that.

#include <random>

#include "foundation/game_time.h"
#include "foundation/log.h"
#include "foundation/md5.h"
#include "foundation/random.h"
#include "game/verify_string.h"
#include "net/listed_game.h"
#include "runtime/core/text.h"

namespace rpg {

using rt::net::Failure, rt::net::Properties, rt::net::Read;

// Doesn't use the peer's random generator: games that were started with one seed must get different names.
static std::string NewRoomName(std::string_view playerID) {
  std::random_device randomDevice;
  return fmt::format("{}|{:06x}{:06x}", playerID, randomDevice() & 0xFFFFFF, randomDevice() & 0xFFFFFF);
}

static std::int32_t PackHeroLevels(std::span<const int> heroLevels) {
  std::uint32_t packed = 0;
  for (std::size_t i = 0; i < heroLevels.size() && i < 4; ++i) packed |= std::uint32_t(heroLevels[i]) << 8 * i;
  return std::int32_t(packed);
}

std::string NetServer::ComputeHash(std::string_view value, std::string_view salt) {
  return vald::crypto::MD5::Compute_Base64(std::string(value).append(salt));
}

// --- Creating --------------------------------------------------------------------------------------------------------

bool NetServer::CreateGame(std::string_view gameName, std::string_view password, game::GameDifficulty difficulty,
                           bool blockCrossplay, int heroLevel, bool friendlyKick, OnSuccessHandler onSuccess,
                           OnFailedHandler onFailed) {
  using vald::engine::Platform, vald::math::Random;
  if (!connected() || m_relay.room() || m_createGameParams || m_joinGameParams) return false;
  m_createGameParams = {std::move(onSuccess), std::move(onFailed)};
  UpdateCurrentGameParams(difficulty, {heroLevel});
  m_friendlyKick = friendlyKick;

  std::string pw, salt1, salt2, proof;
  if (!password.empty()) {
    salt1 = Random::Default.NextString(16);
    salt2 = Random::Default.NextString(16);
    pw = ComputeHash(password, salt1);
    proof = ComputeHash(password, salt2);
  }
  rt::net::RoomOptions options{.lobby = lobby(),
                               .maxPlayers = 4,
                               .properties = {{"C0", m_playerID},
                                              {"gn", std::string(gameName)},
                                              {"pn", playerName()},
                                              {"pw", pw},
                                              {"sl1", salt1},
                                              {"sl2", salt2},
                                              {"re", std::uint8_t(region())},
                                              {"pi", ping()},
                                              {"gd", std::uint8_t(difficulty)},
                                              {"hl", PackHeroLevels(m_heroLevels)},
                                              {"gv", m_gameVersion},
                                              {"platform", std::string(Platform::name())},
                                              {"snet", std::uint8_t(Platform::socialNetwork())},
                                              {"bcplay", blockCrossplay}},
                               .password = proof};
  for (const auto& property : options.properties) options.lobbyKeys.push_back(property.first);
  options.properties["fkick"] = friendlyKick;

  if (m_relay.CreateRoom(NewRoomName(m_playerID), std::move(options))) return true;
  m_createGameParams.reset();
  return false;
}

bool NetServer::CreateGameOffline() {
  return offlineMode() && m_relay.CreateRoom("offline");
}

void NetServer::OnCreateRoomFailed(const Failure& failure) {
  LogError("OnNetCreateRoomFailed", failure);
  OnFailed(m_createGameParams, failure);
}

// --- Joining ---------------------------------------------------------------------------------------------------------

const NetServer::Game* NetServer::FindGame(std::string_view gameID) const {
  auto found = std::ranges::find(m_games, gameID, &Game::gameID);
  return found == m_games.end() ? nullptr : found->get();
}

bool NetServer::CheckPassword(std::string_view gameID, std::string_view password) const {
  const Game* game = FindGame(gameID);
  return game && (!game->needPassword() || ComputeHash(password, game->salt1) == game->pw);
}

bool NetServer::JoinGame(std::string_view gameID, std::string_view password, OnSuccessHandler onSuccess,
                         OnFailedHandler onFailed) {
  if (!CheckPassword(gameID, password)) return false;
  const Game& game = *FindGame(gameID);
  return Join(gameID, game.needPassword() ? ComputeHash(password, game.salt2) : "",
              {std::move(onSuccess), std::move(onFailed)});
}

bool NetServer::JoinGameFromInvite(std::string_view gameID, OnSuccessHandler onSuccess, OnFailedHandler onFailed) {
  return Join(gameID, {}, {std::move(onSuccess), std::move(onFailed)});
}

bool NetServer::Join(std::string_view gameID, std::string proof, ActionParams params) {
  if (!connected() || m_relay.room() || m_joinGameParams) return false;
  if (!m_relay.JoinRoom(std::string(gameID), std::move(proof))) return false;
  m_joinGameParams = std::move(params);
  return true;
}

void NetServer::OnJoinedRoom() {
  m_isMaster = m_relay.isMaster();
  m_hadRoom = true;
  m_lastEventNumbers.clear();
  rt::net::Room room = *m_relay.room();  // a copy: a callback may leave the room
  OnSuccess(m_joinGameParams);
  onJoinedRoom();
  if (reportJoinedGame) reportJoinedGame(int(room.players.size()));
  OnRoomPropertiesChanged(room.properties);
}

void NetServer::OnJoinRoomFailed(const Failure& failure) {
  LogError("OnNetJoinRoomFailed", failure);
  OnFailed(m_joinGameParams, failure);
}

void NetServer::OnLeftRoom() {
  onLeftRoom();
  m_logger.LogWMN("");
}

// --- The others ------------------------------------------------------------------------------------------------------

void NetServer::OnPlayerJoined(const rt::net::Player& player) {
  m_eventNumbersAtJoin[player.actorID] = m_lastEventNumbers;
  gate.OnPlayerJoined(player.actorID);
  m_otherPlayers.push_back(player.actorID);
  rt::CatchAndLog("NetServer.onPlayerConnected", [&] { onPlayerConnected(player.actorID); });
}

void NetServer::OnPlayerLeft(int actorID) {
  rt::CatchAndLog("NetServer.onPlayerDisconnected", [&] { onPlayerDisconnected(actorID); });
  std::erase(m_otherPlayers, actorID);
  m_lastEventNumbers.erase(actorID);
  m_eventNumbersAtJoin.erase(actorID);
  gate.OnPlayerLeft(actorID);
}

void NetServer::OnMasterSwitched() {
  m_masterDisconnected = true;
  m_relay.CloseRoom();  // if this peer is the new master: nobody may join any more, since the game is over
  onMasterDisconnected();
}

// --- The list --------------------------------------------------------------------------------------------------------

void NetServer::OnRoomListUpdate() {
  m_logger.LogWMN(fmt::format("count={0}", m_relay.roomList().size()), "OnReceivedRoomListUpdate");
  m_games.clear();
  m_hasCurrentGames = true;
  for (const auto& room : m_relay.roomList()) {
    if (!Read<std::string>(room->properties, "gn")) continue;
    std::shared_ptr<Game> game = m_games.emplace_back(std::make_shared<Game>(*this, room));
    auto verify = [&](const std::string& name, std::string Game::*verified) {
      GameHelpers::VerifyString(name, std::string(rt::CountUtf16(name), '?'), [game, verified](std::string_view text) {
        (*game).*verified = text;
        game->onVerifiedNameChanged(*game);
      });
    };
    verify(game->gameName, &Game::verifiedGameName);
    verify(game->ownerName, &Game::verifiedOwnerName);
  }
  onGameListUpdated();
}

// --- Properties that change ------------------------------------------------------------------------------------------

void NetServer::UpdateCurrentGameParams(game::GameDifficulty difficulty, std::vector<int> heroLevels) {
  m_gameDifficulty = difficulty;
  m_heroLevels = std::move(heroLevels);
}

void NetServer::ManualUpdate() {
  double now = vald::GameTime::realTime();
  if (!m_isMaster || !m_relay.room() || now < m_lastRoomPingTime + ROOM_PROPERTIES_UPDATE_INTERVAL) return;
  m_lastRoomPingTime = now;
  m_relay.SetRoomProperties(
      {{"pi", ping()}, {"gd", std::uint8_t(m_gameDifficulty)}, {"hl", PackHeroLevels(m_heroLevels)}});
}

void NetServer::SetFriendlyKick(bool value) {
  if (m_isMaster && std::exchange(m_friendlyKick, value) != value) SetCustomRoomProperty("fkick", value);
}

void NetServer::OnRoomPropertiesChanged(const Properties& changes) {
  if (!m_isMaster) m_friendlyKick = Read<bool>(changes, "fkick").value_or(m_friendlyKick);
}

void NetServer::SetRoomCustomData(std::string text) {
  if (m_isMaster) SetCustomRoomProperty("data", std::move(text));
}

void NetServer::SetCustomRoomProperty(std::string_view name, rt::net::Property value) {
  if (name.empty() || !m_relay.room()) return;
  if (!m_relay.SetRoomProperties({{std::string(name), std::move(value)}}))
    m_logger.Error(fmt::format("the room's property '{}' is refused", name));
}

std::string NetServer::GetCustomData() const {
  return inGame() ? Read<std::string>(m_relay.room()->properties, "data").value_or("") : "";
}

std::optional<NetServer::GameData> NetServer::GetCurrentRoomGameData() const {
  if (!m_relay.room()) return {};
  return GameData{m_relay.room()->name, std::string(GetCurrentRegionName()), m_gameVersion};
}

}  // namespace rpg
