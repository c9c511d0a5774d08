#include "runtime/net/relay_client.h"

#include "runtime/core/log.h"
#include "runtime/net/sockets.h"

namespace rt::net {

constexpr std::size_t kMaxListedRooms = 1000;

RelayClient::RelayClient(Listener& listener) : m_listener(listener), m_network(std::make_shared<Sockets>()) {}

void RelayClient::UseNetwork(std::shared_ptr<Network> network) {
  Disconnect();
  m_transport.reset();
  m_ownRelay.reset();
  m_network = std::move(network);
}

// --- The connection --------------------------------------------------------------------------------------------------

bool RelayClient::Connect(Settings settings) {
  if (m_state != State::Disconnected) return false;
  m_settings = std::move(settings);
  if (m_settings.mode == Mode::Offline) {
    m_state = State::Connected;
    m_listener.OnConnected();
    return true;
  }
  const std::vector<Region>& regions = m_settings.regions;
  if (m_settings.mode == Mode::Cloud && regions.empty()) return false;
  m_transport = m_network->OpenClient();
  if (!m_transport) return false;
  if (m_settings.mode == Mode::SelfHosted) {
    m_lookups[0] = m_network->FindHost(m_settings.server.value_or(m_settings.ownRelay));
  } else {
    for (std::size_t i = 0; i < regions.size(); ++i) m_lookups[i] = m_network->FindHost(regions[i].address);
    if (m_settings.region && std::ranges::count(regions, *m_settings.region, &Region::code) == 0)
      m_pendingEnd = Cause::InvalidRegion;
  }
  m_lastProbeLoss = Cause::Timeout;
  m_state = State::Connecting;
  return true;
}

void RelayClient::ConnectToFoundHosts() {
  for (auto next = m_lookups.begin(); next != m_lookups.end();) {
    auto current = next++;
    if (current->second.wait_for(std::chrono::seconds(0)) != std::future_status::ready) continue;
    auto lookup = m_lookups.extract(current);
    const std::optional<Address> address = lookup.mapped().get();
    if (!address) continue;
    if (m_settings.mode == Mode::SelfHosted) m_link = ConnectSelfHosted(*address);
    else if (Link link = m_transport->Connect(*address)) m_probes[link] = lookup.key();
  }
}

Link RelayClient::ConnectSelfHosted(Address address) {
  if (m_settings.needsOwnRelay()) {
    if (!m_ownRelay) m_ownRelay = m_network->StartRelay(address, RelaySettings::ForGame(m_settings.applicationID));
    if (m_ownRelay) address.port = m_ownRelay->port();  // otherwise another relay already has the port
    if (address.host == "0.0.0.0") address.host = "127.0.0.1";
  }
  return m_transport->Connect(address);
}

void RelayClient::Service() {
  if (m_pendingEnd) End(m_pendingEnd);
  if (m_ownRelay && !m_settings.needsOwnRelay() && !m_ownRelay->hasRooms()) m_ownRelay.reset();
  if (!m_transport) return;
  ConnectToFoundHosts();
  const std::shared_ptr<Transport> transport = m_transport;  // stays alive if a callback calls Connect
  transport->Poll(*this);
  // Once a frame, not for each message: otherwise a dishonest relay could keep the game busy.
  if (std::exchange(m_roomsChanged, false) && m_inLobby)
    CatchAndLog("relay client", [&] { m_listener.OnRoomListUpdate(); });
  if (m_state == State::Connecting && !m_link) ChooseRegion();
  // Closes the links to the other regions as soon as their pings are known.
  m_probes.EraseIf([&](const auto& probe) {
    if (!m_link || !m_settings.regions[probe.second].ping) return false;
    if (probe.first != m_link) m_transport->Close(probe.first, Cause::ClosedByClient);
    return true;
  });
  if (m_transport && !m_transport->hasLinks() && m_lookups.empty()) m_transport.reset();
}

void RelayClient::ChooseRegion() {
  const Region* best = nullptr;
  bool isAnyPending = !m_lookups.empty();
  for (auto [link, place] : m_probes) {
    const Region& region = m_settings.regions[place];
    if (m_settings.region && region.code != m_settings.region) continue;
    isAnyPending = true;
    if (!region.ping || (best && best->ping <= region.ping)) continue;
    best = &region;
    m_link = link;
  }
  if (!isAnyPending) return End(m_lastProbeLoss);
  if (!best) return;
  m_settings.region = best->code;
  SendHello();
}

void RelayClient::OnOpened(Link link) {
  if (link == m_link) SendHello();
  else if (std::size_t* place = m_probes.Get(link)) m_settings.regions[*place].ping = m_transport->ping(link);
}

void RelayClient::SendHello() {
  if (!Send(Hello{kProtocolVersion, m_settings.applicationID, m_settings.clientVersion, m_settings.userID}))
    End(Cause::InvalidAuthentication);
}

bool RelayClient::Handle(Welcome&) {
  if (m_state != State::Connecting) return false;
  m_state = State::Connected;
  Send(net::SetPlayer{m_player.name, m_player.properties});
  m_listener.OnConnected();
  return true;
}

void RelayClient::OnMessage(Link link, ByteView message, Delivery) {
  if (link != m_link) return;
  std::optional<Notice> notice = DecodeNotice(message);
  CatchAndLog("relay client", [&] {
    if (!notice || !std::visit([&](auto& news) { return Handle(news); }, *notice)) End(Cause::BrokenRule);
  });
}

void RelayClient::OnLost(Link link, Cause cause) {
  if (m_probes.erase(link)) m_lastProbeLoss = cause;
  if (link == m_link) End(cause);
}

void RelayClient::Disconnect() {
  if (m_state != State::Disconnected) End({});
}

void RelayClient::End(std::optional<Cause> cause) {
  m_lookups.clear();
  for (const auto& probe : std::exchange(m_probes, {})) m_transport->Close(probe.first, Cause::ClosedByClient);
  if (m_link) m_transport->Close(std::exchange(m_link, 0), Cause::ClosedByClient);
  State was = std::exchange(m_state, State::Disconnected);
  m_pendingEnd.reset();
  m_inLobby = false;
  m_roomList.clear();
  m_entering = Entering::No;
  CatchAndLog("relay client", [&] { LeaveRoom(); });
  if (!cause) m_listener.OnDisconnected();
  // The game and the relay have different versions: one of them couldn't read the other's first message.
  else if (was == State::Connecting && cause == Cause::BrokenRule)
    m_listener.OnFailedToConnect(Cause::InvalidAuthentication);
  else if (was == State::Connecting) m_listener.OnFailedToConnect(*cause);
  else m_listener.OnConnectionLost(*cause);
}

// Offline, there is no link: only returns whether a relay would have accepted the message.
bool RelayClient::Send(const Request& request, Delivery delivery) {
  if (!Encode(request, m_bytes)) return false;
  if (m_link) m_transport->Send(m_link, m_bytes, delivery);
  return true;
}

void RelayClient::Flush() {
  if (m_transport) m_transport->Flush();
}

// --- Players ---------------------------------------------------------------------------------------------------------

bool RelayClient::SetPlayerName(std::string name) {
  return SetPlayer({std::move(name), m_player.properties});
}

bool RelayClient::SetPlayerProperties(const Properties& changes) {
  Properties properties = m_player.properties;
  return MergeProperties(properties, changes) && SetPlayer({m_player.name, std::move(properties)});
}

bool RelayClient::SetPlayer(net::SetPlayer player) {
  if (!(m_state == State::Connected ? Send(player) : Encode(player, m_bytes))) return false;
  m_player = {m_player.actorID, std::move(player.name), std::move(player.properties)};
  if (m_room) *std::ranges::find(m_room->players, m_player.actorID, &Player::actorID) = m_player;
  return true;
}

const Player* RelayClient::FindPlayer(int actorID) const {
  if (!m_room) return nullptr;
  auto found = std::ranges::find(m_room->players, actorID, &Player::actorID);
  return found == m_room->players.end() ? nullptr : &*found;
}

// Messages about a room may still arrive after this peer has left it: the handlers here and below ignore them.
bool RelayClient::Handle(PlayerState& notice) {
  if (!m_room) return true;
  std::vector<Player>& players = m_room->players;
  if (auto known = std::ranges::find(players, notice.player.actorID, &Player::actorID); known != players.end()) {
    *known = std::move(notice.player);
    return true;
  }
  if (notice.player.actorID <= players.back().actorID || players.size() >= kMaxPlayersPerRoom) return false;
  players.push_back(notice.player);
  m_listener.OnPlayerJoined(notice.player);
  return true;
}

bool RelayClient::Handle(PlayerLeft& notice) {
  if (!m_room) return true;
  if (notice.actorID == m_player.actorID || !FindPlayer(notice.actorID)) return false;
  bool wasMaster = notice.actorID == masterID();
  std::erase_if(m_room->players, [&](const Player& player) { return player.actorID == notice.actorID; });
  if (wasMaster) m_listener.OnMasterSwitched();
  m_listener.OnPlayerLeft(notice.actorID);
  return true;
}

bool RelayClient::CloseConnection(int actorID) {
  if (m_room && actorID == m_player.actorID) m_pendingEnd = Cause::ClosedByClient;
  else if (!isMaster() || !Send(ClosePlayer{actorID})) return false;
  return true;
}

// --- Lobbies ---------------------------------------------------------------------------------------------------------

bool RelayClient::JoinLobby(std::string lobby) {
  if (m_state != State::Connected || m_room || !Send(net::JoinLobby{std::move(lobby)})) return false;
  m_inLobby = true;
  return true;
}

// The first answer to JoinLobby: the whole list follows.
bool RelayClient::Handle(LobbyStatistics& notice) {
  if (!m_inLobby) return false;
  m_roomList.clear();
  m_listener.OnLobbyStatistics(notice.lobbies);
  return true;
}

bool RelayClient::Handle(RoomList& notice) {
  if (!m_inLobby) return false;
  for (RoomInfo& info : notice.rooms) {
    auto known = std::ranges::find_if(m_roomList, [&](const auto& room) { return room->name == info.name; });
    if (known != m_roomList.end()) **known = std::move(info);
    else if (m_roomList.size() < kMaxListedRooms) m_roomList.push_back(std::make_shared<RoomInfo>(std::move(info)));
  }
  std::erase_if(m_roomList, [](const auto& room) { return room->removedFromList; });
  m_roomsChanged |= notice.last;
  return true;
}

// --- Rooms -----------------------------------------------------------------------------------------------------------

bool RelayClient::CreateRoom(std::string name, RoomOptions options) {
  if (name.empty() || options.maxPlayers < 1 || options.maxPlayers > kMaxPlayersPerRoom) return false;
  if (!RequestRoom(Entering::ByCreating, net::CreateRoom{name, options})) return false;
  if (offlineMode()) Enter({name, options.properties, {{1, m_player.name, m_player.properties}}});
  return true;
}

bool RelayClient::JoinRoom(std::string name, std::string password) {
  return !offlineMode() && !name.empty() &&
         RequestRoom(Entering::ByName, net::JoinRoom{std::move(name), std::move(password)});
}

bool RelayClient::JoinRandomRoom() {
  return !offlineMode() && RequestRoom(Entering::ByChance, net::JoinRoom{});
}

bool RelayClient::RequestRoom(Entering how, const Request& request) {
  if (m_state != State::Connected || m_room || m_entering != Entering::No || !Send(request)) return false;
  m_entering = how;
  return true;
}

bool RelayClient::Handle(RoomEntered& notice) {
  const std::vector<Player>& players = notice.room.players;
  if (m_entering == Entering::No || players.empty() || players.front().actorID < 1) return false;
  // A joiner is never the master: his own game would be opened to strangers.
  if ((m_entering == Entering::ByCreating) != (players.size() == 1)) return false;
  if (std::ranges::adjacent_find(players, std::greater_equal(), &Player::actorID) != players.end()) return false;
  Enter(std::move(notice.room));
  return true;
}

void RelayClient::Enter(Room room) {
  m_inLobby = false;
  m_roomList.clear();
  m_player.actorID = room.players.back().actorID;
  m_room = std::move(room);
  if (std::exchange(m_entering, Entering::No) == Entering::ByCreating) m_listener.OnCreatedRoom();
  if (m_room) m_listener.OnJoinedRoom();
}

bool RelayClient::Handle(RoomRefused& notice) {
  switch (std::exchange(m_entering, Entering::No)) {
    case Entering::No: return false;
    case Entering::ByCreating: m_listener.OnCreateRoomFailed(notice.failure); break;
    case Entering::ByName: m_listener.OnJoinRoomFailed(notice.failure); break;
    case Entering::ByChance: m_listener.OnRandomJoinFailed(notice.failure); break;
  }
  return true;
}

void RelayClient::LeaveRoom() {
  if (!m_room) return;
  Send(net::LeaveRoom{});
  m_room.reset();
  m_player.actorID = 0;
  m_listener.OnLeftRoom();
}

bool RelayClient::SetRoomProperties(const Properties& changes) {
  if (!isMaster()) return false;
  Properties properties = m_room->properties;
  if (!MergeProperties(properties, changes) || !Send(RoomChanges{changes})) return false;
  m_room->properties = std::move(properties);
  return true;
}

bool RelayClient::Handle(RoomChanges& notice) {
  if (!m_room) return true;
  if (!MergeProperties(m_room->properties, notice.properties)) return false;
  m_listener.OnRoomPropertiesChanged(notice.properties);
  return true;
}

bool RelayClient::CloseRoom() {
  return isMaster() && Send(net::CloseRoom{});
}

// --- Events ----------------------------------------------------------------------------------------------------------

bool RelayClient::RaiseEvent(std::uint8_t code, ByteView content, Group group, std::span<const int> targetActors,
                             Delivery delivery) {
  return m_room && Send(EventRequest{code, group, {targetActors.begin(), targetActors.end()}, content}, delivery);
}

bool RelayClient::Handle(EventNotice& notice) {
  // An unreliable event may arrive before its sender is known here, or after it has left.
  if (FindPlayer(notice.senderID)) m_listener.OnEvent(notice.code, notice.content, notice.senderID);
  return true;
}

}  // namespace rt::net
