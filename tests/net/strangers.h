#pragma once

#include "runtime/net/relay_client.h"

// Who talks to a relay without being a game.
namespace strangers {

using namespace rt::net;
using Bytes = std::vector<std::uint8_t>;

// A client that keeps the rules, and notes what it is told.
struct Guest final : RelayClient::Listener {
  struct Event {
    int sender;
    Bytes content;
  };
  RelayClient client{*this};
  std::vector<Event> events;
  std::optional<Cause> end;

  Guest(std::shared_ptr<Network> network, std::uint16_t port) {
    client.UseNetwork(std::move(network));
    client.Connect({.mode = RelayClient::Mode::SelfHosted, .server = Address{"127.0.0.1", port}});
  }
  void OnEvent(std::uint8_t, ByteView content, int sender) override {
    events.push_back({sender, {content.begin(), content.end()}});
  }
  void OnFailedToConnect(Cause cause) override { end = cause; }
  void OnConnectionLost(Cause cause) override { end = cause; }
};

// One end of a link that says whatever it likes.
struct Forger final : Transport::Handler {
  std::unique_ptr<Transport> transport;
  Link link = 0;
  std::vector<Bytes> heard;
  std::optional<Cause> end;

  Forger(Network& network, std::uint16_t port)
      : transport(network.OpenClient()), link(transport->Connect({"127.0.0.1", port})) {}
  void Say(ByteView bytes) { transport->Send(link, bytes, Delivery::Reliable); }
  void Ask(const Request& request) { Say(Encoded(request)); }
  void Poll() { transport->Poll(*this); }

  static Bytes Encoded(const Request& request) {
    Bytes bytes;
    Encode(request, bytes);  // also what breaks a bound
    return bytes;
  }
  void OnOpened(Link) override {}
  void OnMessage(Link, ByteView message, Delivery) override { heard.emplace_back(message.begin(), message.end()); }
  void OnLost(Link, Cause cause) override { end = cause; }
};

}  // namespace strangers
