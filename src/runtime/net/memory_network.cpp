#include "runtime/net/memory_network.h"

#include <random>

#include "runtime/net/relay.h"

namespace rt::net {

struct MemoryNetwork::Medium {
  double now = 0;
  std::mt19937 random;
  Link lastLink = 0;
  std::map<std::uint16_t, End*> listeners;
  std::vector<Relay*> relays;

  double RandomFraction() { return double(random()) / 0x1p32; }
  void ServeRelays() {
    for (Relay* relay : relays) relay->Serve();
  }
};

class MemoryNetwork::End final : public Transport {
 public:
  End(std::shared_ptr<Medium> medium, std::shared_ptr<Line> line, std::uint16_t port)
      : m_medium(std::move(medium)), m_line(std::move(line)), m_port(port) {
    if (port) m_medium->listeners[port] = this;
  }

  ~End() override {
    m_medium->listeners.erase(m_port);
    while (!m_links.empty()) Close(m_links.begin()->first, Cause::ClosedByRelay);
  }

  Link Connect(const Address& address) override {
    Link link = ++m_medium->lastLink;
    RemoteEnd& remote = m_links[link] = {.line = m_line, .heardAt = now()};
    auto listener = m_medium->listeners.find(address.port);
    if (listener == m_medium->listeners.end()) return link;
    remote.end = listener->second;
    remote.line = remote.end->m_line;
    remote.end->m_links[link] = {.end = this, .line = m_line, .heardAt = now()};
    Post(remote, {link, QueuedMessage::Opened});
    return link;
  }

  void Send(Link link, ByteView message, Delivery delivery) override {
    auto found = m_links.find(link);
    if (found == m_links.end() || !found->second.end) return;
    RemoteEnd& remote = found->second;
    m_line->sent += message.size();
    if (remote.end->m_links.at(link).waiting + message.size() <= kMaxQueuedBytes)
      return Post(remote, {link, QueuedMessage::Message, delivery, {message.begin(), message.end()}});
    m_inbox.emplace(now(), QueuedMessage{link, QueuedMessage::Closed, {}, {}, Cause::TooSlow});
    CloseLink(link, remote, Cause::TooSlow);
  }

  void Close(Link link, Cause cause) override {
    if (auto node = m_links.extract(link)) CloseLink(link, node.mapped(), cause);
  }

  void Poll(Handler& handler, int) override {
    if (!m_port) m_medium->ServeRelays();
    for (auto next = m_inbox.begin(); next != m_inbox.end() && next->first <= now();) {
      auto remote = m_links.find(next->second.link);
      if (remote != m_links.end() && !Passes(*remote->second.line, *m_line)) {
        ++next;
        continue;
      }
      auto node = m_inbox.extract(next++);
      if (remote != m_links.end()) Deliver(node.mapped(), remote->second, handler);
    }
    std::vector<Link> silent;
    for (auto& [link, remote] : m_links) {
      // A relay drops clients that don't answer; a client only needs to hear its relay.
      const bool isAnswered = !m_port || Passes(*m_line, *remote.line);
      if (remote.end && isAnswered && Passes(*remote.line, *m_line)) remote.heardAt = now();
      if (now() - remote.heardAt > (m_port ? kRelayTimeout : kClientTimeout)) silent.push_back(link);
    }
    for (Link link : silent) {
      auto remote = m_links.find(link);
      if (remote == m_links.end()) continue;
      bool known = remote->second.opened || !m_port;
      Close(link, Cause::Timeout);
      if (known) handler.OnLost(link, Cause::Timeout);
    }
  }

  bool hasLinks() const override { return !m_links.empty(); }

  // In place of an IP address: each Line is a machine.
  std::string host(Link link) const override {
    auto remote = m_links.find(link);
    return remote == m_links.end() ? ""
                                   : fmt::format("machine {}", static_cast<const void*>(remote->second.line.get()));
  }
  int ping(Link link) const override {
    auto remote = m_links.find(link);
    return remote == m_links.end() ? 0 : int(std::lround(RoundTrip(remote->second) * 1000));
  }
  int resentPacketCount() const override { return m_resentPackets; }
  double now() const override { return m_medium->now; }
  std::uint16_t port() const override { return m_port; }

 private:
  struct QueuedMessage {
    Link link;
    enum { Opened, Message, Closed } kind;
    Delivery delivery = Delivery::Reliable;
    std::vector<std::uint8_t> bytes;
    Cause cause{};
  };
  // The other end of a link.
  struct RemoteEnd {
    End* end = nullptr;  // null if the other end has closed the link, or never existed
    std::shared_ptr<Line> line;
    double heardAt = 0;
    double lastDue[2] = {};   // when the last message sent to it arrives, by Delivery
    std::size_t waiting = 0;  // bytes from it that wait in this end's inbox
    bool opened = false;
  };

  static bool Passes(const Line& from, const Line& to) { return !from.cut && !to.cut && !from.mute && !to.deaf; }
  double RoundTrip(const RemoteEnd& remote) const {
    return 2 * (m_line->delay + remote.line->delay) + m_line->jitter + remote.line->jitter;
  }

  void Post(RemoteEnd& remote, QueuedMessage message) {
    if (!remote.end) return;
    auto isLost = [&] { return m_medium->RandomFraction() >= (1 - m_line->loss) * (1 - remote.line->loss); };
    double due = now() + m_line->delay + remote.line->delay +
                 m_medium->RandomFraction() * (m_line->jitter + remote.line->jitter);
    double& lastDue = remote.lastDue[int(message.delivery)];
    if (message.delivery == Delivery::Unreliable && (!Passes(*m_line, *remote.line) || isLost() || due < lastDue))
      return;
    for (; message.delivery == Delivery::Reliable && isLost(); ++m_resentPackets) due += RoundTrip(remote) + 0.02;
    lastDue = std::max(lastDue, due);
    remote.end->m_links.at(message.link).waiting += message.bytes.size();
    remote.end->m_inbox.emplace(lastDue, std::move(message));
  }

  void CloseLink(Link link, RemoteEnd& remote, Cause cause) {
    Post(remote, {link, QueuedMessage::Closed, {}, {}, cause});
    if (remote.end) std::exchange(remote.end, nullptr)->m_links.at(link).end = nullptr;
  }

  void Deliver(const QueuedMessage& message, RemoteEnd& remote, Handler& handler) {
    remote.waiting -= message.bytes.size();
    switch (message.kind) {
      case QueuedMessage::Opened:
        remote.opened = true;
        if (m_port) Post(remote, {message.link, QueuedMessage::Opened});
        return handler.OnOpened(message.link);
      case QueuedMessage::Message: return handler.OnMessage(message.link, message.bytes, message.delivery);
      case QueuedMessage::Closed: m_links.erase(message.link); return handler.OnLost(message.link, message.cause);
    }
  }

  std::shared_ptr<Medium> m_medium;
  std::shared_ptr<Line> m_line;
  std::uint16_t m_port;  // 0 for a client
  std::map<Link, RemoteEnd> m_links;
  std::multimap<double, QueuedMessage> m_inbox;  // by the time of arrival
  int m_resentPackets = 0;
};

class MemoryNetwork::Machine final : public Network {
 public:
  Machine(std::shared_ptr<Medium> medium, std::shared_ptr<Line> line)
      : m_medium(std::move(medium)), m_line(std::move(line)) {}

  std::unique_ptr<Transport> OpenClient() override { return std::make_unique<End>(m_medium, m_line, 0); }

  std::unique_ptr<RunningRelay> StartRelay(const Address& address, const RelaySettings& settings) override {
    std::uint16_t port = address.port;
    if (m_medium->listeners.contains(port)) return {};
    while (port == 0 || m_medium->listeners.contains(port)) ++port;
    return std::make_unique<Running>(m_medium, std::make_unique<End>(m_medium, m_line, port), settings);
  }

 private:
  struct Running final : RunningRelay {
    Running(std::shared_ptr<Medium> medium, std::unique_ptr<End> end, const RelaySettings& settings)
        : medium(medium), relay(std::move(end), settings) {
      medium->relays.push_back(&relay);
    }
    ~Running() override {
      relay.Serve();  // handles what has arrived, as a real relay's thread would have done by now
      std::erase(medium->relays, &relay);
    }
    std::uint16_t port() const override { return relay.port(); }
    bool hasRooms() const override { return relay.hasRooms(); }

    std::shared_ptr<Medium> medium;
    Relay relay;
  };

  std::shared_ptr<Medium> m_medium;
  std::shared_ptr<Line> m_line;
};

MemoryNetwork::MemoryNetwork(unsigned seed) : m_medium(std::make_shared<Medium>()) {
  m_medium->random.seed(seed);
}

std::shared_ptr<Network> MemoryNetwork::AddMachine(std::shared_ptr<Line> line) {
  return std::make_shared<Machine>(m_medium, std::move(line));
}

void MemoryNetwork::Advance(double seconds) {
  m_medium->ServeRelays();
  m_medium->now += seconds;
  m_medium->ServeRelays();
}

}  // namespace rt::net
