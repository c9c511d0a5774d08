#pragma once

#define TQ_TABLE "game/events/tables/fights.h"
#include "game/events/typed_table.h"

namespace rpg::game {
namespace TQEvents {
void S2S_SendFrozen(Text loid, float duration);
}
namespace ev {
TQ_TYPED(129, S2S_Frozen, float)
}
}  // namespace rpg::game
