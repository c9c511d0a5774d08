#pragma once

#include "levels/plans/land.h"
#include "runtime/scene/component.h"

namespace rt {
class Asset;
class Camera;
}  // namespace rt

namespace rpg::plans {

class Undergrowth;

// Renders a land: creates ground, water and decoration below its object. These have no colliders: see PlanScene.
class Landscape : public rt::Component {
  RT_CLASS(Landscape, rt::Component)
 public:
  Land _Land;
  int _Margin = 12;  // cells around the plan: more than the hero's camera can see

  void OnCreate() override;

 private:
  struct Relief;
  struct Shade;
  rt::Material& Paint(const Shade& shade);
  void AddTile(const std::shared_ptr<const Relief>& relief, Cell corner, rt::Material* material, bool water);
  void PlaceScatter(Cell cell, const Ground& ground, const Scatter& scatter, int use, Shade& shade);
  Undergrowth& UndergrowthOf(Cell cell);
  rt::Vec3 origin() const { return rt::Vec3{-kCellSize, 0, -kCellSize} * float(_Margin); }
  Cell extent() const { return {_Land.width + 2 * _Margin, _Land.depth() + 2 * _Margin}; }

  std::vector<std::shared_ptr<rt::Asset>> m_ownedAssets;
  std::map<std::pair<int, int>, rt::Ref<Undergrowth>> m_undergrowth;  // by tile
};

// Keeps its object on the ground in the middle of the view, so that rain falls only where the player looks.
class Weather : public rt::Component {
  RT_CLASS(Weather, rt::Component)
 public:
  void OnLateUpdate() override;

 private:
  rt::Ref<rt::Camera> m_camera;
};

}  // namespace rpg::plans
