#pragma once

#include "levels/plans/land.h"
#include "runtime/scene/component.h"

namespace rt {
class Mesh;
}

namespace rpg::plans {

// What is seen of a plan that was built, not grown: its cells as they are, each as high as its ground. Nothing lies
// around it but the dark, and so do high walls behind their coping.
//
// A wall's "color" is its face and its "patches" its top. Its scatter hangs on each face that looks at a floor, turned
// towards it, with "count" as the chance: shelves, lamps.
class Masonry : public rt::Component {
  RT_CLASS(Masonry, rt::Component)
 public:
  Land _Land;
  rt::Ref<rt::Material> _Walls, _Beyond;  // the second has no pattern: it draws the dark
  rt::Color _Dark;                        // the camera's background

  void OnCreate() override;

 private:
  bool Inside(Cell cell) const { return _Land.FromPlan(cell.center()) == 0; }
  float TopOf(Cell cell) const;
  bool Touches(rt::Vec3 point, const std::function<bool(Cell)>& wanted) const;  // a cell of the plan, at its edge
  void AddTop(Cell cell, rt::Mesh& floors, rt::Mesh& walls, rt::Mesh& beyond) const;
  void AddFace(Cell cell, rt::Vec3 out, rt::Mesh& walls, rt::Mesh& beyond);
  void Strew(Cell cell);
  void Put(const Scatter& scatter, Cell cell, int use, rt::Vec3 at, rt::Quat turn);
  void Show(std::shared_ptr<rt::Mesh> mesh, const char* name, rt::Material* material);

  std::vector<std::shared_ptr<rt::Mesh>> m_made;
};

}  // namespace rpg::plans
