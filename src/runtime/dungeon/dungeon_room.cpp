#include "runtime/dungeon/dungeon_room.h"

#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rt::Doorway) {
  type.editor("_Width", &Doorway::_Width).editor("_Open", &Doorway::_Open).editor("_Shut", &Doorway::_Shut);
}

RT_DESCRIBE(rt::DungeonRoom) {
  type.editor("_Min", &DungeonRoom::_Min).editor("_Max", &DungeonRoom::_Max).editor("_Turns", &DungeonRoom::_Turns);
}

RT_DESCRIBE(rt::DungeonProp) {
  type.editor("_Group", &DungeonProp::_Group);
}

namespace rt {

DungeonLock* Doorway::lock() const {
  return object().GetInChildren<DungeonLock>();
}

std::vector<Doorway*> DungeonRoom::doorways() const {
  return object().GetAllInChildren<Doorway>();
}

std::vector<DungeonKeyPlace*> DungeonRoom::keyPlaces() const {
  std::vector<Doorway*> all = doorways();
  auto alwaysOn = [&](const SceneObject* inner) {
    for (; inner != &object(); inner = inner->parent()) {
      auto switches = [&](Doorway* doorway) { return doorway->_Open == inner || doorway->_Shut == inner; };
      if (!inner->activeSelf() || inner->Get<DungeonProp>() || std::ranges::any_of(all, switches)) return false;
    }
    return true;
  };
  std::vector<DungeonKeyPlace*> places;
  object().Visit([&](SceneObject& inner) {
    if (auto* place = inner.Get<DungeonKeyPlace>(); place && alwaysOn(&inner)) places.push_back(place);
    return false;
  });
  return places;
}

}  // namespace rt
