#include "runtime/net/relay.h"

#include "runtime/core/log.h"

namespace rt::net {

constexpr double kHelloTimeout = 30;         // seconds
constexpr std::size_t kMaxLobbies = 16;      // in LobbyStatistics
constexpr double kRequestsPerRoomList = 20;  // JoinLobby counts as so many requests: the answer lists all rooms
// Costs in bytes, for Address::sentBytes. A request costs as much as the longest reply. An event costs its size and
// kDeliveryCostBytes for each receiver, since short events take time, too. Joining a room costs much, because its
// master is told of it: strangers who join and leave all the time would flood him.
constexpr double kRequestCostBytes = 64 << 10, kDeliveryCostBytes = 256, kJoinCostBytes = 3 << 20;
constexpr double kMaxNewcomerBytes = 12 << 10;  // several times what a hero with full bags takes
// Seconds after which a player counts as accepted: by then the master would have kicked an unwanted one.
constexpr double kAcceptedAfterSeconds = 12;
constexpr double kBanDuration = 60;     // seconds
constexpr std::size_t kMaxBans = 1000;  // limit for one room

// Makes a client's text safe for the log: it could contain line breaks, or control codes for the terminal.
static std::string Printable(std::string name) {
  name.resize(std::min<std::size_t>(name.size(), 80));
  for (char& letter : name)
    if (letter < ' ' || letter > '~') letter = '?';
  return name;
}

bool Relay::RateLimit::Take(double now, double cost) {
  left = std::min(capacity, left + (now - std::exchange(since, now)) * perSecond);
  if (left < cost) return false;
  left -= cost;
  return true;
}

void Relay::RateLimit::CapAt(double now, double rest) {
  Take(now, 0);
  left = std::min(left, rest);
}

RoomInfo Relay::OpenRoom::info() const {
  RoomInfo info{name, std::uint8_t(members.size()), options.maxPlayers, !listed()};
  for (const std::string& key : options.lobbyKeys)
    if (const Property* value = options.properties.Get(key)) info.properties[key] = *value;
  return info;
}

Relay::Relay(std::unique_ptr<Transport> transport, RelaySettings settings)
    : m_transport(std::move(transport)), m_settings(std::move(settings)) {}

void Relay::Serve(int waitMilliseconds) {
  m_transport->Poll(*this, waitMilliseconds);
  double now = m_transport->now();
  if (m_cleanups.Take(now)) {
    DropSilentClients();
    for (auto& [link, client] : m_clients) client.host = m_transport->host(link);  // a connection can move
    std::erase_if(m_addresses, [&](const auto& entry) { return entry.second.sentBytes.IsFull(now); });
  }
  if (!m_roomUpdates.empty() && now >= m_nextRoomUpdates) SendRoomUpdates();
}

// --- Connections -----------------------------------------------------------------------------------------------------

void Relay::OnOpened(Link link) {
  std::string host = m_transport->host(link);
  auto isConnected = [](const Client&) { return true; };
  auto plays = [](const Client& client) { return client.room != nullptr; };
  const auto neighbours =
      std::ranges::count_if(m_clients, [&](const auto& entry) { return entry.second.host == host; });
  if (std::size_t(neighbours) >= m_settings.maxPlayersPerAddress ||
      (m_clients.size() >= m_settings.maxPlayers && !DropForNewcomer(host, isConnected, plays)))
    return m_transport->Close(link, Cause::MaxCcuReached);
  m_clients.emplace(link, Client{link, std::move(host), m_transport->now()});
}

// When all places are taken (connections, or rooms), drops a client of the address that holds the most: first one that
// doesn't use its place, and of those the latest. A client that uses its place is dropped only if its address holds
// more than kMaxPerHousehold. False if no client can be dropped, or if the newcomer's address would then hold more than
// the other.
bool Relay::DropForNewcomer(const std::string& newcomerHost, ClientTest takesSlot, ClientTest usesSlot) {
  constexpr int kMaxPerHousehold = 16;  // places or rooms that one household may need
  std::map<std::string_view, int> held;
  for (const auto& [link, client] : m_clients) held[client.host] += takesSlot(client);
  auto rank = [&](const Client& client) {
    return std::tuple(held[client.host], !usesSlot(client), client.connectedAt);
  };
  Client* giver = nullptr;
  for (auto& [link, client] : m_clients)
    if (takesSlot(client) && (!usesSlot(client) || held[client.host] > kMaxPerHousehold) &&
        (!giver || rank(client) > rank(*giver)))
      giver = &client;
  if (!giver || held[giver->host] <= held[newcomerHost] + 1) return false;
  Drop(*giver, Cause::ServerFull);
  return true;
}

void Relay::OnMessage(Link link, ByteView message, Delivery delivery) {
  Client& client = m_clients.at(link);
  std::optional<Request> request = DecodeRequest(message);
  RateLimit& bytes = IsMaster(client) ? client.masterBytes : client.guestBytes;
  if (!request || client.hello.has_value() == std::holds_alternative<Hello>(*request) ||
      !bytes.Take(m_transport->now(), double(message.size())))
    return Drop(client, Cause::BrokenRule);
  if (auto* event = std::get_if<EventRequest>(&*request)) return Forward(client, *event, delivery);
  const double cost = CostOf(*request, client);
  if (!client.requests.Take(m_transport->now(), cost) || !TakeSentBytes(client, cost * kRequestCostBytes))
    return Drop(client, Cause::BrokenRule);
  std::visit(
      [&]<class Kind>(Kind& wish) {
        if constexpr (!std::is_same_v<Kind, EventRequest>) Handle(client, wish);
      },
      *request);
}

// How much a request counts against its sender's rate limit. The master's kicks are free, one for each player who has
// joined: otherwise strangers who keep coming would use up the limit.
double Relay::CostOf(const Request& request, const Client& sender) {
  if (std::holds_alternative<JoinLobby>(request)) return kRequestsPerRoomList;
  return std::holds_alternative<ClosePlayer>(request) && IsMaster(sender) && sender.room->freeKicks > 0 ? 0 : 1;
}

// Counts what the relay sends because of a client. False if the client exceeds its limits.
bool Relay::TakeSentBytes(Client& client, double bytes) {
  const double now = m_transport->now();
  return m_addresses[client.host].sentBytes.Take(now, bytes) || client.reserve.Take(now, bytes);
}

void Relay::OnLost(Link link, Cause) {
  Leave(m_clients.at(link));
  m_clients.erase(link);
}

void Relay::Drop(Client& client, Cause cause) {
  if (m_logLines.Take(m_transport->now()))
    LogInfo("relay: player '{}' is dropped: {}", client.hello ? Printable(client.hello->userID) : "", cause);
  m_transport->Close(client.link, cause);
  OnLost(client.link, cause);
}

void Relay::DropSilentClients() {
  for (auto next = m_clients.begin(); next != m_clients.end();) {
    Client& client = (next++)->second;
    if (!client.hello && m_transport->now() - client.connectedAt > kHelloTimeout) Drop(client, Cause::Timeout);
  }
}

void Relay::Handle(Client& client, Hello& hello) {
  client.hello = hello;
  if (hello.protocol != kProtocolVersion || hello.applicationID != m_settings.applicationID)
    return Drop(client, Cause::InvalidAuthentication);
  Send(client, Welcome{});
}

void Relay::Handle(Client& client, SetPlayer& request) {
  client.player.name = std::move(request.name);
  client.player.properties = std::move(request.properties);
  if (client.room) SendToOthers(client, PlayerState{client.player});
}

// --- Lobbies ---------------------------------------------------------------------------------------------------------

void Relay::Handle(Client& client, JoinLobby& request) {
  if (client.room) return;
  client.lobby = request.lobby;
  std::vector<RoomInfo> rooms;
  std::map<std::string_view, LobbyInfo> lobbies;
  for (const auto& [key, room] : m_rooms) {
    if (room.clientVersion != client.hello->clientVersion) continue;
    if (room.options.lobby == request.lobby && room.listed() && room.announced) rooms.push_back(room.info());
    LobbyInfo& lobby = lobbies.try_emplace(room.options.lobby, LobbyInfo{room.options.lobby}).first->second;
    lobby.playerCount += int(room.members.size());
    ++lobby.roomCount;
  }
  LobbyStatistics statistics;
  for (auto& [name, lobby] : lobbies)
    if (statistics.lobbies.size() < kMaxLobbies) statistics.lobbies.push_back(std::move(lobby));
  Send(client, statistics);
  SendRoomList({&client.link, 1}, rooms);
}

void Relay::QueueRoomUpdate(const OpenRoom& room) {
  if (!room.options.visible) return;
  auto& updates = m_roomUpdates[{room.clientVersion, room.options.lobby}];
  // A room that closes before it was announced is never announced. Otherwise updates would pile up when rooms open and
  // close faster than the relay sends updates.
  if (room.members.empty() && !room.announced) updates.erase(room.name);
  else updates[room.name] = room.info();
}

void Relay::SendRoomUpdates() {
  // Without these limits, a few rooms that keep changing would use up the bandwidth that all games share, or that of a
  // reader with a slow line.
  constexpr double kBytesPerSecond = 4 << 20, kBytesPerSecondOfAReader = 64 << 10;
  std::size_t sent = 0, longest = 0;
  std::map<Key, std::vector<Link>> readers;
  for (const auto& [link, client] : m_clients)
    if (client.lobby) readers[{client.hello->clientVersion, *client.lobby}].push_back(link);
  for (auto& [lobby, changes] : std::exchange(m_roomUpdates, {})) {
    std::vector<RoomInfo> rooms;
    for (auto& [name, info] : changes) {
      if (auto room = m_rooms.find({lobby.first, name}); room != m_rooms.end()) room->second.announced = true;
      rooms.push_back(std::move(info));
    }
    if (rooms.empty()) continue;
    const std::vector<Link>& links = readers[lobby];
    const std::size_t size = SendRoomList(links, rooms);
    sent += size * links.size();
    longest = std::max(longest, size);
  }
  m_nextRoomUpdates =
      m_transport->now() + std::max({0.1, double(sent) / kBytesPerSecond, double(longest) / kBytesPerSecondOfAReader});
}

std::size_t Relay::SendRoomList(std::span<const Link> links, const std::vector<RoomInfo>& rooms) {
  std::size_t size = 0;
  auto from = rooms.begin();
  do {
    auto to = from + std::min(rooms.end() - from, std::ptrdiff_t(kMaxListLength));
    Encode(Notice(RoomList{to == rooms.end(), {from, to}}), m_bytes);
    for (Link link : links) m_transport->Send(link, m_bytes, Delivery::Reliable);
    size += m_bytes.size();
    from = to;
  } while (from != rooms.end());
  return size;
}

// --- Rooms -----------------------------------------------------------------------------------------------------------

void Relay::Handle(Client& client, CreateRoom& request) {
  std::size_t places = request.options.maxPlayers;
  if (client.room || request.name.empty() || places < 1 || places > kMaxPlayersPerRoom)
    return Drop(client, Cause::BrokenRule);
  Key key{client.hello->clientVersion, request.name};
  if (m_rooms.contains(key)) return Refuse(client, Cause::GameIdAlreadyExists, "A game of this name exists");
  auto hasCompany = [](const Client& master) { return master.room->members.size() > 1; };
  if (m_rooms.size() >= m_settings.maxRooms && !DropForNewcomer(client.host, &Relay::IsMaster, hasCompany))
    return Refuse(client, Cause::ServerFull, "Server full");
  OpenRoom& room = m_rooms[key] = {request.name, key.first, std::move(request.options)};
  // An update that still waits is about an earlier room of this name.
  room.announced = m_roomUpdates[{key.first, room.options.lobby}].contains(room.name);
  if (m_logLines.Take(m_transport->now()))
    LogInfo("relay: room '{}' opens; {} in all", Printable(room.name), m_rooms.size());
  Enter(client, room);
}

void Relay::Handle(Client& client, JoinRoom& request) {
  if (client.room) return Drop(client, Cause::BrokenRule);
  const std::string& version = client.hello->clientVersion;
  if (!TakeSentBytes(client, kJoinCostBytes)) return Refuse(client, Cause::GameClosed, "Too many attempts");
  if (request.name.empty()) {
    for (auto& [key, room] : m_rooms)
      if (room.clientVersion == version && room.options.lobby == client.lobby && room.listed() && !room.full() &&
          room.options.password.empty() && !IsBanned(client, room))
        return Enter(client, room);
    return Refuse(client, Cause::NoRandomMatchFound, "No match found");
  }
  auto found = m_rooms.find({version, request.name});
  if (found == m_rooms.end()) return Refuse(client, Cause::GameDoesNotExist, "Game does not exist");
  OpenRoom& room = found->second;
  if (request.password != room.options.password) return Refuse(client, Cause::InvalidAuthentication, "Wrong password");
  if (room.closed || IsBanned(client, room)) return Refuse(client, Cause::GameClosed, "Game closed");
  if (room.full()) return Refuse(client, Cause::GameFull, "Game full");
  Enter(client, room);
}

void Relay::Enter(Client& client, OpenRoom& room) {
  client.lobby.reset();
  client.room = &room;
  client.joinedRoomAt = m_transport->now();
  client.guestBytes.CapAt(client.joinedRoomAt, kMaxNewcomerBytes);
  client.player.actorID = ++room.lastActorID;
  room.members.push_back(&client);
  ++room.freeKicks;
  room.closed = room.lastActorID == INT32_MAX;  // the actor ids are used up: none is given twice

  RoomEntered entered{{room.name, room.options.properties}};
  for (const Client* member : room.members) entered.room.players.push_back(member->player);
  Send(client, entered);
  SendToOthers(client, PlayerState{client.player});
  QueueRoomUpdate(room);
}

void Relay::Handle(Client& client, LeaveRoom&) {
  Leave(client);
}

void Relay::Leave(Client& client) {
  if (!client.room) return;
  SendToOthers(client, PlayerLeft{client.player.actorID});
  // When the host leaves, his room is closed: players who join later would take the next master, perhaps a stranger,
  // for the host.
  client.room->closed |= IsMaster(client);
  OpenRoom& room = *std::exchange(client.room, nullptr);
  std::erase(room.members, &client);
  QueueRoomUpdate(room);
  if (!room.members.empty()) return;
  if (m_logLines.Take(m_transport->now()))
    LogInfo("relay: room '{}' closes; {} in all", Printable(room.name), m_rooms.size() - 1);
  m_rooms.erase({room.clientVersion, room.name});
}

void Relay::Handle(Client& client, CloseRoom&) {
  if (!IsMaster(client)) return;
  client.room->closed = true;
  QueueRoomUpdate(*client.room);
}

void Relay::Handle(Client& client, ClosePlayer& request) {
  if (!IsMaster(client)) return;
  client.room->freeKicks = std::max(client.room->freeKicks - 1, 0);
  for (Client* member : client.room->members)
    if (member->player.actorID == request.actorID) {
      AddBan(*member);
      return Drop(*member, Cause::ClosedByMaster);
    }
}

// Bans a kicked player for a while: otherwise a few strangers who do nothing in the room, and rejoin again and again,
// would keep friends out. A player who had been accepted isn't banned. If others play from the same address, only this
// user id is banned, else the whole address.
void Relay::AddBan(const Client& client) {
  double now = m_transport->now();
  auto hasSettled = [&](const Client& member) { return now - member.joinedRoomAt > kAcceptedAfterSeconds; };
  if (hasSettled(client)) return;
  OpenRoom& room = *client.room;
  bool hasNeighbours = std::ranges::any_of(
      room.members, [&](const Client* other) { return other->host == client.host && hasSettled(*other); });
  std::erase_if(room.bans, [&](const Ban& old) { return old.until < now; });
  if (room.bans.size() >= kMaxBans) room.bans.erase(room.bans.begin());
  room.bans.push_back(
      {client.host, hasNeighbours ? std::optional(client.hello->userID) : std::nullopt, now + kBanDuration});
}

bool Relay::IsBanned(const Client& client, const OpenRoom& room) const {
  return std::ranges::any_of(room.bans, [&](const Ban& ban) {
    return ban.host == client.host && ban.userID.value_or(client.hello->userID) == client.hello->userID &&
           ban.until > m_transport->now();
  });
}

void Relay::Handle(Client& client, RoomChanges& request) {
  if (!IsMaster(client)) return;
  if (!MergeProperties(client.room->options.properties, request.properties)) return Drop(client, Cause::BrokenRule);
  SendToOthers(client, request);
  QueueRoomUpdate(*client.room);
}

void Relay::Forward(Client& sender, const EventRequest& event, Delivery delivery) {
  auto isMeant = [&](const Client& member) {
    if (!event.targetActors.empty()) return std::ranges::count(event.targetActors, member.player.actorID) > 0;
    if (event.group == Group::MasterClient) return IsMaster(member);
    return event.group == Group::All || &member != &sender;
  };
  std::vector<Link> receivers;
  if (sender.room)  // an unreliable event may arrive after its sender has left
    for (const Client* member : sender.room->members)
      if (isMeant(*member)) receivers.push_back(member->link);
  const double count = std::max(1.0, double(receivers.size()));
  const double size = double(event.content.size());
  if (!sender.deliveries.Take(m_transport->now(), count) || !TakeSentBytes(sender, count * (size + kDeliveryCostBytes)))
    return Drop(sender, Cause::BrokenRule);
  Encode(Notice(EventNotice{event.code, sender.player.actorID, event.content}), m_bytes);
  for (Link link : receivers) m_transport->Send(link, m_bytes, delivery);
}

// --- Sending ---------------------------------------------------------------------------------------------------------

void Relay::Send(const Client& client, const Notice& notice) {
  Encode(notice, m_bytes);
  m_transport->Send(client.link, m_bytes, Delivery::Reliable);
}

void Relay::SendToOthers(const Client& client, const Notice& notice) {
  for (const Client* member : client.room->members)
    if (member != &client) Send(*member, notice);
}

void Relay::Refuse(const Client& client, Cause cause, std::string message) {
  Send(client, RoomRefused{{int(cause), std::move(message)}});
}

}  // namespace rt::net
