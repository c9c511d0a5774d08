#pragma once

#include <functional>
#include <vector>

#include "runtime/core/value.h"

namespace rpg {

// An event bus for events that stay on this device: a shop asks the HUD for its window, a torch asks for a save.
// SendEvent only queues an event; each subscriber handles its own copy when it calls PopEvents. A change of scene ends
// all subscriptions.
//
//   ClientEvents::Subscribe("HUD", {"open_shop", "notification"});
//   ClientEvents::PopEvents("HUD", "notification", [&](const rt::Value& text) { Show(text.text()); });
class ClientEvents {
 public:
  using EventHandler = std::function<void(const rt::Value& data)>;

  static void Subscribe(std::string_view subscriber, const std::vector<std::string_view>& events);
  // lost if nobody is subscribed at the next pop
  static void SendEvent(std::string_view eventName, rt::Value data = {});
  // If the handler throws, that is logged, and the handler gets the next event.
  static void PopEvents(std::string_view subscriber, std::string_view eventName, const EventHandler& handler);
  static void ProcessNewEvents();  // Moves new events into the queues of their subscribers. Every pop begins with it.
  static void ClearEvents();
};

}  // namespace rpg
