#include "runtime/core/peer.h"

#include <atomic>
#include <cassert>
#include <mutex>

namespace rt {

static thread_local Peer* t_current = nullptr;

Peer::Peer() : m_mailbox(std::make_shared<Mailbox>()) {}

Peer::~Peer() {
  Scope scope(*this);
  while (!m_wishes.empty()) {
    auto wish = std::move(m_wishes.back());
    m_wishes.pop_back();
    wish();
  }
  while (!m_order.empty()) {
    std::size_t slot = m_order.back();
    State state = m_states[slot];
    state.destroy(state.data);  // still readable by what ends with it
    m_states[slot] = {};
    std::erase(m_order, slot);
  }
}

Peer& Peer::current() {
  assert(t_current && "no peer is running on this thread");
  return *t_current;
}

bool Peer::exists() {
  return t_current != nullptr;
}

Peer::State& Peer::StateAt(std::size_t slot) {
  if (slot >= m_states.size()) m_states.resize(slot + 1);
  return m_states[slot];
}

std::size_t Peer::NewSlot() {
  static std::size_t count = 0;
  return count++;
}

Peer::Scope::Scope(Peer& peer) : m_previous(t_current) {
  t_current = &peer;
}
Peer::Scope::~Scope() {
  t_current = m_previous;
}

struct Peer::Mailbox::Data {
  std::mutex lock;
  std::vector<std::function<void()>> actions;
  std::atomic<bool> filled = false;
};

Peer::Mailbox::Mailbox() : m_data(std::make_unique<Data>()) {}
Peer::Mailbox::~Mailbox() = default;

void Peer::Mailbox::Post(std::function<void()> action) {
  std::lock_guard guard(m_data->lock);
  m_data->actions.push_back(std::move(action));
  m_data->filled = true;
}

bool Peer::Mailbox::empty() const {
  return !m_data->filled;
}

std::vector<std::function<void()>> Peer::Mailbox::Take() {
  std::lock_guard guard(m_data->lock);
  m_data->filled = false;
  return std::move(m_data->actions);
}

}  // namespace rt
