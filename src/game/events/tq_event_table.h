// Every event of the game: one in each row, and a table for each topic. The enumeration, the names, the routes, the
// send functions and the permissions are generated from the tables. Before you include this file, define TQ_EVENT: it
// says what becomes of a row.
//
//   TQ_EVENT(number, name, who may send it, (parameters of TQEvents::Send<name>), receiver id, data)
//   TQ_TYPE(number, name, who may send it)   a number that nobody sends; may be left undefined
//
// The numbers are sent over the network: never change one, and give a new event the next one
// (tests/game/tq_events_test.cpp lists them). The first three letters of a name are its route (tq_event_type.h).
// event_sender.h explains who may send an event, and in whose name. Events of a new topic get a table of their own,
// listed here, and a header like heroes.h, listed in all_events.h: then only the files that use them are compiled anew.
#ifndef TQ_TYPE
#define TQ_TYPE(...)
#endif

TQ_TYPE(0, Invalid, ThisPeerOnly)
TQ_TYPE(86, LocalServerEvent, ThisPeerOnly)  // an event of the co-op layer, which puts it straight onto the bus
TQ_TYPE(89, _Last_, ThisPeerOnly)            // no event: older versions know this number

#include "game/events/tables/custom.h"
#include "game/events/tables/fights.h"
#include "game/events/tables/heroes.h"
#include "game/events/tables/items.h"
#include "game/events/tables/story.h"
#include "game/events/tables/things.h"

#undef TQ_EVENT
#undef TQ_TYPE
