// The network server's connection, its regions and its errors.

#include "net/net_server.h"

#include "foundation/log.h"
#include "foundation/thread_helper.h"
#include "runtime/net/views.h"
#include "runtime/scene/world.h"
#include "shell/build_settings.h"

RT_DESCRIBE(rpg::NetServer) {}

namespace rpg {

using rt::net::Address, rt::net::Cause, rt::net::Failure, rt::net::RelayClient;
using enum CloudRegionCode;

const vald::Logger NetServer::m_logger("NetServer");

void NetServer::OnCreate() {
  rt::World& world = rt::World::current();
  world.KeepAlive(object());
  // Receives at the start of a frame, so that its steps handle what has arrived, and sends at its end, before the
  // drawing.
  world.RegisterStep(rt::World::Stage::Devices, [me = rt::Ref(this)] {
    if (me) me->Service();
  });
  world.RegisterStep(rt::World::Stage::EndOfFrame, [me = rt::Ref(this)] {
    if (me) me->m_relay.Flush();
  });
}

void NetServer::Init(std::string gameVersion) {
  using vald::engine::Platform;
  m_gameVersion = std::move(gameVersion);
  m_isMaster = true;
  m_relay.SetPlayerProperties(
      {{"platform", std::string(Platform::name())}, {"snet", std::uint8_t(Platform::socialNetwork())}});
}

void NetServer::SetPlayerName(std::string name) {
  if (!m_relay.SetPlayerName(std::move(name))) m_logger.Error("the player's name is too long");
}

void NetServer::Service() {
  m_receivedEvents.insert(m_receivedEvents.begin(), std::move_iterator(m_postponedEvents.begin()),
                          std::move_iterator(m_postponedEvents.end()));
  m_postponedEvents.clear();
  gate.RefillAllowances(!m_receivedEvents.empty());
  m_relay.Service();
}

void NetServer::CallCallback(std::function<void()> action) {
  if (action) vald::engine::ThreadHelper::RunOnGameThread(std::move(action));
}

// --- Connecting ------------------------------------------------------------------------------------------------------

static std::string RelayOf(CloudRegionCode region) {
  return BuildSettings::Get(fmt::format("relay {}", region));
}

// Nullopt, and an error in the log, if an address is invalid.
static std::optional<RelayClient::Settings> SettingsFor(const NetServer::ConnectionData& data) {
  RelayClient::Settings settings{.applicationID = BuildSettings::Get("relayApplicationID"),
                                 .clientVersion = "universal"};
  bool sound = true;
  auto parse = [&](const std::string& text) {
    std::optional<Address> address = Address::Parse(text);
    if (!address) vald::LOG::ErrorF("NetServer: '{0}' is no address of a relay", text);
    sound &= address.has_value();
    return address.value_or(Address());
  };
  if (data.connectionType == NetServer::ConnectionType::Lan) {
    settings.mode = RelayClient::Mode::SelfHosted;
    if (std::string server = BuildSettings::Get("server"); !server.empty()) settings.server = parse(server);
    else settings.ownRelay = parse(BuildSettings::Get("ownRelay"));
  } else if (data.connectionType == NetServer::ConnectionType::Cloud) {
    settings.mode = RelayClient::Mode::Cloud;
    if (data.region != none) settings.region = int(data.region);
    for (CloudRegionCode region : NetServer::GetAvailableRegions())
      if (std::string relay = RelayOf(region); !relay.empty()) settings.regions.push_back({int(region), parse(relay)});
  }
  return sound ? std::optional(settings) : std::nullopt;
}

bool NetServer::Connect(ConnectionData data) {
  if (!disconnected()) return false;
  m_relayHasOtherVersion = false;
  std::optional<RelayClient::Settings> settings = SettingsFor(data);
  if (!settings) return false;
  settings->userID = m_playerID;
  Clear();  // drops what is left of the last connection
  ++m_connectionSerial;
  m_connectionType = data.connectionType;
  m_isCoop = m_connectionType != ConnectionType::Offline;
  m_connectParams = {std::move(data.onSuccess), std::move(data.onFailed)};
  if (m_relay.Connect(*std::move(settings))) return true;
  Clear();
  return false;
}

void NetServer::OnConnected() {
  int connection = m_connectionSerial;
  OnSuccess(m_connectParams);
  onConnected();
  if (connection == m_connectionSerial) m_relay.JoinLobby(lobby());
}

void NetServer::OnFailedToConnect(Cause cause) {
  m_relayHasOtherVersion = cause == Cause::InvalidAuthentication;
  if (cause == Cause::MaxCcuReached) m_logger.LogWMN("", "OnNetMaxCccuReached");
  if (cause == Cause::InvalidAuthentication)
    m_logger.LogWMN("message=the relay serves another application id, or another version",
                    "OnCustomAuthenticationFailed");
  else m_logger.LogWMN(fmt::format("cause={}", cause), "OnFailedToConnectToNet");
  EndConnection();
}

void NetServer::OnConnectionLost(Cause cause) {
  m_logger.LogWMN(fmt::format("cause={}", cause), "OnConnectionFail");
  EndConnection();
}

void NetServer::EndConnection() {
  int connection = m_connectionSerial;
  LogConnectionParamsAndStat();
  OnFailed(m_connectParams, {});
  rt::CatchAndLog("NetServer.onDisconnected", onDisconnected);
  if (connection != m_connectionSerial) return;  // a subscriber has connected anew
  // Keeps this peer's role as long as the game still runs: a guest must not take over the authority, or save.
  std::pair role(m_isCoop, m_isMaster);
  bool hadRoom = m_hadRoom;
  Clear();
  if (hadRoom) std::tie(m_isCoop, m_isMaster) = role;
}

void NetServer::Disconnect(std::function<void()> whenDisconnected) {
  if (!disconnected() || m_isCoop) {
    CallCallback([me = rt::Ref(this), connection = m_connectionSerial] {
      if (me && me->m_connectionSerial == connection) me->Clear();
    });
  }
  CallCallback(std::move(whenDisconnected));
  m_relay.Disconnect();
}

void NetServer::OnDisconnected() {
  m_logger.LogWMN("", "OnDisconnectedFromNet");
  LogConnectionParamsAndStat();
  onDisconnected();
}

void NetServer::Clear() {
  m_isCoop = m_hasCurrentGames = m_masterDisconnected = m_hadRoom = false;
  m_isMaster = true;
  m_connectParams = m_createGameParams = m_joinGameParams = std::nullopt;
  m_games.clear();
  m_otherPlayers.clear();
  m_lastEventNumbers.clear();
  m_eventNumbersAtJoin.clear();
  m_toSendEvents.clear();
  m_gameEventsToMerge.clear();
  m_receivedEvents.clear();
  m_postponedEvents.clear();
  gate = Gate(m_relay);
}

// --- Outcomes --------------------------------------------------------------------------------------------------------

void NetServer::OnSuccess(std::optional<ActionParams>& pending) {
  std::optional<ActionParams> params = std::exchange(pending, {});
  if (params && params->onSuccess) params->onSuccess();
}

void NetServer::OnFailed(std::optional<ActionParams>& pending, const std::optional<Failure>& codeAndMsg) {
  if (std::optional<ActionParams> params = std::exchange(pending, {})) params->CallOnFailed(codeAndMsg);
}

static NetServer::Error ErrorOf(Cause cause) {
  switch (cause) {
    case Cause::GameFull: return NetServer::Error::GameFull;
    case Cause::GameClosed: return NetServer::Error::GameClosed;
    case Cause::ServerFull: return NetServer::Error::ServerFull;
    case Cause::MaxCcuReached: return NetServer::Error::MaxCcuReached;
    case Cause::InvalidRegion: return NetServer::Error::InvalidRegion;
    default: return NetServer::Error::Unknown;
  }
}

void NetServer::ActionParams::CallOnFailed(const std::optional<Failure>& codeAndMsg) const {
  if (codeAndMsg) vald::LOG::ErrorF("Net error: code={0} msg={1}", codeAndMsg->code, codeAndMsg->message);
  if (!onFailed) return;
  CallCallback([onFailed = onFailed, failure = codeAndMsg.value_or(Failure{0, "unknown"})] {
    onFailed(ErrorOf(Cause(failure.code)), failure.message, failure.code);
  });
}

void NetServer::LogError(std::string_view text, const Failure& codeAndMsg) {
  m_logger.Log(text);
  m_logger.Log("---===BEGIN ERROR INFO===---");
  m_logger.Log(std::to_string(codeAndMsg.code));
  m_logger.Log(codeAndMsg.message);
  m_logger.Log("---===END ERROR INFO===---");
}

void NetServer::LogConnectionParamsAndStat() const {
  m_logger.Log(fmt::format("ResentReliableCommands={0}", m_relay.resentPacketCount()));
}

void NetServer::OnLobbyStatistics(std::span<const rt::net::LobbyInfo> lobbies) {
  m_logger.LogWMN(fmt::format("count={0}", lobbies.size()), "OnLobbyStatisticsUpdate");
  for (const rt::net::LobbyInfo& lobby : lobbies)
    m_logger.Log(fmt::format("lobby {:?}: {} rooms, {} players", lobby.name, lobby.roomCount, lobby.playerCount));
}

// --- Players ---------------------------------------------------------------------------------------------------------

std::string NetServer::GetPlayerPlatformName(const rt::net::Player* player) {
  return player ? rt::net::Read<std::string>(player->properties, "platform").value_or("") : "";
}

vald::SocialNetworkType NetServer::GetPlayerSocialNetwork(const rt::net::Player* player) {
  return vald::SocialNetworkType(player ? rt::net::Read<std::uint8_t>(player->properties, "snet").value_or(0) : 0);
}

void NetServer::OnOwnershipRequest(int viewID, int actorID) {
  if (views && views->Has(viewID) && m_relay.FindPlayer(actorID)) views->TransferOwnership(viewID, actorID);
}

// --- Regions ---------------------------------------------------------------------------------------------------------

constexpr std::string_view kRegionNames[] = {"EU",        "US",       "Asia",          "Japan",        "-",
                                             "Australia", "US(west)", "South America", "Canada(east)", "Korea",
                                             "India",     "RU",       "RU(east)",      "Turkey"};

bool NetServer::hasOnlineRelay() {
  return std::ranges::any_of(GetAvailableRegions(), [](CloudRegionCode region) { return !RelayOf(region).empty(); });
}

CloudRegionCode NetServer::region() const {
  return CloudRegionCode(m_relay.settings().region.value_or(int(none)));
}

std::string_view NetServer::GetRegionName(CloudRegionCode code) {
  return std::size_t(code) < std::size(kRegionNames) ? kRegionNames[std::size_t(code)] : "unknown";
}

CloudRegionCode NetServer::GetRegion(std::string_view name) {
  auto found = std::ranges::find(kRegionNames, name);
  return found == std::end(kRegionNames) ? none : CloudRegionCode(found - kRegionNames);
}

std::span<const CloudRegionCode> NetServer::GetAvailableRegions() {
  static constexpr CloudRegionCode kRegions[] = {us, usw, eu, ru, rue, asia, jp, kr, au, sa, in, cae, tr};
  return kRegions;
}

}  // namespace rpg
