#include "runtime/dungeon/dungeon_flow.h"

#include "runtime/scene/scene_object.h"

RT_DESCRIBE_NESTED(rt::DungeonFlow, Stretch) {
  RT_EDITOR(rooms, count, lock, branches, branchLength, ends, loops);
}

RT_DESCRIBE_NESTED(rt::DungeonFlow, Props) {
  RT_EDITOR(group, count, eachRoom);
}

RT_DESCRIBE(rt::DungeonFlow) {
  RT_EDITOR(sets, stretches, passages, passagePercent, span, props);
}
