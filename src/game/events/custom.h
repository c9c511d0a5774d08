#pragma once

#define TQ_TABLE "game/events/tables/custom.h"
#include "game/events/typed_table.h"

namespace rpg::game {

constexpr std::array kCustomEventTypes{ev::A2A_CustomEvent::kTypes[0], ev::M2A_CustomEvent::kTypes[0],
                                       ev::M2O_CustomEvent::kTypes[0], ev::S2S_CustomEvent::kTypes[0]};

// The name of a custom event; none for any other event.
std::string_view CustomEventName(const IEvent& e);

namespace ev {

#define TQ_CUSTOM(Name, name, Record, ...)                                  \
  struct Name : EventWith<TQEvents::Record> {                               \
    using EventWith::EventWith;                                             \
    static constexpr char kName[] = name;                                   \
    static constexpr auto kTypes = kCustomEventTypes;                       \
    static bool Is(const IEvent& e) { return CustomEventName(e) == kName; } \
  };
#include "game/events/custom_event_table.h"

}  // namespace ev
}  // namespace rpg::game
