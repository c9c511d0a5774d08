#pragma once

#define TQ_TABLE "game/events/tables/story.h"
#include "game/events/typed_table.h"
