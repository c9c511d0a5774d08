#pragma once

#include <functional>
#include <vector>

#include "runtime/core/value.h"

namespace rpg {

// A mailbox for what stays on this device: a shop asks the HUD for its window, a torch asks for a save. Nothing is
// called inside a send; each subscriber takes its own copies out when it likes. A scene change ends all subscriptions.
//
//   ClientEvents::Subscribe("HUD", {"open_shop", "notification"});
//   ClientEvents::PopEvents("HUD", "notification", [&](const rt::Value& text) { Show(text.text()); });
class ClientEvents {
 public:
  using EventHandler = std::function<void(const rt::Value& data)>;

  static void Subscribe(std::string_view subscriber, const std::vector<std::string_view>& events);
  static void SendEvent(std::string_view eventName, rt::Value data = {});  // lost when nobody waits at the next pop
  // A handler that throws is logged, and gets the next event.
  static void PopEvents(std::string_view subscriber, std::string_view eventName, const EventHandler& handler);
  static void ProcessNewEvents();  // into the queues of their subscribers; every pop begins with it
  static void ClearEvents();
};

}  // namespace rpg
