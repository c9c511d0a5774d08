#pragma once

#include "engine/space/nav_mesh_areas.h"
#include "runtime/nav/nav_mesh.h"
#include "runtime/scene/component.h"

namespace rt {
class BoxCollider;
class CapsuleCollider;
class Collider;
class SphereCollider;
}  // namespace rt

namespace rpg {

// Adds its object to the navigation mesh when the level bakes it: the object's mesh, or else its collider.
class NavMeshSource : public rt::Component {
  RT_CLASS(NavMeshSource, rt::Component)
 public:
  struct Data {
    rt::NavSource buildSource;
    rt::Vec3 localCenter, localScale = rt::kOne;
    rt::Quat localRotation;
  };
  using List = std::vector<Data>;

  NavMeshAreas::Area _Area = NavMeshAreas::Area::Walkable;

  NavMeshAreas::Area area() const { return _Area; }
  int areaIndex() const { return NavMeshAreas::ToAreaIndex(_Area); }
  static rt::Mesh& GetCylinderMesh();
  static rt::Mesh& GetBoxMesh();

  // These append shapes to the list. False: there was nothing to append.
  bool CreateNavMeshBuildSource(List& list) const;
  bool AddMesh(rt::Mesh* mesh, rt::Vec3 localCenter, rt::Vec3 localScale, List& list) const;
  bool AddCollider(const rt::Collider& collider, List& list) const;
  bool AddBoxCollider(const rt::BoxCollider& box, List& list) const;
  bool AddSphereCollider(const rt::SphereCollider& sphere, List& list) const;
  bool AddCapsuleCollider(const rt::CapsuleCollider& capsule, List& list) const;
  void AddModifierBox(rt::Vec3 center, rt::Vec3 size, float degrees, List& list) const;

  void UpdateTransform(Data& data) const;  // call it after the object has moved

 private:
  bool Add(Data data, List& list) const;
  void AddLightArea(const rt::SphereCollider& sphere, List& list) const;
};

}  // namespace rpg
