#pragma once

#include "net/net_server.h"
#include "shell/services/game_version.h"

namespace rpg {

// A game in the lobby's list. A property of its room that is missing, or has another type, reads as its default.
class NetServer::Game {
 public:
  Game(NetServer& server, std::shared_ptr<const rt::net::RoomInfo> room);

  rt::Signal<const Game&> onVerifiedNameChanged;

  // Read once, when the list arrived
  std::string gameName, ownerID, ownerName;
  // The names to show, once they have been checked.
  std::string verifiedGameName = "loading...", verifiedOwnerName = "loading...";
  std::string pw, salt1, salt2;
  CloudRegionCode gameRegion;
  int gamePing;
  game::GameDifficulty difficulty;
  std::vector<int> heroLevels;
  std::optional<GameVersion> gameVersion;
  vald::SocialNetworkType socialNetwork;
  bool blockCrossplay;

  // Always up to date
  const std::string& gameID() const { return m_room->name; }
  int playerCount() const { return m_room->playerCount; }
  int maxPlayerCount() const { return m_room->maxPlayers; }
  bool full() const { return playerCount() == maxPlayerCount(); }
  bool removed() const { return m_room->removedFromList && !full(); }
  bool canJoin() const { return !full() && netCompatible() && !m_room->removedFromList; }
  std::string customData() const;

  bool needPassword() const { return !pw.empty(); }
  bool netCompatible() const { return m_netCompatible; }
  int ping() const { return gamePing + (m_server ? m_server->ping() : 0); }  // round trip to the game's master
  std::string_view region() const { return GetRegionName(gameRegion); }

 private:
  rt::Ref<NetServer> m_server;
  std::shared_ptr<const rt::net::RoomInfo> m_room;
  bool m_netCompatible;
};

}  // namespace rpg
