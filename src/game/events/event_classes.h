#pragma once

// Declares the classes of all events, for the few headers that hear dozens. Whoever includes it is compiled anew for
// each new event, so others declare their own few (typed_events.h).
namespace rpg::ev {
#define TQ_EVENT(number, name, ...) struct name;
#include "game/events/tq_event_table.h"
#define TQ_CUSTOM(Name, ...) struct Name;
#include "game/events/custom_event_table.h"
}  // namespace rpg::ev
