/*
 * Tells what kind of location an id names from its text alone, so a new level gets its kind from
 * how its id is spelled. The checks overlap: one id can pass several, such as survival and
 * Halloween survival. There is no state and no order of calls. An empty id fails every check and
 * has chapter index 0.
 */
#pragma once

#include <string_view>

namespace rpg::game {

// The ids of special locations, and functions that tell the kind of a location by its id. Game inherits them
// (Game::IsRoadLevel). They have a header of their own, so that naming a level doesn't need game.h.
struct GameLevels {
  // The hubs, to which a defeated party can return, and the points where it then arrives
  static constexpr std::string_view campLocationID = "level_camp";
  // The same id as chapter2FirstLocationID, so the first location of chapter 2 is also a hub.
  static constexpr std::string_view tavernLocationID = "level_c2_tavern_out";
  static constexpr std::string_view swampLocationID = "level_c3_bandits_camp";
  static constexpr std::string_view villageLocationID = "level_gloamfen_04";
  // This id is the same in all four hubs, so it names a point only together with the location id.
  static constexpr std::string_view campLocationResurrectEnterID = "resurrect_pos";
  static constexpr std::string_view tavernLocationResurrectEnterID = "resurrect_pos";
  static constexpr std::string_view swampLocationResurrectEnterID = "resurrect_pos";
  static constexpr std::string_view villageLocationResurrectEnterID = "resurrect_pos";

  static constexpr std::string_view mapLocationID = "level_map";
  static constexpr std::string_view tutorialLocationID = "level_tutorial_v2";
  static constexpr std::string_view tutorialLocationEnterID = "enter_tutorial";
  static constexpr std::string_view chapter2EnterLocationID = "level_c2_big_gate";
  static constexpr std::string_view chapter2FirstLocationID = "level_c2_tavern_out";
  static constexpr std::string_view chapter3EnterLocationID = "level_c2_bandits_camp";
  static constexpr std::string_view chapter3FirstLocationID = "level_c3_swamp_lord";
  static constexpr std::string_view gloamfenFirstLocationID = "level_gloamfen_01";
  static constexpr std::string_view gloamfenStoneBossLocationID = "level_gloamfen_06";

  static constexpr std::string_view LOCATION_PREFIX_SURVIVAL = "level_survival_";
  // Without a closing underscore, it matches the bare HALLOWEEN_LOCATION_ID as well as longer ids.
  // It extends LOCATION_PREFIX_SURVIVAL, so these levels pass IsSurvivalLevel too.
  static constexpr std::string_view LOCATION_PREFIX_SURVIVAL_HALLOWEEN = "level_survival_halloween";
  static constexpr std::string_view LOCATION_PREFIX_CITADEL = "level_citadel_";
  static constexpr std::string_view HALLOWEEN_LOCATION_ID = "level_survival_halloween";
  static constexpr std::string_view HALLOWEEN_EVENT_NAME = "halloween";
  static constexpr std::string_view HALLOWEEN_PRIZE_ID = "halloween_prize";

  static bool IsLevel(std::string_view id) { return id.starts_with("level_"); }
  static bool IsRandomLevel(std::string_view id) { return IsLevelWith(id, "_random_"); }  // a generated dungeon
  static bool IsDungeonLevel(std::string_view id) { return IsLevelWith(id, "_dungeon"); }
  static bool IsLabyrinthLevel(std::string_view id) { return IsLevelWith(id, "_labyrint"); }
  static bool IsInteriorLevel(std::string_view id) { return IsLevelWith(id, "_interior"); }
  static bool IsTavernLevel(std::string_view id) { return IsLevelWith(id, "_interior_tavern"); }
  // Also true for encounters and treasures, whose longer parts contain this one. Code that treats
  // those differently has to test for them first.
  static bool IsRoadLevel(std::string_view id) { return IsLevelWith(id, "_road_"); }  // met on the world map
  static bool IsRoadEncounter(std::string_view id) { return IsLevelWith(id, "_road_encounter"); }
  static bool IsRoadTreasure(std::string_view id) { return IsLevelWith(id, "_road_treasure"); }
  static bool IsSurvivalLevel(std::string_view id) { return id.starts_with(LOCATION_PREFIX_SURVIVAL); }
  static bool IsHalloweenSurvivalLevel(std::string_view id) {
    return id.starts_with(LOCATION_PREFIX_SURVIVAL_HALLOWEEN);
  }
  static bool IsCitadelLevel(std::string_view id) { return id.starts_with(LOCATION_PREFIX_CITADEL); }
  // Compares the whole id. IsCitadelLevel is false for this level, which lacks the citadel prefix.
  static bool IsGFCitadelLevel(std::string_view id) { return id == villageLocationID; }
  static bool IsGloamfenLevel(std::string_view id) { return IsLevelWith(id, "_gloamfen_") || IsLevelWith(id, "_gf_"); }
  static bool IsChapter2(std::string_view id) { return id.starts_with("level_c2_"); }
  static bool IsChapter3(std::string_view id) { return id.starts_with("level_c3_"); }
  static int GetChapterIndex(std::string_view id) {
    // Counts from 0, so chapter 2 gives 1. The prefixes are tested first: "level_c2_gf_1" would
    // give 1, not 3. Ids that match nothing, such as the camp's, give 0.
    return IsChapter2(id) ? 1 : IsChapter3(id) ? 2 : IsGloamfenLevel(id) ? 3 : 0;
  }

 private:
  static bool IsLevelWith(std::string_view id, std::string_view part) {
    // The underscore that ends "level_" can also begin the part: in "level_road_1", "_road_" is
    // found at position 5.
    return IsLevel(id) && id.find(part) != std::string_view::npos;
  }
};

}  // namespace rpg::game
