#pragma once

#include "levels/plans/land.h"
#include "runtime/scene/component.h"

namespace rt {
class Mesh;
class Renderer;
}  // namespace rt

namespace rpg::plans {

// Renders a plan of something built: its cells with straight edges, each as high as its ground. Of tall walls it draws
// only the coping and the faces towards the room; behind those, the ground around shows.
//
// A wall's "color" is for its faces and its "patches" for its top; where the top is transparent, the ground around
// shows, too. Its scatter hangs on each face that looks at a floor, turned towards that floor, with "count" as the
// probability: shelves, lamps.
class Masonry : public rt::Component {
  RT_CLASS(Masonry, rt::Component)
 public:
  Land _Land;
  rt::Ref<rt::Material> _Walls;
  rt::Ref<rt::Material> _Plain;   // without a pattern: carpets, and the bottoms of pits
  rt::Ref<rt::Material> _Around;  // for the backs of walls, which look like the ground around: see Scenery/around
  rt::Color _Dark;                // the colour of corners and pits

  void OnCreate() override;

 private:
  bool IsInside(Cell cell) const { return _Land.DistanceToPlan(cell.center()) == 0; }
  float TopHeightOf(Cell cell) const;
  bool IsInnerCell(Cell cell) const;  // the cell isn't at the plan's edge
  // true if the point is in or beside a cell of the plan for which `wanted` is true
  bool Touches(rt::Vec3 point, const std::function<bool(Cell)>& wanted) const;
  // Walls that hide a hero sink, cell by cell, with the things that hang or stand on them: see Thornquill/Scenery. The
  // shader has to know the middle of the cell (x and z, in the world) and the height of its wall (y): things have them
  // as "_Wall", and vertices have the middle as their uv. If a cell hides nobody, its middle is moved far away.
  rt::Vec3 SinkingPlaceOf(Cell cell, float height) const;
  bool HidesNobody(Cell cell, float height) const;  // because the next cell to the north is as high
  void SinkWithWall(rt::Renderer& thing, Cell cell, float height) const;
  void SinkPlacedThings() const;
  // Whether a part of a wall's top is coping; the rest looks like the ground around. `outermost` is the part's point
  // nearest to the neighbouring cells.
  bool IsCoping(Cell cell, rt::Vec3 outermost) const;
  void AddTop(Cell cell, rt::Mesh& floors, rt::Mesh& walls, rt::Mesh& plain, rt::Mesh& around) const;
  void AddFace(Cell cell, rt::Vec3 out, rt::Mesh& walls, rt::Mesh& around);
  void AddStep(Cell cell, rt::Vec3 out, rt::Mesh& walls, rt::Mesh& around) const;
  void PlaceScatter(Cell cell);
  void Put(const Scatter& scatter, Cell cell, int use, rt::Vec3 at, rt::Quat turn);
  void Show(std::shared_ptr<rt::Mesh> mesh, const char* name, rt::Material* material, int layer);

  std::vector<std::shared_ptr<rt::Mesh>> m_ownedAssets;
};

}  // namespace rpg::plans
