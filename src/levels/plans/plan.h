#pragma once

#include "levels/plans/land.h"
#include "runtime/scene/resources.h"

namespace rpg::plans {

// "Locations/<id>.plan.json": a location, written once. Its scene and its record ("<id>.location") are derived from it.
//
//   {"theme": "Themes/wood", "seed": 7,
//    "rows": ["########",                      a sign is a cell of 2 by 2 metres; north is up
//             "#w,T,,c#",
//             "#@..~..E",
//             "########"],
//    "legend": {"w": {"spawn": "spawn_wolf"},
//               "c": {"id": "chest", "item": "inter_chest", "drop": "drop_chest"},
//               "E": {"id": "exit", "item": "inter_exit", "complete": true}}}
//
//   "theme", "like"     a theme ("Themes/wood.json") and another plan to start from. A theme has the keys of a plan and
//                       is "like" another theme. The plan's own members override theirs one by one; but a sign of the
//                       legend is replaced as a whole, "objects" add up, and null removes a member
//   "level"             the level's object, with its component
//   "grounds"           by name: Ground, in land.h
//   "material", "water" what ground and water are drawn with
//   "masonry"           for what is built, not grown: the members of Masonry (masonry.h)
//   "objects"           entries that fit no cell; their "position" is in metres from the south-western corner
//
// An entry of the legend is a scene object (runtime/scene/resources.h), whose "position" counts from the middle of its
// cell, with these keys besides:
//   "ground": NAME      the cell's ground; without it, the walkable ground that most of its neighbours have
//   "loose": true       stands a little askew and off the middle, in each cell in another way
//   "covers": [X, 0, Z] no decoration on so many metres around it
//   "start": true       a start position. With several, one for each hero, in the order of reading
//   "item": ID          a location object, from that item's template. With "spawn" alone it is a spawn point, with
//                       "lies" a drop, and with nothing but an "id" a named place
//   "id": LOID          also its name. Without one, item and cell make it: "hp_tree_3_2", from 0 at the south-west.
//                       Saves hold loids, so a plan that has been released may grow only to the north and east
//   and the members of Placement (placement.h): "drop", "state", "location", "complete", ...
//
// A plan in "Scenes/" is only the backdrop of a menu: it has no record, and needs neither a level nor a start.
//
// With "room": CLASS it is a room of a generated dungeon, and becomes a template (runtime/dungeon/dungeon_room.h) whose
// root is "level". It has no ground around it. An entry with a "Doorway" stands on the outer edge of its cell, facing
// out. Each location object stands in a slot of that class, and can have a "drop", be "hidden" or be an exit, no more.
// Its "slot" holds further components of the slot, which outlast the object: later visits create it from its template.
class Plan {
 public:
  explicit Plan(const rt::Resources::Source& source);

  const rt::Json& operator[](std::string_view key) const;  // null if the plan lacks it
  int width() const { return m_rows.empty() ? 0 : int(m_rows[0].size()); }
  int depth() const { return int(m_rows.size()); }
  bool isRoom() const { return !(*this)["room"].isNull(); }
  const rt::Json& EntryOf(Cell cell) const;  // empty outside the plan

  // Mistakes are logged as they are found, so that a writer sees all of them at once.
  const std::string& place() const { return m_place; }
  std::string PlaceOf(Cell cell) const;  // "file: row 2, column 7", as an editor counts within the rows
  void ReportMistake(std::string_view place, std::string_view what);
  bool isValid() const { return m_isValid; }

 private:
  void Inherit(const std::string& path, std::string_view ending, const std::string& mentionedAt, int depth);
  void Merge(std::string_view text, const std::string& place, std::string_view ending, int depth);
  void ReadRows();

  rt::Json m_all = rt::Json::Object();
  std::vector<std::string> m_rows;  // the southernmost row first
  std::string m_place, m_rowsPlace;
  bool m_isValid = true;
};

}  // namespace rpg::plans
