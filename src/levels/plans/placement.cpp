#include "levels/plans/placement.h"

RT_DESCRIBE(rpg::plans::Placement) {
  type.editor("drop", &Placement::drop)
      .editor("hidden", &Placement::hidden)
      .editor("regrows", &Placement::regrows)
      .editor("state", &Placement::state)
      .editor("location", &Placement::location)
      .editor("enter", &Placement::enter)
      .editor("complete", &Placement::complete)
      .editor("spawn", &Placement::spawn)
      .editor("special", &Placement::special)
      .editor("chance", &Placement::chance)
      .editor("lies", &Placement::dropItem)
      .editor("amount", &Placement::amount);
}

RT_DESCRIBE(rpg::plans::StartPoint) {}
