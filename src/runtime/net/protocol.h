#pragma once

#include "runtime/net/room.h"

// The protocol between clients and relays. A message begins with one byte, its index in Request or Notice. Its members
// follow: numbers little-endian, texts and lists after their length, an event's content last and without a length.
namespace rt::net {

// The protocol's version: change it whenever a message changes, or what games of one version expect of each other. It
// must stay the first member of Hello.
constexpr std::int32_t kProtocolVersion = 5;

constexpr std::size_t kMaxTextSize = 1024;   // bytes of a name, a key or a value
constexpr std::size_t kMaxListLength = 255;  // players, targets, properties, rooms in one message
// Bytes of any request but Raise; also of all properties of one room or player.
constexpr std::size_t kMaxRequestSize = 4096;
constexpr std::size_t kMaxPlayersPerRoom = 16;

// --- From a client

struct Hello {
  std::int32_t protocol = kProtocolVersion;
  std::string applicationID, clientVersion, userID;
};
struct SetPlayer {  // replaces the sender's own name and properties
  std::string name;
  Properties properties;
};
struct JoinLobby {
  std::string lobby;
};
struct CreateRoom {
  std::string name;
  RoomOptions options;
};
struct JoinRoom {
  std::string name;  // empty: any room of the lobby that has a free place, and no password
  std::string password;
};
struct LeaveRoom {};
struct CloseRoom {};  // from the master only: nobody may join any more
struct ClosePlayer {  // from the master only: kicks a player
  std::int32_t actorID = 0;
};
struct RoomChanges {  // from the master only; the relay forwards it to the others
  Properties properties;
};
struct EventRequest {
  std::uint8_t code = 0;
  Group group = Group::Others;
  std::vector<std::int32_t> targetActors;  // if there are any, they replace the group
  ByteView content;
};
using Request = std::variant<Hello, SetPlayer, JoinLobby, CreateRoom, JoinRoom, LeaveRoom, CloseRoom, ClosePlayer,
                             RoomChanges, EventRequest>;

// --- From a relay

struct Welcome {};
struct LobbyStatistics {
  std::vector<LobbyInfo> lobbies;
};
struct RoomList {    // after JoinLobby all rooms, later only those that have changed
  bool last = true;  // false: more parts of a long list follow
  std::vector<RoomInfo> rooms;
};
struct RoomEntered {  // CreateRoom or JoinRoom has succeeded; the receiver is the last of the players
  Room room;
};
struct RoomRefused {  // CreateRoom or JoinRoom has failed
  Failure failure;
};
struct PlayerState {  // sent when a player has joined, or has changed its name or properties
  Player player;
};
struct PlayerLeft {
  std::int32_t actorID = 0;
};
struct EventNotice {
  std::uint8_t code = 0;
  std::int32_t senderID = 0;
  ByteView content;
};
using Notice = std::variant<Welcome, LobbyStatistics, RoomList, RoomEntered, RoomRefused, PlayerState, PlayerLeft,
                            RoomChanges, EventNotice>;

// Replace the content of `bytes` with the encoded message. False if it exceeds a limit: the other end would reject it.
bool Encode(const Request& request, std::vector<std::uint8_t>& bytes);
bool Encode(const Notice& notice, std::vector<std::uint8_t>& bytes);

// Nullopt if the message is truncated, too long or out of bounds. An event's content points into `bytes`.
std::optional<Request> DecodeRequest(ByteView bytes);
std::optional<Notice> DecodeNotice(ByteView bytes);

// Applies the changes; std::monostate removes a property. If the result would be too long, returns false and changes
// nothing.
bool MergeProperties(Properties& properties, const Properties& changes);

}  // namespace rt::net
