#pragma once

#include "net/net_server.h"
#include "runtime/net/memory_network.h"
#include "shell/build_settings.h"

namespace kit {

// A room on a relay in memory, for tests that begin after the lobby. The first to join is its master; the others hear
// of a newcomer in their next frame.
class MemoryRoom {
 public:
  using Line = rt::net::MemoryNetwork::Line;

  // Call it on the server's peer. Returns the server's connection, which is perfect at first: delay and loss need
  // `network.Advance` in every frame.
  std::shared_ptr<Line> Join(rpg::NetServer& server) {
    std::shared_ptr<Line> line = Plug(server);
    server.Connect({rpg::NetServer::ConnectionType::Lan});
    Enter(server.relay());
    return line;
  }

  // Only connects the server to the relay's machine, for the lobby's LAN mode.
  std::shared_ptr<Line> Plug(rpg::NetServer& server) {
    auto line = std::make_shared<Line>();
    if (!m_relay) {
      m_applicationID = rpg::BuildSettings::Get("relayApplicationID");
      m_relay = network.AddMachine()->StartRelay({"127.0.0.1"}, {m_applicationID});
    }
    rpg::BuildSettings::Set("server", "127.0.0.1");
    server.relay().UseNetwork(network.AddMachine(line));
    return line;
  }

  // Lets a client without a game join, to listen or to forge events. Call it after the master has joined.
  void Join(rt::net::RelayClient& client) {
    client.UseNetwork(network.AddMachine());
    client.Connect({.mode = rt::net::RelayClient::Mode::SelfHosted,
                    .applicationID = m_applicationID,
                    .clientVersion = "universal",
                    .server = rt::net::Address{"127.0.0.1"}});
    Enter(client);
  }

  rt::net::MemoryNetwork network;

 private:
  void Enter(rt::net::RelayClient& client) {
    for (int answers = 0; answers < 3; ++answers) client.Service();
    rt::net::RoomOptions options{.maxPlayers = 8};
    options.properties["fkick"] = true;  // the type in which settings arrive
    client.JoinRoom("room");
    client.Service();
    if (!client.room()) client.CreateRoom("room", options);
    client.Service();
    if (!client.room()) throw std::runtime_error("the room can't be entered");
    network.Advance(20);  // the relay lets newcomers send little at first
  }

  std::string m_applicationID;
  std::unique_ptr<rt::net::RunningRelay> m_relay;
};

}  // namespace kit
