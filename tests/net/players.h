#pragma once

#include <fstream>
#include <sstream>

#include "game/events/all_events.h"
#include "game/events/game_events.h"
#include "kit/hex.h"
#include "kit/memory_room.h"
#include "net/net_server.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

namespace players {

// A peer with its network server; offline until it is given a room.
struct Player {
  rt::Peer peer;
  rt::Ref<rpg::NetServer> server;

  explicit Player(kit::MemoryRoom* room = nullptr) {
    rt::Peer::Scope scope(peer);
    server = &rt::World::current().Create("@NetServer").Add<rpg::NetServer>();
    rpg::game::TQEvents::sendEvent.Bind([this](std::string_view receiver, auto type, rt::Value&& data) {
      server->SendGameEvent(receiver, type, std::move(data));
    });
    if (room) room->Join(*server);
  }

  // Takes what the relay has for it.
  void Listen() {
    rt::Peer::Scope scope(peer);
    rt::World::current().Frame(0.02f);
  }

  std::vector<rpg::NetServer::Event> TakeReceived() {
    std::vector<rpg::NetServer::Event> events;
    while (auto e = server->PopEvent()) events.push_back(std::move(*e));
    return events;
  }
};

// A line of corpus.txt.
struct Sample {
  std::string line;
  bool toMaster = false;
  std::uint8_t code = 0;
  vald::Bytes bytes;
  std::size_t taken = 0;
  std::string error;
};

inline std::vector<Sample> ReadCorpus() {
  std::vector<Sample> samples;
  std::ifstream file("tests/net/corpus.txt");
  for (std::string line; std::getline(file, line);) {
    if (line.empty() || line[0] == '#') continue;
    std::istringstream row(line);
    std::string cells[5];
    for (std::string& cell : cells) std::getline(row >> std::ws, cell, '|');
    samples.push_back({line, cells[0].starts_with("master"), std::uint8_t(std::stoi(cells[1])), kit::FromHex(cells[2]),
                       std::stoul(cells[3]), cells[4]});
  }
  return samples;
}

}  // namespace players
