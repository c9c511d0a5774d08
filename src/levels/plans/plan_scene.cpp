#include "levels/plans/plan_scene.h"

#include "data/game_item_manager.h"
#include "levels/plans/placement.h"
#include "runtime/core/files.h"
#include "runtime/core/log.h"
#include "runtime/core/text.h"
#include "runtime/scene/content_reader.h"
#include "stage/terrain_areas.h"

namespace rpg::plans {

using rt::Json;
using rt::Vec3;
using Object = Json::Object;

namespace {

constexpr float kWallHeight = 4;           // metres
constexpr int kSwampCellsPerPlanCell = 4;  // cells of the swamp map along a cell of the plan

Json ToJson(Vec3 v) {
  return Json::Array{double(v.x), double(v.y), double(v.z)};
}

// Reads a member in the same format as content files.
template <class T>
T Read(const Json& object, std::string_view name, T value = T()) try {
  if (const Json* given = object.Get(name)) rt::ContentReader().Read(rt::TypeOf<T>(), &value, *given);
  return value;
} catch (const std::runtime_error& error) {
  throw std::runtime_error(fmt::format("{}{}{}", name, error.what()[0] == ':' ? "" : ".", error.what()));
}

template <class T>
T TakeOut(Json& object, std::string_view name) {
  T value = Read<T>(object, name);
  object.Remove(name);
  return value;
}

// Covers the wanted cells from `first` to `last` with few boxes.
std::vector<rt::Bounds> CoverWithBoxes(Cell first, Cell last, const std::function<bool(Cell)>& wanted) {
  int width = last.x - first.x + 1;
  std::vector<bool> covered(width * (last.z - first.z + 1));
  auto index = [&](int x, int z) { return (z - first.z) * width + x - first.x; };
  auto isOpen = [&](int left, int right, int z) {
    for (int x = left; x <= right; ++x)
      if (x > last.x || z > last.z || covered[index(x, z)] || !wanted({x, z})) return false;
    return true;
  };
  std::vector<rt::Bounds> boxes;
  for (int z = first.z; z <= last.z; ++z)
    for (int x = first.x; x <= last.x; ++x) {
      if (!isOpen(x, x, z)) continue;
      Cell far{x, z};
      while (isOpen(far.x + 1, far.x + 1, z)) ++far.x;
      while (isOpen(x, far.x, far.z + 1)) ++far.z;
      for (int row = z; row <= far.z; ++row) std::fill_n(covered.begin() + index(x, row), far.x - x + 1, true);
      Vec3 half{kCellSize / 2, 0, kCellSize / 2};
      boxes.push_back(rt::Bounds::MinMax(Cell{x, z}.center() - half, far.center() + half));
    }
  return boxes;
}

}  // namespace

PlanScene::PlanScene(Plan& plan) : m_plan(plan) {
  ReadGrounds();
  if (!plan.isValid()) return;
  auto add = [&](const Json& entry, std::optional<Cell> cell, const std::string& place) {
    try {
      AddEntry(entry, cell, place);
    } catch (const std::runtime_error& error) {
      plan.ReportMistake(place, error.what());
    }
  };
  for (int z = plan.depth() - 1; z >= 0; --z)
    for (int x = 0; x < plan.width(); ++x) add(plan.EntryOf({x, z}), Cell{x, z}, plan.PlaceOf({x, z}));
  int number = 0;
  for (const Json& entry : *plan["objects"].GetIf<Json::Array>())
    add(entry, {}, fmt::format("{}: object {}", plan.place(), ++number));

  m_objects.insert(m_objects.begin(), {Landscape(), MakeGroundColliders()});
  if (!plan.isRoom()) m_objects.insert(m_objects.begin(), MakeLevel());
  m_json = plan.isRoom() ? MakeRoom() : Object{{"objects", std::move(m_objects)}};
}

const std::string& PlanScene::PlaceOf(std::string_view name) const {
  const std::string* place = m_places.Get(name);
  return place ? *place : m_plan.place();
}

// --- the ground

void PlanScene::ReadGrounds() {
  for (auto& [name, ground] : *m_plan["grounds"].GetIf<Object>()) try {
      m_land.grounds.push_back(Read<Ground>(m_plan["grounds"], name));
    } catch (const std::runtime_error& error) {
      m_plan.ReportMistake(m_plan.place(), std::string("grounds.") + error.what());
    }
  if (m_plan["material"].isNull())
    m_plan.ReportMistake(m_plan.place(), "it needs a \"theme\", or a \"material\" of its own");
  if (!m_plan.isValid()) return;

  if (auto* seed = m_plan["seed"].GetIf<std::int64_t>()) m_land.seed = int(*seed);
  m_land.width = m_plan.width();
  for (int z = 0; z < m_plan.depth(); ++z)
    for (int x = 0; x < m_plan.width(); ++x) m_land.cells.push_back(GroundNumber({x, z}));
}

std::uint8_t PlanScene::GroundNumber(Cell cell) {
  const Object& grounds = *m_plan["grounds"].GetIf<Object>();
  auto named = [&](Cell at) {
    const Json* name = m_plan.EntryOf(at).Get("ground");
    auto isIt = [&](const Json::Member& ground) { return name && *name == Json(ground.name); };
    return std::size_t(std::ranges::find_if(grounds, isIt) - grounds.begin());
  };
  if (const Json* name = m_plan.EntryOf(cell).Get("ground")) {
    if (named(cell) == grounds.size())
      m_plan.ReportMistake(m_plan.PlaceOf(cell), "there is no ground " + name->Write());
    return std::uint8_t(named(cell));
  }

  // A cell without a ground of its own gets the walkable one that most of its neighbours have, where those at its sides
  // count more than those at its corners. Without such neighbours, it gets the first walkable ground.
  std::vector<int> votes;
  for (const Ground& ground : m_land.grounds) votes.push_back(ground.isWalkable() ? 1 : 0);
  for (int z = -1; z <= 1; ++z)
    for (int x = -1; x <= 1; ++x)
      if (std::size_t number = named({cell.x + x, cell.z + z}); number < votes.size() && votes[number] > 0)
        votes[number] += x == 0 || z == 0 ? 3 : 1;
  auto mostVoted = std::ranges::max_element(votes);
  if (mostVoted == votes.end() || *mostVoted == 0)
    m_plan.ReportMistake(m_plan.PlaceOf(cell), "there is no ground to walk on");
  return std::uint8_t(mostVoted - votes.begin());
}

Json PlanScene::Landscape() const {
  Json::Array grounds;
  for (auto& [name, ground] : *m_plan["grounds"].GetIf<Object>()) grounds.push_back(ground);
  Object land{{"seed", m_land.seed},   {"width", m_land.width},          {"cells", rt::ToBase64(m_land.cells)},
              {"grounds", grounds},    {"material", m_plan["material"]}, {"water", m_plan["water"]},
              {"taken", m_takenPlaces}};
  if (Json masonry = m_plan["masonry"]; masonry.GetIf<Object>()) {
    masonry.Set("_Land", land);
    return Object{{"name", "Masonry"}, {"layer", "MapRender"}, {"rpg.plans.Masonry", masonry}};
  }
  Json landscape = Object{{"_Land", land}};
  if (m_plan.isRoom()) landscape.Set("_Margin", 0);
  return Object{{"name", "Landscape"}, {"layer", "MapRender"}, {"rpg.plans.Landscape", landscape}};
}

Json PlanScene::MakeGroundColliders() const {
  Json::Array boxes;
  auto add = [&](const char* layer, const char* area, rt::Bounds box, float low, float high) {
    boxes.push_back(Object{{"name", layer},
                           {"layer", layer},
                           {"position", ToJson(box.center + rt::kUp * ((low + high) / 2))},
                           {"BoxCollider", Object{{"_Size", ToJson(box.size() + rt::kUp * (high - low))}}},
                           {"rpg.NavMeshSource", Object{{"_Area", area}}}});
  };
  Cell last{m_plan.width() - 1, m_plan.depth() - 1};
  auto carries = [&](Cell cell) { return m_land.GroundOf(cell).kind != Ground::Kind::Pit; };
  auto stops = [&](Cell cell) {
    return m_land.DistanceToPlan(cell.center()) > 0 ? !m_plan.isRoom()
                                                    : m_land.GroundOf(cell).kind == Ground::Kind::Wall;
  };
  for (rt::Bounds box : CoverWithBoxes({0, 0}, last, carries)) add("Terrain", "Walkable", box, -1, 0);
  for (rt::Bounds box : CoverWithBoxes({-1, -1}, {last.x + 1, last.z + 1}, stops))
    add("Wall", "NotWalkable", box, -1, kWallHeight);
  return Object{{"name", "Boxes"}, {"children", boxes}};
}

// --- the level

Json PlanScene::MakeLevel() const {
  Vec3 size{float(m_plan.width()) * kCellSize, 2 * kWallHeight, float(m_plan.depth()) * kCellSize};
  Json center = ToJson({size.x / 2, 0, size.z / 2});
  Json level = m_plan["level"], swamps = MakeSwampMap();
  swamps.Set("terrainBounds", Object{{"center", center}, {"extents", ToJson(size / 2)}});
  level.Set("name", "Level");
  level.Set("rpg.TerrainAreas", swamps);
  level.Add("children", Json::Array());
  if (auto* children = level.Get("children")->GetIf<Json::Array>())
    children->push_back(Object{{"name", "_MapRenderBound"},
                               {"active", false},
                               {"position", center},
                               {"BoxCollider", Object{{"_Size", ToJson(size)}}}});
  return level;
}

// Marks swamp where players see it, which isn't exactly where its cells are. Where it meets deep water, it has no
// shore.
Json PlanScene::MakeSwampMap() const {
  auto isSwamp = [](const Ground& ground) { return ground.kind == Ground::Kind::Swamp; };
  int width = m_plan.width() * kSwampCellsPerPlanCell, depth = m_plan.depth() * kSwampCellsPerPlanCell;
  std::vector<std::uint8_t> map(width * depth / 4);
  for (int i = 0; i < width * depth; ++i) {
    Vec3 at = Vec3{float(i % width) + 0.5f, 0, float(i / width) + 0.5f} * (kCellSize / kSwampCellsPerPlanCell);
    const Land::Mix mix = m_land.MixAt(at);
    if (mix.ShareOf(isSwamp) > 0 &&
        mix.ShareOf([&](const Ground& ground) { return isSwamp(ground) || ground.wet; }) > 0.5f)
      map[i / 4] |= int(TerrainAreas::TerrainType::Swamp) << 2 * (i % 4);
  }
  return Object{{"areasMap", rt::ToBase64(map)}, {"areasMapWidth", width}, {"areasMapHeight", depth}};
}

// --- rooms

Json PlanScene::MakeRoom() {
  Json root = m_plan["level"];
  const std::string_view file = rt::BaseName(m_plan.place());
  root.Add("name", std::string(file.substr(0, file.find('.'))));
  root.Add("DungeonRoom", Object());
  root.Add("children", Json::Array());
  Json& box = *root.Get("DungeonRoom");
  box.Set("_Min", ToJson({0, -kWallHeight, 0}));
  box.Set("_Max", ToJson({float(m_plan.width()) * kCellSize, kWallHeight, float(m_plan.depth()) * kCellSize}));
  if (auto* children = root.Get("children")->GetIf<Json::Array>())
    std::ranges::move(m_objects, back_inserter(*children));
  return root;
}

void PlanScene::PlaceDoorwayOnEdge(Json& entry, Cell cell) const {
  Vec3 out{float((cell.x == m_plan.width() - 1) - (cell.x == 0)), 0,
           float((cell.z == m_plan.depth() - 1) - (cell.z == 0))};
  if (out.LengthSquared() != 1) throw std::runtime_error("a doorway must lie on one side of the room");
  entry.Set("position", ToJson(out * (kCellSize / 2)));
  entry.Set("rotation", ToJson(rt::Quat::Look(out).EulerAngles()));
}

// Puts a location object of a room into a slot. A dungeon has no record: its level creates the location objects from
// the slots and their parameters.
Json PlanScene::AsDungeonSlot(Json entry, const std::string& name) const {
  static constexpr std::pair<std::string_view, const char*> kParams[] = {{"drop", "Drop"},
                                                                         {"hidden", "Hidden"},
                                                                         {"location", "Location"},
                                                                         {"enter", "Enter"},
                                                                         {"complete", "LocationComplete"}};
  Json::Array params;
  for (auto& [key, value] : *entry.Get(Placement::StaticType().name)->GetIf<Object>()) {
    auto* param = std::ranges::find(kParams, key, [](auto& known) { return known.first; });
    if (param == std::end(kParams)) throw std::runtime_error(fmt::format("a room can't have \"{}\"", key));
    if (value == Json(false)) continue;
    params.push_back(Object{{"_Type", param->second}, {"_Value", value == Json(true) ? Json("") : value}});
  }
  Json slot = Object{{"name", name},
                     {*m_plan["room"].GetIf<std::string>(), Object{{"m_id", name}}},
                     {"rpg.gameobject.GameItemLocationParams", Object{{"_Params", params}}},
                     {"position", *entry.Get("position")}};
  if (Json* more = entry.Get("slot"); more && more->GetIf<Object>())
    for (auto& [key, value] : *more->GetIf<Object>()) slot.Set(key, value);
  entry.Remove(Placement::StaticType().name);
  for (const char* key : {"rpg.SceneUID", "position", "slot"}) entry.Remove(key);
  slot.Set("children", Json::Array{std::move(entry)});
  return slot;
}

// --- objects

void PlanScene::AddEntry(Json entry, std::optional<Cell> cell, const std::string& place) {
  if (cell) entry.Remove("ground");
  if (entry.GetIf<Object>()->empty()) return;
  if (cell && entry.Get("Doorway")) PlaceDoorwayOnEdge(entry, *cell);
  PlaceEntry(entry, cell, TakeOut<bool>(entry, "loose"));
  if (TakeOut<bool>(entry, "start")) entry.Set(StartPoint::StaticType().name, Object());

  auto id = TakeOut<std::string>(entry, "id"), item = TakeOut<std::string>(entry, "item");
  auto from = Read<std::string>(entry, "template");
  if (item.empty() && entry.Get("spawn")) item = "locobj_spawn";
  if (item.empty() && entry.Get("lies")) item = "locobj_drop";
  if (item.empty() && !id.empty()) item = "locobj_dummy";

  Cell at = Cell::At(Read<Vec3>(entry, "position"));
  if (cell) at = *cell;
  std::string kind = !item.empty() ? item : from.empty() ? "object" : std::string(rt::BaseName(from));
  std::string name = !id.empty() ? id : fmt::format("{}_{}_{}", kind, at.x, at.z);
  if (item.empty()) name = Read(entry, "name", name);
  else if (m_places.contains(name))
    return m_plan.ReportMistake(place, fmt::format("the id {} is taken ({})", name, m_places[name]));
  else if (!MakeLocationObject(entry, item, name, place)) return;

  entry.Set("name", name);
  m_places.Add(name, place);
  m_objects.push_back(m_plan.isRoom() && !item.empty() ? AsDungeonSlot(std::move(entry), name) : std::move(entry));
}

bool PlanScene::MakeLocationObject(Json& entry, const std::string& item, const std::string& loid,
                                   const std::string& place) {
  using gameitem::GameItemManager;
  auto definition = GameItemManager::IsInstanceItem(item) ? nullptr : GameItemManager::CreateGameItem(item);
  if (!definition || item.starts_with("item_")) {
    m_plan.ReportMistake(place, item + " is nothing that stands in a location (what can be picked up \"lies\" there)");
    return false;
  }
  Json placement = Object();
  for (const rt::Member& member : Placement::StaticType().members)
    if (const Json* value = entry.Get(member.name); value && placement.Add(member.name, *value))
      entry.Remove(member.name);
  entry.Add("template", definition->GetPrefabPath());
  entry.Set(Placement::StaticType().name, placement);
  entry.Set("rpg.SceneUID", Object{{"m_sceneUID", loid}});
  // The entry may name the component itself, to change members of the template's; the component's class may be a
  // derived one.
  for (auto& [key, value] : *entry.GetIf<Object>())
    if (const rt::Type* type = rt::FindType(key); type && type->FindMember("_ItemID")) {
      value.Set("_ItemID", item);
      return true;
    }
  return entry.Add("rpg.gameobject.GameItemObject", Object{{"_ItemID", item}});
}

void PlanScene::PlaceEntry(Json& entry, std::optional<Cell> cell, bool loose) {
  Vec3 at = Read<Vec3>(entry, "position") + (cell ? cell->center() : Vec3());
  if (loose) {
    auto randomUpTo = [&, use = 100, own = Cell::At(at)](float limit) mutable {
      return (m_land.RandomAt(own, use++) * 2 - 1) * limit;
    };
    at += Vec3{randomUpTo(0.45f), 0, randomUpTo(0.45f)};
    float turn = randomUpTo(1);
    // Turns an object with a "rotation" only a little, and any other to any side.
    Vec3 angles = Read<Vec3>(entry, "rotation") + rt::kUp * (turn * (entry.Get("rotation") ? 18 : 180));
    entry.Set("rotation", ToJson(angles));
    entry.Set("scale", ToJson(Read(entry, "scale", rt::kOne) * (1 + randomUpTo(0.12f))));
  }
  const Vec3 half = TakeOut<Vec3>(entry, "covers") / 2;
  for (float x = -half.x; x <= half.x; ++x)
    for (float z = -half.z; z <= half.z; ++z) m_takenPlaces.push_back(ToJson({at.x + x, 0, at.z + z}));
  if (const Ground& ground = m_land.GroundOf(Cell::At(at)); ground.kind == Ground::Kind::Wall)
    at.y += m_plan["masonry"].isNull() ? m_land.HeightAt(at) : ground.height;
  entry.Set("position", ToJson(at));
}

}  // namespace rpg::plans
