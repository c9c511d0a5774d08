#pragma once

#include <functional>
#include <vector>

#include "runtime/core/object.h"

namespace rt {

// An event of an object, to which others can subscribe. It calls their handlers at once, in the order of subscribing:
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

  // Handlers may add and remove handlers; that takes effect at the next call.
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
  std::shared_ptr<List> m_subscribers;  // copied at every change, so that a call that is running keeps its list
};

}  // namespace rt
