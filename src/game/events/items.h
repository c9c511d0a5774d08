#pragma once

#define TQ_TABLE "game/events/tables/items.h"
#include "game/events/typed_table.h"
