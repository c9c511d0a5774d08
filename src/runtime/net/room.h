#pragma once

#include <optional>
#include <span>
#include <variant>

#include "runtime/core/type.h"

// Types that a relay and its clients share.
namespace rt::net {

using ByteView = std::span<const std::uint8_t>;

// A byte and an int arrive as different types. Setting std::monostate removes a property.
using Property = std::variant<std::monostate, bool, std::uint8_t, std::int32_t, std::string>;
using Properties = OrderedMap<std::string, Property>;

// Nullopt if the property is missing or has another type.
template <class T>
std::optional<T> Read(const Properties& properties, std::string_view key) {
  const T* value = std::get_if<T>(properties.Get(key));
  return value ? std::optional(*value) : std::nullopt;
}

struct Player {
  std::int32_t actorID = 0;  // from 1, in the order of joining a room; 0 outside
  std::string name;
  Properties properties;
};

struct RoomOptions {
  std::string lobby;  // empty: the default one
  std::uint8_t maxPlayers = 4;
  bool visible = true;
  Properties properties;
  std::vector<std::string> lobbyKeys;  // the properties that the lobby shows
  std::string password;                // only who sends the same may join; the relay shows it to nobody
};

// A room as its lobby lists it.
struct RoomInfo {
  std::string name;
  std::uint8_t playerCount = 0, maxPlayers = 0;
  bool removedFromList = false;  // the room has ended, or is closed to new players
  Properties properties;
};

// A room as its players see it.
struct Room {
  std::string name;
  Properties properties;
  std::vector<Player> players;  // in the order of joining; the first is the master
};

struct LobbyInfo {
  std::string name;
  std::int32_t playerCount = 0, roomCount = 0;
};

enum class Group : std::uint8_t { Others, All, MasterClient };

enum class Delivery : std::uint8_t {
  Reliable,  // arrives once, and in the order of sending
  // May get lost; never arrives after a newer unreliable one, nor waits for reliable ones. For short messages: what
  // doesn't fit into one datagram is sent reliably.
  Unreliable,
};

// Why something has failed. The numbers are sent over the network: never change one.
enum class Cause : std::int32_t {
  Timeout = 1,
  ClosedByRelay,
  ClosedByClient,
  ClosedByMaster,
  BrokenRule,  // a message that is malformed or out of bounds, or too many of them
  TooSlow,     // the send queue to this peer was full: it reads too slowly
  InvalidAuthentication,
  InvalidRegion = 32756,
  MaxCcuReached = 32757,
  GameDoesNotExist = 32758,
  NoRandomMatchFound = 32760,
  ServerFull = 32762,
  GameClosed = 32764,
  GameFull = 32765,
  GameIdAlreadyExists = 32766,
};
RT_ENUM(Cause, Timeout, ClosedByRelay, ClosedByClient, ClosedByMaster, BrokenRule, TooSlow, InvalidAuthentication,
        InvalidRegion, MaxCcuReached, GameDoesNotExist, NoRandomMatchFound, ServerFull, GameClosed, GameFull,
        GameIdAlreadyExists)

struct Failure {
  std::int32_t code = 0;  // a Cause, or a code that a newer relay has added
  std::string message;
};

}  // namespace rt::net
