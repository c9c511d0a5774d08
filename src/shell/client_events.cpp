#include "shell/client_events.h"

#include "foundation/log.h"
#include "runtime/core/ordered_map.h"
#include "runtime/core/peer.h"

namespace rpg {

namespace {

using Queue = std::vector<rt::Value>;
using Queues = rt::OrderedMap<std::string, Queue>;  // by subscriber

struct ClientQueues {
  rt::OrderedMap<std::string, Queues> events;
  std::vector<std::pair<std::string, rt::Value>> newEvents;
};
rt::PerPeer<ClientQueues> s_queues;

}  // namespace

void ClientEvents::Subscribe(std::string_view subscriber, const std::vector<std::string_view>& events) {
  if (subscriber.empty()) return;
  for (std::string_view eventName : events)
    if (!eventName.empty()) s_queues->events[eventName][subscriber];
}

void ClientEvents::SendEvent(std::string_view eventName, rt::Value data) {
  if (!eventName.empty()) s_queues->newEvents.emplace_back(eventName, std::move(data));
}

void ClientEvents::ProcessNewEvents() {
  for (auto& [eventName, data] : s_queues->newEvents)
    if (Queues* queues = s_queues->events.Get(eventName))
      for (auto& [subscriber, queue] : *queues) queue.push_back(data);
  s_queues->newEvents.clear();
}

void ClientEvents::PopEvents(std::string_view subscriber, std::string_view eventName, const EventHandler& handler) {
  if (eventName.empty()) return;
  ProcessNewEvents();
  Queues* queues = s_queues->events.Get(eventName);
  Queue* queue = queues ? queues->Get(subscriber) : nullptr;
  if (!queue) return;
  for (const rt::Value& data : std::exchange(*queue, {})) {  // taken out first: a handler may subscribe, pop or clear
    try {
      handler(data);
    } catch (...) {
      vald::LOG::Exception(fmt::format("ClientEvents.PopEvent: subscriber={0} eventName={1}", subscriber, eventName));
    }
  }
}

void ClientEvents::ClearEvents() {
  *s_queues = {};
}

}  // namespace rpg
