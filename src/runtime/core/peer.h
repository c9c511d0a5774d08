#pragma once

#include <atomic>
#include <cassert>
#include <cstddef>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace rt {

// One running instance of the game: all state of the static services belongs to a peer. A program has one; a test of
// online play creates several and steps them in one process.
class Peer {
 public:
  Peer();
  ~Peer();  // runs the exit handlers, then destroys the states, each in reverse order
  Peer(const Peer&) = delete;
  Peer& operator=(const Peer&) = delete;

  // The peer whose code is running on this thread; there must be one.
  static Peer& current() {
    assert(t_current && "no peer is running on this thread");
    return *t_current;
  }
  static bool exists() { return t_current != nullptr; }

  // Adds an exit handler. It runs when the peer ends, while all states still exist: the world destroys its objects
  // there.
  void AddExitHandler(std::function<void()> handler) { m_exitHandlers.push_back(std::move(handler)); }

  // Makes a peer the running one for a scope.
  class Scope {
   public:
    explicit Scope(Peer& peer);
    ~Scope();
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    Peer* m_previous;
  };

  // Hands an action from any thread to the peer's main thread; it runs when the peer next empties its queue. Safe
  // also when the peer ends before: then the action is dropped.
  class Mailbox;
  const std::shared_ptr<Mailbox>& mailbox() const { return m_mailbox; }

 private:
  template <class>
  friend class PerPeer;
  struct State {
    void* data = nullptr;
    void (*destroy)(void*) = nullptr;
  };
  State& StateAt(std::size_t slot);
  static std::size_t NewSlot();

  static constinit inline thread_local Peer* t_current = nullptr;
  std::vector<State> m_states;
  std::vector<std::size_t> m_creationOrder;  // slots in the order of their first use
  std::vector<std::function<void()>> m_exitHandlers;
  std::shared_ptr<Mailbox> m_mailbox;
};

class Peer::Mailbox {
 public:
  void Post(std::function<void()> action);
  bool empty() const { return !m_hasActions; }
  // Takes out what has been posted so far, in order.
  std::vector<std::function<void()>> Take();

 private:
  std::mutex m_lock;
  std::vector<std::function<void()>> m_actions;
  std::atomic<bool> m_hasActions = false;
};

// The data of a static service, one set for each peer, made at its first use:
//   static rt::PerPeer<State> s;   ...   s->counter++;
template <class T>
class PerPeer {
 public:
  PerPeer() : m_slot(Peer::NewSlot()) {}
  T* operator->() const { return &get(); }
  T& operator*() const { return get(); }

  T& get() const {
    Peer& peer = Peer::current();
    if (m_slot < peer.m_states.size() && peer.m_states[m_slot].data)
      return *static_cast<T*>(peer.m_states[m_slot].data);
    return Make(peer);
  }

 private:
  [[gnu::noinline]] T& Make(Peer& peer) const {
    auto made = std::make_unique<T>();
    // Looked up only now: making T may use other states for the first time, which moves this one.
    Peer::State& state = peer.StateAt(m_slot);
    state = {made.release(), [](void* data) { delete static_cast<T*>(data); }};
    peer.m_creationOrder.push_back(m_slot);
    return *static_cast<T*>(state.data);
  }

  std::size_t m_slot;
};

}  // namespace rt
