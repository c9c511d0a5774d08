#include "runtime/dungeon/room_shape.h"

#include "runtime/dungeon/dungeon_room.h"
#include "runtime/dungeon/dungeon_settings.h"
#include "runtime/scene/scene_object.h"

namespace rt {

namespace {

constexpr float kRoundingTolerance = 0.001f;

[[noreturn]] void Refuse(const Component& where, std::string_view why) {
  throw std::runtime_error(fmt::format("dungeon room {}: {}", where.object().path(), why));
}

RoomShape::Point ToWholeMetres(Vec3 point, float tolerance, const Component& where) {
  Vec3 whole{std::round(point.x), point.y, std::round(point.z)};
  if (Distance(point, whole) > tolerance + kRoundingTolerance) Refuse(where, "not at whole metres");
  return {int(whole.x), int(whole.z)};
}

}  // namespace

RoomShape::RoomShape(const DungeonRoom& room)
    : source(&room),
      box{ToWholeMetres(room._Min, 0, room), ToWholeMetres(room._Max, 0, room)},
      keyPlaces(room.keyPlaces().size()) {
  if (box.min.x >= box.max.x || box.min.z >= box.max.z || room._Min.y >= room._Max.y) Refuse(room, "its box is empty");
  for (const Doorway* doorway : room.doorways()) {
    Vec3 local = room.transform().ToLocal(doorway->transform().position());
    Point at = ToWholeMetres(local, dungeonSettings->doorwayTolerance, *doorway);
    bool alongX = box.min.x < at.x && at.x < box.max.x, alongZ = box.min.z < at.z && at.z < box.max.z;
    std::array sides{alongX && at.z == box.max.z, alongZ && at.x == box.max.x, alongX && at.z == box.min.z,
                     alongZ && at.x == box.min.x};
    auto side = std::ranges::find(sides, true);
    if (side == sides.end()) Refuse(*doorway, "not on a side of the box");
    doors.push_back({at, int(side - sides.begin()), doorway->_Width, doorway->lock() != nullptr});
  }
  if (doors.empty() || doors.size() > kMaxDoors) Refuse(room, fmt::format("it has {} doorways", doors.size()));
}

}  // namespace rt
