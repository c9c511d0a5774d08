/*
 * Computes world-space shapes for collider components and keeps the simulation's space informed
 * about them. A running collider owns a proxy, which the space hands out in OnEnable and takes
 * back in OnDisable. Most setters store their value and go through OnObjectChanged, which only
 * marks that proxy as outdated. Shapes are derived from the current transform at each call; only
 * the costly MeshShape is cached.
 */
#include "runtime/physics/collider.h"

#include "runtime/physics/bullet.h"
#include "runtime/physics/rigid_body.h"
#include "runtime/physics/simulation.h"
#include "runtime/render/mesh.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rt::Collider) {
  type.editor("_IsTrigger", &Collider::m_isTrigger);
  RT_EDITOR(_Friction);
}
RT_DESCRIBE(rt::PrimitiveCollider) {
  type.editor("_Center", &PrimitiveCollider::m_center);
}
RT_DESCRIBE(rt::SphereCollider) {
  type.editor("_Radius", &SphereCollider::m_radius);
}
RT_DESCRIBE(rt::CapsuleCollider) {
  type.editor("_Radius", &CapsuleCollider::m_radius)
      .editor("_Height", &CapsuleCollider::m_height)
      .editor("_Axis", &CapsuleCollider::m_axis);
}
RT_DESCRIBE(rt::BoxCollider) {
  type.editor("_Size", &BoxCollider::m_size);
}
RT_DESCRIBE(rt::MeshCollider) {
  type.editor("_Mesh", &MeshCollider::m_mesh).editor("_Convex", &MeshCollider::m_convex);
}

namespace rt {

using physics::Simulation;

// --- Collider

Collider::Collider() = default;
// Defined here because destroying the proxy needs its complete type, which the header only
// declares.
Collider::~Collider() = default;

void Collider::SetTrigger(bool isTrigger) {
  if (m_isTrigger == isTrigger) return;
  m_isTrigger = isTrigger;
  // Without a proxy the collider isn't running: going on would add a disabled one to the space.
  if (!m_proxy) return;
  OnDisable();
  OnEnable();
}

RigidBody* Collider::body() const {
  // The search starts at the collider's own object and passes over disabled bodies, so the next
  // enabled one above takes the collider.
  for (const SceneObject* above = &object(); above; above = above->parent())
    if (auto* body = above->Get<RigidBody>(); body && body->enabled()) return body;
  return nullptr;
}

void Collider::OnEnable() {
  object().ReportChanges();
  m_proxy = Simulation::current().space.Add(*this);
}

void Collider::OnDisable() {
  Simulation::current().space.Remove(std::move(m_proxy));
}

void Collider::OnObjectChanged() {
  // Several changes in a row mark the proxy once, until it is up to date again.
  if (m_proxy && !m_proxy->outdated) Simulation::current().space.MarkOutdated(*m_proxy);
}

// --- spheres, capsules, boxes

void PrimitiveCollider::SetCenter(Vec3 center) {
  m_center = center;
  OnObjectChanged();
}

void SphereCollider::SetRadius(float radius) {
  m_radius = radius;
  OnObjectChanged();
}

Shape SphereCollider::shape() const {
  // A mirrored object has negative scales, so absolute values count: a radius of 0.5 at scale (1,
  // -3, 2) becomes 1.5.
  Vec3 scale = transform().scale();
  return Shape::Sphere(transform().ToWorld(center()),
                       m_radius * std::max({std::abs(scale.x), std::abs(scale.y), std::abs(scale.z)}));
}

void CapsuleCollider::SetRadius(float radius) {
  m_radius = radius;
  OnObjectChanged();
}

void CapsuleCollider::SetHeight(float height) {
  m_height = height;
  OnObjectChanged();
}

void CapsuleCollider::SetAxis(Axis axis) {
  m_axis = axis;
  OnObjectChanged();
}

Shape CapsuleCollider::shape() const {
  Vec3 scale = transform().scale();  // y becomes the scale along the axis
  Quat rotation = transform().rotation();
  if (m_axis != Axis::Y) {
    // For axis X, a scale of (4, 1, 2) becomes (1, 4, 2). With radius 0.5 and height 2, the world
    // radius is then 0.5 * 2 = 1 and the half length of the core 2 * 4 / 2 - 1 = 3.
    std::swap(scale.y, m_axis == Axis::X ? scale.x : scale.z);
    rotation = rotation * Quat::AxisAngle(m_axis == Axis::X ? kForward : kRight, 90);
  }
  float radius = std::abs(m_radius) * std::max(std::abs(scale.x), std::abs(scale.z));
  // The height includes both round ends, so one radius is taken off each half. A height below two
  // radii would go negative and is held at 0.
  float half = std::max(std::abs(m_height * scale.y) / 2 - radius, 0.0f);
  return {transform().ToWorld(center()), rotation, {0, half, 0}, radius};
}

void BoxCollider::SetSize(Vec3 size) {
  m_size = size;
  OnObjectChanged();
}

Shape BoxCollider::shape() const {
  return Shape::Box(transform().ToWorld(center()), Scale(m_size, transform().scale()) / 2, transform().rotation());
}

// --- meshes

Mesh* MeshCollider::mesh() const {
  return m_mesh.get();
}

void MeshCollider::SetMesh(Mesh* mesh) {
  m_mesh = mesh;
  // meshShape compares only scale and convexity, so it wouldn't notice another mesh or changed
  // vertices by itself.
  m_made = nullptr;
  OnObjectChanged();
}

void MeshCollider::SetConvex(bool convex) {
  m_convex = convex;
  OnObjectChanged();
}

Shape MeshCollider::shape() const {
  Bounds own = m_mesh ? m_mesh->bounds() : Bounds();
  return Shape::Box(transform().ToWorld(own.center), Scale(own.extents, transform().scale()), transform().rotation());
}

std::shared_ptr<physics::MeshShape> MeshCollider::meshShape() {
  Vec3 scale = transform().scale();
  // Moving or turning the object keeps the cached shape, but each new scale rebuilds it. The old
  // shape is replaced, not altered, so whoever still shares it can go on using it.
  if (!m_made || m_made->scale != scale || m_made->convex != isConvex())
    m_made = std::make_shared<physics::MeshShape>(mesh(), scale, isConvex());
  return m_made;
}

}  // namespace rt
