#pragma once

#include "runtime/net/room.h"

// What clients and relays say to each other. A message is one byte, its place in Request or Notice, and then its
// members: numbers with the low byte first, texts and lists behind their count, an event's content as the rest.
namespace rt::net {

// Changes with every change of the messages. It stays the first member of Hello.
constexpr std::int32_t kProtocol = 1;

constexpr std::size_t kLongestText = 1024;     // bytes of a name, a key or a value
constexpr std::size_t kLongestList = 255;      // players, targets, properties, rooms in one message
constexpr std::size_t kLongestRequest = 4096;  // bytes of all but Raise; also of all properties of a room or a player
constexpr std::size_t kMostPlayersOfARoom = 16;

// --- From a client

struct Hello {
  std::int32_t protocol = kProtocol;
  std::string applicationID, clientVersion, userID;
};
struct SetPlayer {  // its own, whole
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
  std::string name;  // empty: any of the lobby that has a place
};
struct LeaveRoom {};
struct CloseRoom {};  // the master's: nobody may join any more
struct ClosePlayer {  // the master's
  std::int32_t actorID = 0;
};
struct RoomChanges {  // the master's, and passed on to the others
  Properties properties;
};
struct Raise {
  std::uint8_t code = 0;
  Group group = Group::Others;
  std::vector<std::int32_t> targetActors;  // where there are any, they replace the group
  ByteView content;
};
using Request = std::variant<Hello, SetPlayer, JoinLobby, CreateRoom, JoinRoom, LeaveRoom, CloseRoom, ClosePlayer,
                             RoomChanges, Raise>;

// --- From a relay

struct Welcome {};
struct LobbyStatistics {
  std::vector<LobbyInfo> lobbies;
};
struct RoomList {    // after JoinLobby all rooms, later those that have changed
  bool last = true;  // a long list comes in pieces
  std::vector<RoomInfo> rooms;
};
struct Entered {  // the answer to CreateRoom and JoinRoom; the newcomer is the last player
  Room room;
};
struct Refused {  // the other answer
  Failure failure;
};
struct PlayerState {  // of one who has joined, or has changed
  Player player;
};
struct PlayerLeft {
  std::int32_t actorID = 0;
};
struct Raised {
  std::uint8_t code = 0;
  std::int32_t senderID = 0;
  ByteView content;
};
using Notice =
    std::variant<Welcome, LobbyStatistics, RoomList, Entered, Refused, PlayerState, PlayerLeft, RoomChanges, Raised>;

// Replace what `bytes` held. False when a bound is broken: the other end would not take it.
bool Encode(const Request& request, std::vector<std::uint8_t>& bytes);
bool Encode(const Notice& notice, std::vector<std::uint8_t>& bytes);

// None for whatever is cut, too long or out of bounds. An event's content points into `bytes`.
std::optional<Request> DecodeRequest(ByteView bytes);
std::optional<Notice> DecodeNotice(ByteView bytes);

// False, and nothing has changed, when they would outgrow the bounds.
bool Merge(Properties& properties, const Properties& changes);

}  // namespace rt::net
