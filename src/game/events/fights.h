#pragma once

#define TQ_TABLE "game/events/tables/fights.h"
#include "game/events/typed_table.h"

namespace rpg::game::TQEvents {
inline void S2S_SendFrozen(Text loid, float duration) {
  SendS2S_Frozen(loid, duration);
}
}  // namespace rpg::game::TQEvents
