#pragma once

#include <functional>
#include <vector>

#include "runtime/core/object.h"

namespace rt {

// Something that an object tells whoever wants to know, at once and in the order of subscribing:
//   server.onPlayerDisconnected.Add(this, [this](int actorID) { ... });
// A handler is called for as long as its owner lives.
template <class... Args>
class Signal {
 public:
  using Handler = std::function<void(Args...)>;

  void Add(Object* owner, Handler handler) {
    Remove(nullptr);
    m_subscribers->push_back({owner, std::move(handler)});
  }
  void Remove(const Object* owner) {
    m_subscribers = m_subscribers ? std::make_shared<List>(*m_subscribers) : std::make_shared<List>();
    std::erase_if(*m_subscribers, [&](const Subscriber& subscriber) { return subscriber.owner == owner; });
  }

  // Handlers may add and remove handlers; that counts from the next call on.
  void operator()(Args... args) const {
    if (auto subscribers = m_subscribers)
      for (const Subscriber& subscriber : *subscribers)
        if (subscriber.owner) subscriber.handler(args...);
  }

 private:
  struct Subscriber {
    Ref<Object> owner;
    Handler handler;
  };
  using List = std::vector<Subscriber>;
  std::shared_ptr<List> m_subscribers;  // a new one at every change: a call that is running keeps the old
};

}  // namespace rt
