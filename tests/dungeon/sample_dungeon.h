#pragma once

#include <sstream>

#include "runtime/dungeon/dungeon_flow.h"

// Bare rooms and a flow of some thirty of them, for the tests and the benchmark. The golden seed hangs on both.
namespace sample {

struct Room {
  std::string name;
  int width, depth;      // in cells of 2 by 2 metres
  std::string doorways;  // side and cell, counted from the south-west
  std::string more;      // children
};

inline std::string Template(const Room& room, std::string_view lock, int furniture) {
  std::string children = room.more;
  std::istringstream doorways(room.doorways);
  char side;
  for (int cell; doorways >> side >> cell;) {
    int x = side == 'W' ? 0 : side == 'E' ? room.width * 2 : cell * 2 + 1;
    int z = side == 'S' ? 0 : side == 'N' ? room.depth * 2 : cell * 2 + 1;
    children += fmt::format(R"({{"name": "{0}{1}", "position": [{2}, 0, {3}],
      "Doorway": {{"_Open": "./{0}{1}/Arch", "_Shut": "./{0}{1}/Wall"}},
      "children": [{{"name": "Arch"}}, {{"name": "Wall"}}, {{"name": "Gate" {4}}}]}},)",
                            side, cell, x, z, lock);
  }
  for (int i = 0; i < furniture; ++i) children += R"({"name": "Shelf", "BoxCollider": {}},)";
  children += R"({"name": "Rubble", "DungeonProp": {"_Group": "rubble"}},
                 {"name": "Rubble", "DungeonProp": {"_Group": "rubble"}},
                 {"name": "Shrine", "DungeonProp": {"_Group": "shrine"}})";
  return fmt::format(
      R"({{"name": "{}", "DungeonRoom": {{"_Min": [0, -1, 0], "_Max": [{}, 5, {}]}}, "children": [{}]}})", room.name,
      room.width * 2, room.depth * 2, children);
}

// The classes are those of the components that stand for locks and key places.
inline rt::DungeonFlow* AddFlow(std::string_view lockClass, std::string_view keyClass, int furniture = 0) {
  std::string key = fmt::format(R"({{"name": "Chest", "position": [3, 0, 3], "{}": {{}}}},)", keyClass);
  const Room rooms[] = {
      {"stairs", 6, 6, "N1 E4 W4"},
      {"hall", 9, 9, "N4 E4 S4 W4"},
      {"stacks", 12, 6, "N1 N10 S4 E1 W4"},
      {"study", 6, 6, "N1 E1 S4 W4", key},
      {"gallery", 6, 12, "N1 S4 E7 W1 W10"},
      {"well", 9, 6, "N7 S1 E1 W4"},
      {"court", 12, 9, "N4 S7 E7 W1"},
      {"closet", 6, 3, "S1", key},
      {"crypt", 6, 6, "S4", key},
      {"vault", 9, 12, "S4"},
      {"short", 3, 3, "N1 S1"},
      {"long", 3, 6, "N1 S1"},
      {"bend", 3, 3, "S1 E1"},
      {"fork", 3, 6, "N1 S1 E4"},
  };
  for (const Room& room : rooms)
    rt::Resources::AddFile("Sample/" + room.name + ".object.json",
                           Template(room, fmt::format(R"(, "{}": {{}})", lockClass), furniture));
  rt::Resources::AddFile("Sample/flow.asset.json", R"({"class": "rt.DungeonFlow",
    "sets": {"start": ["Sample/stairs"], "goal": ["Sample/vault"], "nooks": ["Sample/closet", "Sample/crypt"],
             "halls": ["Sample/hall", "Sample/stacks", "Sample/study", "Sample/gallery", "Sample/well", "Sample/court"],
             "ways": ["Sample/short", "Sample/long", "Sample/bend", "Sample/fork"]},
    "passages": "ways", "passagePercent": 45, "span": 150,
    "stretches": [
      {"rooms": "start"},
      {"rooms": "halls", "count": [3, 5], "branches": [2, 3], "branchLength": [0, 1], "ends": "nooks", "loops": 1},
      {"rooms": "halls", "count": [3, 5], "branches": [2, 3], "branchLength": [0, 2], "ends": "nooks", "loops": 2,
       "lock": "brass"},
      {"rooms": "goal", "lock": "iron"}],
    "props": [{"group": "shrine", "count": [2, 3]}, {"group": "rubble", "count": [0, 1], "eachRoom": true}]})");
  return rt::Resources::Load<rt::DungeonFlow>("Sample/flow");
}

}  // namespace sample
