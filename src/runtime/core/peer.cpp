/*
 * Ends a peer, switches the running one and passes actions between threads. The destructor opens
 * its own Scope, so that exit handlers and dying states can still reach PerPeer data.
 */
#include "runtime/core/peer.h"

#include <utility>

namespace rt {

Peer::Peer() : m_mailbox(std::make_shared<Mailbox>()) {}

Peer::~Peer() {
  Scope scope(*this);
  while (!m_exitHandlers.empty()) {
    auto handler = std::move(m_exitHandlers.back());
    m_exitHandlers.pop_back();
    handler();
  }
  while (!m_creationOrder.empty()) {
    std::size_t slot = m_creationOrder.back();
    State state = m_states[slot];
    state.destroy(state.data);  // the state remains readable meanwhile, for the objects that it owns
    m_states[slot] = {};
    // Destroying a state may create others, which then stand last: so the slot is removed by
    // value, and the loop goes on to the new ones.
    std::erase(m_creationOrder, slot);
  }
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

void Peer::Mailbox::Post(std::function<void()> action) {
  std::lock_guard guard(m_lock);
  m_actions.push_back(std::move(action));
  m_hasActions = true;
}

std::vector<std::function<void()>> Peer::Mailbox::Take() {
  std::lock_guard guard(m_lock);
  m_hasActions = false;
  // The lock is free again before the caller runs the actions, so these can post.
  return std::exchange(m_actions, {});
}

}  // namespace rt
