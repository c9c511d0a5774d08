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

  double Draw() { return double(random()) / 0x1p32; }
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
    Far& far = m_links[link] = {.line = m_line, .heardAt = now()};
    auto listener = m_medium->listeners.find(address.port);
    if (listener == m_medium->listeners.end()) return link;
    far.end = listener->second;
    far.line = far.end->m_line;
    far.end->m_links[link] = {.end = this, .line = m_line, .heardAt = now()};
    Post(far, {link, Parcel::Opened});
    return link;
  }

  void Send(Link link, ByteView message, Delivery delivery) override {
    auto found = m_links.find(link);
    if (found == m_links.end() || !found->second.end) return;
    Far& far = found->second;
    m_line->sent += message.size();
    if (far.end->m_links.at(link).waiting + message.size() <= kMostWaiting)
      return Post(far, {link, Parcel::Message, delivery, {message.begin(), message.end()}});
    m_inbox.emplace(now(), Parcel{link, Parcel::Closed, {}, {}, Cause::TooSlow});
    HangUp(link, far, Cause::TooSlow);
  }

  void Close(Link link, Cause cause) override {
    if (auto node = m_links.extract(link)) HangUp(link, node.mapped(), cause);
  }

  void Poll(Handler& handler, int) override {
    if (!m_port) m_medium->ServeRelays();
    for (auto next = m_inbox.begin(); next != m_inbox.end() && next->first <= now();) {
      auto far = m_links.find(next->second.link);
      if (far != m_links.end() && IsCut(far->second)) {
        ++next;
        continue;
      }
      auto node = m_inbox.extract(next++);
      if (far != m_links.end()) Deliver(node.mapped(), far->second, handler);
    }
    std::vector<Link> silent;
    for (auto& [link, far] : m_links) {
      if (far.end && !IsCut(far)) far.heardAt = now();
      if (now() - far.heardAt > (m_port ? kRelayTimeout : kClientTimeout)) silent.push_back(link);
    }
    for (Link link : silent) {
      auto far = m_links.find(link);
      if (far == m_links.end()) continue;
      bool known = far->second.opened || !m_port;
      Close(link, Cause::Timeout);
      if (known) handler.OnLost(link, Cause::Timeout);
    }
  }

  bool hasLinks() const override { return !m_links.empty(); }

  // In place of an IP address: each Line is a machine.
  std::string host(Link link) const override {
    auto far = m_links.find(link);
    return far == m_links.end() ? "" : fmt::format("machine {}", static_cast<const void*>(far->second.line.get()));
  }
  int ping(Link link) const override {
    auto far = m_links.find(link);
    return far == m_links.end() ? 0 : int(std::lround(RoundTrip(far->second) * 1000));
  }
  int resent() const override { return m_resent; }
  double now() const override { return m_medium->now; }
  std::uint16_t port() const override { return m_port; }

 private:
  struct Parcel {
    Link link;
    enum { Opened, Message, Closed } kind;
    Delivery delivery = Delivery::Reliable;
    std::vector<std::uint8_t> bytes;
    Cause cause{};
  };
  // The other end of a link.
  struct Far {
    End* end = nullptr;  // null if the other end has closed the link, or never existed
    std::shared_ptr<Line> line;
    double heardAt = 0;
    double lastDue[2] = {};   // when the last message sent to it arrives, by Delivery
    std::size_t waiting = 0;  // bytes from it that wait in this end's inbox
    bool opened = false;
  };

  bool IsCut(const Far& far) const { return m_line->cut || far.line->cut; }
  double RoundTrip(const Far& far) const {
    return 2 * (m_line->delay + far.line->delay) + m_line->jitter + far.line->jitter;
  }

  void Post(Far& far, Parcel parcel) {
    if (!far.end) return;
    auto isLost = [&] { return m_medium->Draw() >= (1 - m_line->loss) * (1 - far.line->loss); };
    double due = now() + m_line->delay + far.line->delay + m_medium->Draw() * (m_line->jitter + far.line->jitter);
    double& lastDue = far.lastDue[int(parcel.delivery)];
    if (parcel.delivery == Delivery::Unreliable && (IsCut(far) || isLost() || due < lastDue)) return;
    for (; parcel.delivery == Delivery::Reliable && isLost(); ++m_resent) due += RoundTrip(far) + 0.02;
    lastDue = std::max(lastDue, due);
    far.end->m_links.at(parcel.link).waiting += parcel.bytes.size();
    far.end->m_inbox.emplace(lastDue, std::move(parcel));
  }

  void HangUp(Link link, Far& far, Cause cause) {
    Post(far, {link, Parcel::Closed, {}, {}, cause});
    if (far.end) std::exchange(far.end, nullptr)->m_links.at(link).end = nullptr;
  }

  void Deliver(const Parcel& parcel, Far& far, Handler& handler) {
    far.waiting -= parcel.bytes.size();
    switch (parcel.kind) {
      case Parcel::Opened:
        far.opened = true;
        if (m_port) Post(far, {parcel.link, Parcel::Opened});
        return handler.OnOpened(parcel.link);
      case Parcel::Message: return handler.OnMessage(parcel.link, parcel.bytes, parcel.delivery);
      case Parcel::Closed: m_links.erase(parcel.link); return handler.OnLost(parcel.link, parcel.cause);
    }
  }

  std::shared_ptr<Medium> m_medium;
  std::shared_ptr<Line> m_line;
  std::uint16_t m_port;  // 0 for a client
  std::map<Link, Far> m_links;
  std::multimap<double, Parcel> m_inbox;  // by the time of arrival
  int m_resent = 0;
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
