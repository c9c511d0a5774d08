#include "runtime/render/mesh.h"

#include <map>

#include "runtime/render/body.h"

namespace rt {

RT_DESCRIBE(rt::Part) {
  type.field("shape", &Part::shape)
      .field("size", &Part::size)
      .field("at", &Part::at)
      .field("turn", &Part::turn)
      .field("color", &Part::color)
      .field("round", &Part::round)
      .field("taper", &Part::taper)
      .field("glow", &Part::glow)
      .field("mirror", &Part::mirror)
      .field("submesh", &Part::submesh);
}

RT_DESCRIBE(rt::Mesh) {
  type.editor("parts", &Mesh::m_parts).afterRead(&Mesh::AddParts);
}

void Mesh::AddParts() {
  for (const Part& part : m_parts) Add(part, 0);
  Changed();
  Fit();
}

// There are thousands of meshes: what their lists have left over would be a quarter of their memory.
void Mesh::Fit() {
  auto fit = [](auto&... lists) { (lists.shrink_to_fit(), ...); };
  fit(vertices, normals, uv, colors, glow);
  for (Submesh& submesh : submeshes) fit(submesh.indices);
}

void Mesh::Changed() {
  if (vertices.empty()) {
    m_bounds = {};
  } else {
    m_bounds = {vertices[0], {}};
    for (Vec3 vertex : vertices) m_bounds.Add(vertex);
  }
  // Corners without a normal get the mean of the triangles around them.
  if (normals.size() != vertices.size()) {
    normals.assign(vertices.size(), {});
    for (const Submesh& submesh : submeshes)
      for (std::size_t i = 0; submesh.topology == Topology::Triangles && i + 2 < submesh.indices.size(); i += 3) {
        const std::uint32_t* corner = &submesh.indices[i];
        if (std::max({corner[0], corner[1], corner[2]}) >= vertices.size()) continue;
        Vec3 a = vertices[corner[0]], face = Cross(vertices[corner[1]] - a, vertices[corner[2]] - a);
        for (int k = 0; k < 3; ++k) normals[corner[k]] += face;
      }
    for (Vec3& normal : normals) normal = normal.Normalized();
  }
  m_gpu.Outdate();
  m_forms.clear();
}

void Mesh::Add(const Part& part) {
  m_parts.push_back(part);
  Add(part, 0);
}

void Mesh::Add(const Part& part, float error) {
  if (part.submesh >= submeshes.size()) submeshes.resize(part.submesh + 1u);
  std::vector<std::uint32_t>& indices = submeshes[part.submesh].indices;
  Body body = Body::Of(part, error);
  Quat turn = Quat::Euler(part.turn);
  for (float side : {1.0f, -1.0f}) {
    if (side < 0 && !part.mirror) continue;
    auto first = std::uint32_t(vertices.size());
    for (const Body::Corner& corner : body.corners) {
      vertices.push_back(Scale(turn * corner.position + part.at, {side, 1, 1}));
      normals.push_back(Scale(turn * corner.normal, {side, 1, 1}));
      uv.push_back(corner.uv);
      colors.push_back(part.color);
      glow.push_back(part.glow);
    }
    for (std::size_t i = 0; i < body.indices.size(); i += 3) {
      std::uint32_t a = first + body.indices[i], b = first + body.indices[i + 1], c = first + body.indices[i + 2];
      if (side < 0) std::swap(b, c);
      indices.insert(indices.end(), {a, b, c});
    }
  }
}

std::shared_ptr<Mesh> Mesh::FromParts(float error) const {
  auto mesh = std::make_shared<Mesh>();
  for (const Part& part : m_parts) mesh->Add(part, error);
  mesh->Changed();
  mesh->Fit();
  return mesh;
}

// Whether the lists still are as the parts made them.
bool Mesh::IsOnlyParts() const {
  auto lists = [](const Mesh& m) { return std::tie(m.vertices, m.normals, m.uv, m.colors, m.glow, m.submeshes); };
  return lists(*FromParts(0)) == lists(*this);
}

const Mesh& Mesh::Form(float error) const {
  constexpr float kFinest = 1.0f / 1024;  // each form strays twice as far as the one before
  constexpr int kForms = 10;
  if (m_parts.empty() || !(error >= kFinest)) return *this;
  if (m_forms.empty()) m_forms.assign(kForms, {.known = !IsOnlyParts()});
  int step = std::min(std::ilogb(error / kFinest), kForms - 1);
  Coarser& form = m_forms[step];
  if (form.mesh && form.mesh->m_gpu.Lost()) form = {};  // with its window
  if (form.mesh && form.mesh->m_gpu.Sent()) form.mesh->DropCorners();
  if (!std::exchange(form.known, true)) {
    float allowed = std::ldexp(kFinest, step);
    std::size_t finer = Form(allowed / 2).triangles();
    form.mesh = FromParts(allowed);
    // One that saves little isn't worth draw calls of its own.
    if (form.mesh->triangles() * 8 >= finer * 7) form.mesh = step > 0 ? m_forms[step - 1].mesh : nullptr;
  }
  return form.mesh ? *form.mesh : *this;
}

// Nobody but the card reads the corners of a coarser form, and there are thousands of forms.
void Mesh::DropCorners() {
  if (vertices.empty()) return;
  auto drop = [](auto&... lists) { ((lists = std::remove_reference_t<decltype(lists)>()), ...); };
  drop(vertices, normals, uv, colors, glow);
}

std::size_t Mesh::triangles() const {
  std::size_t count = 0;
  for (const Submesh& submesh : submeshes) count += submesh.triangles();
  return count;
}

Mesh& Mesh::Of(Part::Shape shape) {
  static PerPeer<std::map<Part::Shape, Mesh>> s_shapes;
  Mesh& mesh = (*s_shapes)[shape];
  if (mesh.vertices.empty()) {
    mesh.Add({.shape = shape});
    mesh.Changed();
  }
  return mesh;
}

}  // namespace rt
