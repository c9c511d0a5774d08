#pragma once

#define TQ_TABLE "game/events/tables/heroes.h"
#include "game/events/typed_table.h"
