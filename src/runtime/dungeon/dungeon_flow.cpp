#include "runtime/dungeon/dungeon_flow.h"

#include "runtime/scene/scene_object.h"

RT_DESCRIBE_NESTED(rt::DungeonFlow, Stretch) {
  type.editor("rooms", &Stretch::rooms)
      .editor("count", &Stretch::count)
      .editor("lock", &Stretch::lock)
      .editor("branches", &Stretch::branches)
      .editor("branchLength", &Stretch::branchLength)
      .editor("ends", &Stretch::ends)
      .editor("loops", &Stretch::loops);
}

RT_DESCRIBE_NESTED(rt::DungeonFlow, Props) {
  type.editor("group", &Props::group).editor("count", &Props::count).editor("eachRoom", &Props::eachRoom);
}

RT_DESCRIBE(rt::DungeonFlow) {
  type.editor("sets", &DungeonFlow::sets)
      .editor("stretches", &DungeonFlow::stretches)
      .editor("passages", &DungeonFlow::passages)
      .editor("passagePercent", &DungeonFlow::passagePercent)
      .editor("span", &DungeonFlow::span)
      .editor("props", &DungeonFlow::props);
}
