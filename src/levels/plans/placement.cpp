#include "levels/plans/placement.h"

RT_DESCRIBE(rpg::plans::Placement) {
  RT_EDITOR(drop, hidden, regrows, state, location, enter, complete, spawn, special, chance);
  type.editor("lies", &Placement::dropItem);
  RT_EDITOR(amount);
}

RT_DESCRIBE(rpg::plans::StartPoint) {}
