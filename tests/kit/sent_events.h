#pragma once

#include "game/events/all_events.h"

namespace kit {

// The events that go out on the running peer, in order. It has to live for as long as that peer sends.
class SentEvents : public std::vector<rpg::game::IEvent> {
 public:
  SentEvents() {
    rpg::game::TQEvents::sendEvent.Bind([this](std::string_view receiver, auto eventType, rt::Value&& data) {
      emplace_back(receiver, eventType, std::move(data));
    });
  }
  SentEvents(const SentEvents&) = delete;

  std::vector<rpg::game::TQEventType> types() const {
    std::vector<rpg::game::TQEventType> result;
    for (const rpg::game::IEvent& e : *this) result.push_back(e.eventType());
    return result;
  }
};

}  // namespace kit
