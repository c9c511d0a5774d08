// Every event of the game, a row each in a table for each concern. The enumeration, the names, the routes, the send
// operations and who is believed are all made from them: whoever includes this file says first what a row becomes.
//
//   TQ_EVENT(number, name, who may send it, (parameters of TQEvents::Send<name>), receiver id, data)
//   TQ_TYPE(number, name, who may send it)   a number that nobody sends; may be left undefined
//
// The numbers cross the network: never change one, and give a new event the next one (tests/game/tq_events_test.cpp
// lists them). The first three letters of a name are its route (tq_event_type.h). Who may send it, and in whose name,
// is a word of event_sender.h, which explains them. What is about something else gets a table of its own, listed here,
// and a header like heroes.h, listed in all_events.h: then only who needs it is compiled anew.
#ifndef TQ_TYPE
#define TQ_TYPE(...)
#endif

TQ_TYPE(0, Invalid, ThisPeerOnly)
TQ_TYPE(86, LocalServerEvent, ThisPeerOnly)  // the co-op layer puts it straight onto the bus
TQ_TYPE(89, _Last_, ThisPeerOnly)            // a number that older versions know, and no event

#include "game/events/tables/custom.h"
#include "game/events/tables/fights.h"
#include "game/events/tables/heroes.h"
#include "game/events/tables/items.h"
#include "game/events/tables/story.h"
#include "game/events/tables/things.h"

#undef TQ_EVENT
#undef TQ_TYPE
