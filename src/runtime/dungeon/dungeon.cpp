#include "runtime/dungeon/dungeon.h"

#include "runtime/dungeon/dungeon_layout.h"
#include "runtime/dungeon/dungeon_room.h"
#include "runtime/scene/world.h"

namespace rt {

namespace {

// Rotations by quarter turns, as constants: a sine may differ in its last digit between machines.
constexpr float kSqrtHalf = 0.70710678f;
constexpr Quat kQuarterTurns[] = {{}, {0, kSqrtHalf, 0, kSqrtHalf}, {0, 1, 0, 0}, {0, -kSqrtHalf, 0, kSqrtHalf}};

Vec3 AtHeight(RoomShape::Point point, float y) {
  return {float(point.x), y, float(point.z)};
}

Dungeon::Tile MakeTile(const DungeonLayout::Room& room, Transform& root) {
  const DungeonRoom& source = *room.shape->source;
  DungeonRoom& made = *World::current().Copy(source, AtHeight(room.at, 0), kQuarterTurns[room.quarterTurns], &root);
  for (std::size_t number = 0; Doorway * doorway : made.doorways()) {
    bool open = room.openDoors[number++];
    if (doorway->_Open) doorway->_Open->SetActive(open);
    if (doorway->_Shut) doorway->_Shut->SetActive(!open);
  }
  return {&made.object(), Bounds::MinMax(AtHeight(room.box.min, source._Min.y), AtHeight(room.box.max, source._Max.y))};
}

// Switches off props of the rule's group in these tiles, at random, until no more are left than the rule says. Props
// that are off already don't count.
void SwitchOffSurplus(std::span<const std::vector<DungeonProp*>> tiles, const DungeonFlow::Props& rule,
                      DungeonRandom& random) {
  std::vector<SceneObject*> props;
  for (const auto& tile : tiles)
    for (DungeonProp* prop : tile) {
      if (prop->_Group != rule.group) continue;
      SceneObject* above = &prop->object();
      while (above->activeSelf()) above = above->parent();
      if (!above->parent()) props.push_back(&prop->object());  // only the root is off: the prop counts
    }
  random.Shuffle(props);
  for (std::size_t i = random.NextWithin(rule.count); i < props.size(); ++i) props[i]->SetActive(false);
}

void ChooseProps(const Dungeon& dungeon, const DungeonFlow& flow, DungeonRandom& random) {
  std::vector<std::vector<DungeonProp*>> tiles;
  for (const Dungeon::Tile& tile : dungeon.tiles) tiles.push_back(tile.object->GetAllInChildren<DungeonProp>());
  for (const DungeonFlow::Props& rule : flow.props) {
    if (!rule.eachRoom) SwitchOffSurplus(tiles, rule, random);
    else
      for (const auto& tile : tiles) SwitchOffSurplus({&tile, 1}, rule, random);
  }
}

void Build(Dungeon& dungeon, const DungeonLayout& layout, const DungeonFlow& flow, DungeonRandom& random) {
  dungeon.root->SetActive(false);
  for (const DungeonLayout::Room& room : layout.rooms)
    dungeon.tiles.push_back(MakeTile(room, dungeon.root->transform()));
  dungeon.mainPathLength = layout.mainPathLength;
  dungeon.bounds = dungeon.tiles[0].bounds;
  for (const Dungeon::Tile& tile : dungeon.tiles) dungeon.bounds.Add(tile.bounds);
  ChooseProps(dungeon, flow, random);

  // Finds locks and key places by their numbers now: once the rooms are activated, they may change.
  auto room = [&](DungeonLayout::Place place) { return dungeon.tiles[place.room].object->Get<DungeonRoom>(); };
  std::vector<std::tuple<std::string, Ref<DungeonLock>, Ref<DungeonKeyPlace>>> locks;
  for (const auto& [key, doorway, place] : layout.locks)
    locks.emplace_back(key, room(doorway)->doorways()[doorway.number]->lock(), room(place)->keyPlaces()[place.number]);

  dungeon.root->SetActive(true);
  for (const auto& [key, lock, place] : locks) {
    lock->OnKeyAssigned(key);
    place->SpawnKey(key);
  }
}

}  // namespace

Dungeon Dungeon::Generate(const DungeonFlow& flow, int seed) {
  DungeonRandom random(seed);
  DungeonLayout layout(flow, random);
  Dungeon dungeon{.root = &World::current().Create("Dungeon")};
  try {
    Build(dungeon, layout, flow, random);
  } catch (...) {
    World::current().DestroyImmediate(dungeon.root.get());
    throw;
  }
  return dungeon;
}

}  // namespace rt
