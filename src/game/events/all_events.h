#pragma once

// Includes all events, for the few files that deal with every one.
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
