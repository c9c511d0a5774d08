#include "runtime/dungeon/dungeon_layout.h"

#include "runtime/dungeon/dungeon_room.h"
#include "runtime/scene/scene_object.h"

namespace rt {

namespace {

constexpr int kMaxAttempts = 200;
constexpr int kTriesPerRoom = 60;  // a search that needs more is probably stuck: starting again is quicker
constexpr int kTriesPerLoop = 1000;
constexpr int kMaxLoopPassages = 3;
constexpr int kMinDoorwaysBetweenLoopEnds = 4;  // a loop only joins rooms that are at least so many doorways apart
constexpr int kMaxCount = 1000;

[[noreturn]] void Refuse(const DungeonFlow& flow, std::string_view why) {
  throw std::runtime_error(fmt::format("dungeon flow {}: {}", flow.path(), why));
}

int Opposite(int side) {
  return (side + 2) & 3;
}

}  // namespace

RoomShape::Door DungeonLayout::Room::door(int number) const {
  RoomShape::Door door = shape->doors[number];
  door.at = at + door.at.Rotated(quarterTurns);
  door.side = (door.side + quarterTurns) & 3;
  return door;
}

DungeonLayout::DungeonLayout(const DungeonFlow& flow, DungeonRandom& random) : m_flow(flow), m_random(random) {
  ReadFlow();
  for (int attempt = 0; attempt < kMaxAttempts; ++attempt)
    if (TryOnce()) return;
  Refuse(flow, "its rooms don't fit: too small a span, or too few doorways, locks or key places");
}

// --- the flow

// Checks the whole flow first, so that a mistake doesn't show only with a rare seed.
void DungeonLayout::ReadFlow() {
  for (const auto& [name, templates] : m_flow.sets)
    for (const Ref<SceneObject>& root : templates) {
      const DungeonRoom* room = root ? root->Get<DungeonRoom>() : nullptr;
      if (!room) Refuse(m_flow, fmt::format("the set '{}' holds what is no room", name));
      m_sets[name].push_back(&m_shapes.try_emplace(root.get(), *room).first->second);
    }
  auto check = [&](DungeonFlow::Range range, int min) {
    if (range[0] < min || range[1] < range[0] || range[1] > kMaxCount)
      Refuse(m_flow, fmt::format("[{}, {}] is no range from {} up", range[0], range[1], min));
  };
  if (m_flow.stretches.empty() || !m_flow.stretches[0].lock.empty()) Refuse(m_flow, "it needs a start without a lock");
  for (const DungeonFlow::Stretch& stretch : m_flow.stretches) {
    check(stretch.count, 1), check(stretch.branches, 0), check(stretch.branchLength, 0);
    set(stretch.rooms);
    if (stretch.branches[1] > 0) set(stretch.ends);
    if (stretch.loops > 0 || m_flow.passagePercent > 0) set(m_flow.passages);
  }
  for (const DungeonFlow::Props& props : m_flow.props) check(props.count, 0);
}

const DungeonLayout::Set& DungeonLayout::set(const std::string& name) const {
  auto found = m_sets.find(name);
  if (found == m_sets.end()) Refuse(m_flow, fmt::format("no rooms in a set '{}'", name));
  return found->second;
}

// --- one attempt

bool DungeonLayout::TryOnce() {
  rooms.clear(), locks.clear(), m_connections.clear();
  if (!LayMainPath()) return false;
  int stretches = int(m_flow.stretches.size());
  for (int stretch = 0; stretch < stretches; ++stretch) {
    DungeonFlow::Range branches = m_flow.stretches[stretch].branches;
    int wanted = m_random.NextWithin(branches), laid = 0;
    while (laid < wanted && LayBranch(stretch)) ++laid;
    if (laid < branches[0]) return false;
  }
  if (!PlaceKeys()) return false;
  for (int stretch = 0; stretch < stretches; ++stretch)
    for (int laid = 0; laid < m_flow.stretches[stretch].loops && LayLoop(stretch);) ++laid;
  return true;
}

bool DungeonLayout::LayMainPath() {
  const Set& starts = set(m_flow.stretches[0].rooms);
  const RoomShape* start = starts[m_random.NextBelow(starts.size())];
  rooms.push_back({.shape = start, .box = start->box});

  std::vector<Step> steps;
  for (int number = 0; const DungeonFlow::Stretch& stretch : m_flow.stretches) {
    std::size_t first = steps.size();
    for (int left = m_random.NextWithin(stretch.count) - (number == 0); left > 0; --left)
      AddStep(steps, stretch.rooms, number);
    if (!stretch.lock.empty()) steps[first].locked = true;
    ++number;
  }
  mainPathLength = int(steps.size()) + 1;
  m_triesLeft = kTriesPerRoom * mainPathLength;
  if (!AddRooms(0, steps)) return false;

  for (std::size_t i = 0; i < steps.size(); ++i) {
    if (!steps[i].locked) continue;
    auto [from, to] = m_connections[i];
    locks.push_back({m_flow.stretches[steps[i].stretch].lock, rooms[from.room].door(from.number).lockable ? from : to});
  }
  return true;
}

bool DungeonLayout::LayBranch(int stretch) {
  const DungeonFlow::Stretch& rule = m_flow.stretches[stretch];
  std::vector<Step> steps;
  for (int left = m_random.NextWithin(rule.branchLength); left > 0; --left) AddStep(steps, rule.rooms, stretch);
  AddStep(steps, rule.ends, stretch);
  for (int from : BranchingRooms(stretch)) {
    m_triesLeft = kTriesPerRoom * int(steps.size());
    if (AddRooms(from, steps)) return rooms.back().isDeadEnd = true;
  }
  return false;
}

// Adds a second connection between two rooms of the same stretch: so it bypasses neither a lock nor a room that the
// flow puts on the main path.
bool DungeonLayout::LayLoop(int stretch) {
  std::vector<int> forks = BranchingRooms(stretch);
  for (std::vector<Step> steps; steps.size() <= kMaxLoopPassages; steps.push_back({&set(m_flow.passages), stretch}))
    for (int from : forks) {
      m_triesLeft = kTriesPerLoop;
      std::vector<int> far = forks, distances = DistancesFrom(from);
      std::erase_if(far, [&](int room) { return distances[room] < kMinDoorwaysBetweenLoopEnds; });
      if (!far.empty() && AddRooms(from, steps, [&](int last) { return TryToJoin(last, far); })) return true;
    }
  return false;
}

// Joins the room to one of the others, if a doorway of each is at the same place.
bool DungeonLayout::TryToJoin(int room, const std::vector<int>& others) {
  for (int exit = 0; exit < std::ssize(rooms[room].shape->doors); ++exit) {
    if (rooms[room].openDoors[exit]) continue;
    RoomShape::Door ours = rooms[room].door(exit);
    for (int other : others)
      for (int entry = 0; entry < std::ssize(rooms[other].shape->doors); ++entry) {
        RoomShape::Door theirs = rooms[other].door(entry);
        if (theirs.at != ours.at || theirs.width != ours.width) continue;
        Open({{room, exit}, {other, entry}});
        return true;
      }
  }
  return false;
}

bool DungeonLayout::PlaceKeys() {
  int first = 0;  // the stretch behind the previous lock
  auto lock = locks.begin();
  for (int locked = 0; lock != locks.end(); ++locked) {
    if (m_flow.stretches[locked].lock.empty()) continue;
    int best = -1;
    for (int i = 0; i < std::ssize(rooms); ++i) {
      const Room& room = rooms[i];
      if (room.stretch < first || room.stretch >= locked || room.shape->keyPlaces == 0) continue;
      if (best < 0 || room.stepsOffMainPath >= rooms[best].stepsOffMainPath) best = i;
    }
    if (best < 0) return false;
    lock++->keyPlace = {best, m_random.NextBelow(rooms[best].shape->keyPlaces)};
    first = locked;
  }
  return true;
}

// --- placing rooms

void DungeonLayout::AddStep(std::vector<Step>& steps, const std::string& setName, int stretch) {
  if (m_random.NextBelow(100) < m_flow.passagePercent) steps.push_back({&set(m_flow.passages), stretch});
  steps.push_back({&set(setName), stretch});
}

bool DungeonLayout::AddRooms(int from, std::span<const Step> steps, const std::function<bool(int)>& accept) {
  if (steps.empty()) return !accept || accept(from);
  int exits = int(rooms[from].shape->doors.size()), firstExit = m_random.NextBelow(exits);
  for (const RoomShape* shape : ShuffleLeastUsedFirst(*steps[0].set)) {
    int entries = int(shape->doors.size()), firstEntry = m_random.NextBelow(entries);
    for (int i = 0; i < exits * entries; ++i) {
      Place exit{from, (firstExit + i / entries) % exits};
      if (rooms[from].openDoors[exit.number]) continue;
      if (--m_triesLeft < 0) return false;
      if (!AttachRoom(exit, *shape, (firstEntry + i) % entries, steps[0])) continue;
      if (AddRooms(int(rooms.size()) - 1, steps.subspan(1), accept)) return true;
      DetachLastRoom();
    }
  }
  return false;
}

bool DungeonLayout::AttachRoom(Place exit, const RoomShape& shape, int entry, const Step& step) {
  RoomShape::Door out = rooms[exit.room].door(exit.number), in = shape.doors[entry];
  int quarterTurns = (Opposite(out.side) - in.side) & 3;
  if (in.width != out.width || (quarterTurns != 0 && !shape.source->_Turns)) return false;
  if (step.locked && !in.lockable && !out.lockable) return false;

  RoomShape::Point at = out.at - in.at.Rotated(quarterTurns);
  auto box =
      RoomShape::Box::Between(at + shape.box.min.Rotated(quarterTurns), at + shape.box.max.Rotated(quarterTurns));
  RoomShape::Box whole = box;
  for (const Room& other : rooms) {
    if (other.box.Overlaps(box)) return false;
    whole = whole.MergedWith(other.box);
  }
  if (std::max(whole.max.x - whole.min.x, whole.max.z - whole.min.z) > m_flow.span) return false;

  int number = int(rooms.size());
  rooms.push_back({&shape, at, quarterTurns, box, step.stretch,
                   number < mainPathLength ? 0 : rooms[exit.room].stepsOffMainPath + 1});
  Open({exit, {number, entry}});
  return true;
}

void DungeonLayout::DetachLastRoom() {
  Place exit = m_connections.back().from;
  rooms[exit.room].openDoors.reset(exit.number);
  m_connections.pop_back();
  rooms.pop_back();
}

void DungeonLayout::Open(Connection connection) {
  for (Place doorway : {connection.from, connection.to}) rooms[doorway.room].openDoors.set(doorway.number);
  m_connections.push_back(connection);
}

// --- queries

// The rooms of a set, shuffled, but those that the dungeon has least of first: so a room is repeated only when all have
// been used.
DungeonLayout::Set DungeonLayout::ShuffleLeastUsedFirst(const Set& set) {
  Set shapes = set;
  m_random.Shuffle(shapes);
  std::ranges::stable_sort(shapes, {}, [&](auto* shape) { return std::ranges::count(rooms, shape, &Room::shape); });
  return shapes;
}

// The rooms of a stretch where another branch or loop could begin, shuffled.
std::vector<int> DungeonLayout::BranchingRooms(int stretch) {
  std::vector<int> forks;
  for (int i = 0; const Room& room : rooms) {
    if (room.stretch == stretch && !room.isDeadEnd && room.openDoors.count() < room.shape->doors.size())
      forks.push_back(i);
    ++i;
  }
  m_random.Shuffle(forks);
  return forks;
}

// The number of doorways between `room` and each of the rooms.
std::vector<int> DungeonLayout::DistancesFrom(int room) const {
  std::vector<int> distances(rooms.size(), -1), queue{room};
  distances[room] = 0;
  for (std::size_t next = 0; next < queue.size(); ++next)
    for (auto [from, to] : m_connections) {
      int here = queue[next], there = from.room == here ? to.room : to.room == here ? from.room : here;
      if (distances[there] >= 0) continue;
      distances[there] = distances[here] + 1;
      queue.push_back(there);
    }
  return distances;
}

}  // namespace rt
