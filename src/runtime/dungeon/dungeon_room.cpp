#include "runtime/dungeon/dungeon_room.h"

#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rt::Doorway) {
  RT_EDITOR(_Width, _Open, _Shut);
}

RT_DESCRIBE(rt::DungeonRoom) {
  RT_EDITOR(_Min, _Max, _Turns);
}

RT_DESCRIBE(rt::DungeonProp) {
  RT_EDITOR(_Group);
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
