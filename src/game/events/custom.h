/*
 * Makes a class of each row of the custom event table, which tells its events apart from other
 * custom events by name, since all of them share the same few event types.
 */
#pragma once

#define TQ_TABLE "game/events/tables/custom.h"
#include "game/events/typed_table.h"

namespace rpg::game {

constexpr std::array kCustomEventTypes{ev::A2A_CustomEvent::kTypes[0], ev::M2A_CustomEvent::kTypes[0],
                                       ev::M2O_CustomEvent::kTypes[0], ev::S2S_CustomEvent::kTypes[0]};

// The name of a custom event; empty for any other event.
std::string_view CustomEventName(const IEvent& e);

}  // namespace rpg::game

namespace rpg::ev {

// The routes in a row are dropped here: TrapOff is listed for M2O alone, yet its class has all
// four types, and Is looks only at the name.
#define TQ_CUSTOM(Name, name, Record, ...)                                              \
  struct Name : game::EventWith<game::TQEvents::Record> {                               \
    using EventWith::EventWith;                                                         \
    static constexpr char kName[] = name;                                               \
    static constexpr auto kTypes = game::kCustomEventTypes;                             \
    static bool Is(const game::IEvent& e) { return game::CustomEventName(e) == kName; } \
  };
#include "game/events/custom_event_table.h"

}  // namespace rpg::ev
