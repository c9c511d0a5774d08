#pragma once

#include "levels/plans/plan.h"

namespace rpg::plans {

// Turns a plan into the JSON of a scene file, with these objects:
//   Level        the level's component, the swamp map, and "_MapRenderBound" around the plan
//   Landscape    the visible ground
//   Boxes        the colliders of floors and walls: cells joined into a few boxes, each with a NavMeshSource
// and then an object for each entry that has one. A room becomes a template, with all of these but Level as children.
class PlanScene {
 public:
  explicit PlanScene(Plan& plan);  // reports mistakes to the plan

  const rt::Json& json() const { return m_json; }
  // The place in the file where the object of this name was written; the plan's file for any other name.
  const std::string& PlaceOf(std::string_view name) const;

 private:
  void ReadGrounds();
  std::uint8_t GroundNumber(Cell cell);
  void AddEntry(rt::Json entry, std::optional<Cell> cell, const std::string& place);
  bool MakeLocationObject(rt::Json& entry, const std::string& item, const std::string& loid, const std::string& place);
  void PlaceEntry(rt::Json& entry, std::optional<Cell> cell, bool loose);
  void PlaceDoorwayOnEdge(rt::Json& entry, Cell cell) const;
  rt::Json AsDungeonSlot(rt::Json entry, const std::string& name) const;
  rt::Json MakeRoom();
  rt::Json MakeLevel() const;
  rt::Json MakeSwampMap() const;
  rt::Json Landscape() const;
  rt::Json MakeGroundColliders() const;

  Plan& m_plan;
  Land m_land;  // a land without materials, only to calculate with
  rt::Json::Array m_objects, m_takenPlaces;
  rt::OrderedMap<std::string, std::string> m_places;  // by the object's name
  rt::Json m_json;
};

}  // namespace rpg::plans
