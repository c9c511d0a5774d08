#include "levels/nav_mesh_source.h"

#include "runtime/physics/collider.h"
#include "runtime/render/mesh.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rpg::NavMeshSource) {
  RT_EDITOR(_Area);
}

namespace rpg {

using NavMeshAreas::Area;
using Shape = rt::NavSource::Shape;

// Marks hazards wider, by half a body on each side: they hurt whoever touches them, but paths are planned for the
// middle of a body.
constexpr rt::Vec3 kBodyWidth{0.7f, 0, 0.7f};

rt::Mesh& NavMeshSource::GetCylinderMesh() {
  return rt::Mesh::Of(rt::Part::Shape::Cylinder);
}

rt::Mesh& NavMeshSource::GetBoxMesh() {
  return rt::Mesh::Of(rt::Part::Shape::Box);
}

bool NavMeshSource::CreateNavMeshBuildSource(List& list) const {
  if (auto* shown = Get<rt::MeshRenderer>(); shown && AddMesh(shown->_Mesh.get(), {}, rt::kOne, list)) return true;
  auto* collider = Get<rt::Collider>();
  return collider && AddCollider(*collider, list);
}

bool NavMeshSource::AddMesh(rt::Mesh* mesh, rt::Vec3 localCenter, rt::Vec3 localScale, List& list) const {
  return mesh && mesh->readable && Add({{.shape = Shape::Mesh, .mesh = mesh}, localCenter, localScale}, list);
}

bool NavMeshSource::AddCollider(const rt::Collider& collider, List& list) const {
  if (auto* box = dynamic_cast<const rt::BoxCollider*>(&collider)) return AddBoxCollider(*box, list);
  if (auto* capsule = dynamic_cast<const rt::CapsuleCollider*>(&collider)) return AddCapsuleCollider(*capsule, list);
  auto* sphere = dynamic_cast<const rt::SphereCollider*>(&collider);
  if (!sphere) return false;
  if (_Area == Area::Hazard) AddModifierBox(sphere->center(), rt::kOne * (2 * sphere->radius()) + kBodyWidth, 0, list);
  else if (_Area != Area::LightArea) return AddSphereCollider(*sphere, list);
  else AddLightArea(*sphere, list);
  return true;
}

bool NavMeshSource::AddBoxCollider(const rt::BoxCollider& box, List& list) const {
  if (_Area == Area::Hazard) {
    AddModifierBox(box.center(), box.size() + kBodyWidth, 0, list);
    return true;
  }
  return Add({{_Area == Area::Wall ? Shape::ModifierBox : Shape::Box, box.size()}, box.center()}, list);
}

bool NavMeshSource::AddSphereCollider(const rt::SphereCollider& sphere, List& list) const {
  return Add({{Shape::Sphere, {sphere.radius(), 0, 0}}, sphere.center()}, list);
}

bool NavMeshSource::AddCapsuleCollider(const rt::CapsuleCollider& capsule, List& list) const {
  return Add({{Shape::Capsule, {2 * capsule.radius(), capsule.height(), 0}}, capsule.center()}, list);
}

void NavMeshSource::AddModifierBox(rt::Vec3 center, rt::Vec3 size, float degrees, List& list) const {
  Add({{Shape::ModifierBox, size}, center, rt::kOne, rt::Quat::Euler(0, degrees, 0)}, list);
}

// Only boxes can mark areas of the navigation mesh, so a disc consists of many turned squares: first the light, then
// its rim.
void NavMeshSource::AddLightArea(const rt::SphereCollider& sphere, List& list) const {
  constexpr int kRotatedBoxes = 16;
  float side = 2 * sphere.radius() / 1.4f;
  for (int i = 0; i < kRotatedBoxes; ++i) AddModifierBox(sphere.center(), rt::kOne * side, 5.0f * float(i), list);
  for (int i = 0; i < kRotatedBoxes; ++i) {
    AddModifierBox(sphere.center(), {side + 1, side, side + 1}, 5.0f * float(i), list);
    list.back().buildSource.area = NavMeshAreas::lightAreaExtension();
  }
}

bool NavMeshSource::Add(Data data, List& list) const {
  data.buildSource.area = areaIndex();
  UpdateTransform(data);
  list.push_back(std::move(data));
  return true;
}

void NavMeshSource::UpdateTransform(Data& data) const {
  data.buildSource.transform =
      transform().matrix() * rt::Matrix4::Compose(data.localCenter, data.localRotation, data.localScale);
}

}  // namespace rpg
