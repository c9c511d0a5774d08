#pragma once

#include "levels/plans/plan.h"

namespace rpg::plans {

// The scene of a plan, as its file would have it:
//   Level        the level's component, the swamp map, and "_MapRenderBound" around the plan
//   Landscape    what is seen of the ground
//   Boxes        what carries and what stops: cells joined into a few colliders, each a source of navigation
// and then an object for each entry that has one. Of a room it is the template, with all but the first as children.
class PlanScene {
 public:
  explicit PlanScene(Plan& plan);  // tells the plan of its mistakes

  const rt::Json& json() const { return m_json; }
  // Where the object of this name was written; the plan's file for any other name.
  const std::string& PlaceOf(std::string_view name) const;

 private:
  void ReadGrounds();
  std::uint8_t GroundNumber(Cell cell);
  void AddEntry(rt::Json entry, std::optional<Cell> cell, const std::string& place);
  bool MakeLocationObject(rt::Json& entry, const std::string& item, const std::string& loid, const std::string& place);
  void Pose(rt::Json& entry, std::optional<Cell> cell, bool loose);
  void StandOnEdge(rt::Json& entry, Cell cell) const;
  rt::Json InSlot(rt::Json entry, const std::string& name) const;
  rt::Json Room();
  rt::Json Level() const;
  rt::Json SwampMap() const;
  rt::Json Landscape() const;
  rt::Json Boxes() const;

  Plan& m_plan;
  Land m_land;  // its shape alone
  rt::Json::Array m_objects, m_taken;
  rt::OrderedMap<std::string, std::string> m_places;  // by name
  rt::Json m_json;
};

}  // namespace rpg::plans
