/*
 * Builds the enumerators from both kinds of table rows, each with its explicit number.
 */
#pragma once

#include "game/events/tq_event_type.h"

namespace rpg::game {

enum class TQEventType : std::uint8_t {
#define TQ_TYPE(number, name, sender) name = number,
#define TQ_EVENT(number, name, ...) name = number,
#include "game/events/tq_event_table.h"
};

}  // namespace rpg::game
