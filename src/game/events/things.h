/*
 * Points typed_table.h at one topic's table and adds a send overload that clones the caller's
 * transformation.
 */
#pragma once

#define TQ_TABLE "game/events/tables/things.h"
#include "game/events/typed_table.h"

namespace rpg::game::TQEvents {
inline void SendM2A_Transform(Text loid, ITransformation& transform) {
  SendM2A_Transform(loid, transform.Clone());
}
}  // namespace rpg::game::TQEvents
