#pragma once

#include "levels/plans/land.h"
#include "runtime/scene/component.h"

namespace rt {
class Mesh;
}

namespace rpg::plans {

// What is seen of a plan that was built, not grown: its cells as they are, each as high as its ground. Of high walls
// there is only their coping and the side of the room: behind that one sees the ground around.
//
// A wall's "color" is its face and its "patches" its top; where that is see-through, one sees the ground around, too.
// Its scatter hangs on each face that looks at a floor, turned towards it, with "count" as the chance: shelves, lamps.
class Masonry : public rt::Component {
  RT_CLASS(Masonry, rt::Component)
 public:
  Land _Land;
  rt::Ref<rt::Material> _Walls;
  rt::Ref<rt::Material> _Plain;   // without a pattern: carpets, and the bottoms of pits
  rt::Ref<rt::Material> _Around;  // the walls' backs look like the ground that they stand on: see Scenery/around
  rt::Color _Dark;                // of corners and pits

  void OnCreate() override;

 private:
  bool Inside(Cell cell) const { return _Land.FromPlan(cell.center()) == 0; }
  float TopOf(Cell cell) const;
  bool IsInner(Cell cell) const;                                                // nothing around the plan touches it
  bool Touches(rt::Vec3 point, const std::function<bool(Cell)>& wanted) const;  // a cell of the plan, at its edge
  void AddTop(Cell cell, rt::Mesh& floors, rt::Mesh& walls, rt::Mesh& plain, rt::Mesh& around) const;
  void AddFace(Cell cell, rt::Vec3 out, rt::Mesh& walls, rt::Mesh& around);
  void Strew(Cell cell);
  void Put(const Scatter& scatter, Cell cell, int use, rt::Vec3 at, rt::Quat turn);
  void Show(std::shared_ptr<rt::Mesh> mesh, const char* name, rt::Material* material, int layer);

  std::vector<std::shared_ptr<rt::Mesh>> m_made;
};

}  // namespace rpg::plans
