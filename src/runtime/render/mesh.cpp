/*
 * Builds triangle lists out of parts or a generator function, and makes coarser copies for
 * drawing. Parts from content and generators fill the lists once, Changed measures them and
 * FreeVertices drops them, while the recipe stays so that WithVertices can build them again. Lod
 * maps an allowed error to a level, lets DrawnLod decide whether that level pays off, and builds
 * its mesh on first use. Changed discards those levels, so it must follow any edit of the lists.
 */
#include "runtime/render/mesh.h"

#include <map>

#include "runtime/render/part_geometry.h"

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
  // Bounds and normals come from the lists, so this has to run before they are freed.
  Changed();
  FreeVertices();
}

void Mesh::FreeVertices() {
  auto drop = [](auto&... lists) { ((lists = std::remove_reference_t<decltype(lists)>()), ...); };
  drop(vertices, normals, uv, colors, glow);
  for (Submesh& submesh : submeshes) {
    // Counted before the indices go, since the count is partly derived from them.
    submesh.freedTriangles = submesh.triangleCount();
    drop(submesh.indices);
  }
  m_hasVertices = false;
}

std::shared_ptr<const Mesh> Mesh::WithVertices() const {
  // This pointer owns nothing: it is valid only while this mesh lives and keeps its lists.
  if (m_hasVertices) return {std::shared_ptr<const Mesh>(), this};
  if (!m_generate) return FromParts(0);
  auto mesh = std::make_shared<Mesh>();
  m_generate(*mesh);
  mesh->Changed();
  return mesh;
}

void Mesh::GenerateVertices(std::function<void(Mesh&)> make) {
  m_generate = std::move(make);
  m_generate(*this);
  Changed();
  FreeVertices();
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
        // The cross product is as long as twice the triangle's area, so larger triangles weigh
        // more in the mean.
        Vec3 a = vertices[corner[0]], face = Cross(vertices[corner[1]] - a, vertices[corner[2]] - a);
        for (int k = 0; k < 3; ++k) normals[corner[k]] += face;
      }
    for (Vec3& normal : normals) normal = normal.Normalized();
  }
  m_gpu.MarkOutdated();
  m_lods.clear();
}

void Mesh::Add(const Part& part) {
  if (!std::exchange(m_hasVertices, true)) {
    // The rebuild below would otherwise add real triangles on top of the freed counts.
    submeshes.clear();
    for (const Part& part : m_parts) Add(part, 0);
  }
  m_parts.push_back(part);
  Add(part, 0);
}

void Mesh::Add(const Part& part, float error) {
  if (part.submesh >= submeshes.size()) submeshes.resize(part.submesh + 1u);
  std::vector<std::uint32_t>& indices = submeshes[part.submesh].indices;
  PartGeometry geometry = PartGeometry::Of(part, error);
  Quat turn = Quat::Euler(part.turn);
  for (float side : {1.0f, -1.0f}) {
    if (side < 0 && !part.mirror) continue;
    auto first = std::uint32_t(vertices.size());
    for (const PartGeometry::Corner& corner : geometry.corners) {
      // Mirroring follows turn and shift, so a part spanning x from 1.5 to 2.5 gets a copy from
      // -2.5 to -1.5.
      vertices.push_back(Scale(turn * corner.position + part.at, {side, 1, 1}));
      normals.push_back(Scale(turn * corner.normal, {side, 1, 1}));
      uv.push_back(corner.uv);
      colors.push_back(part.color);
      glow.push_back(part.glow);
    }
    for (std::size_t i = 0; i < geometry.indices.size(); i += 3) {
      std::uint32_t a = first + geometry.indices[i], b = first + geometry.indices[i + 1],
                    c = first + geometry.indices[i + 2];
      // A reflection reverses the winding; swapping two corners makes the copy clockwise again.
      if (side < 0) std::swap(b, c);
      indices.insert(indices.end(), {a, b, c});
    }
  }
}

std::shared_ptr<Mesh> Mesh::FromParts(float error) const {
  auto mesh = std::make_shared<Mesh>();
  for (const Part& part : m_parts) mesh->Add(part, error);
  mesh->Changed();
  return mesh;
}

// Whether the lists still are as the parts made them.
bool Mesh::IsOnlyParts() const {
  if (!m_hasVertices) return true;
  auto lists = [](const Mesh& m) { return std::tie(m.vertices, m.normals, m.uv, m.colors, m.glow, m.submeshes); };
  return lists(*FromParts(0)) == lists(*this);
}

constexpr int kLodCount = 10;

static float ErrorOf(int lod) {  // each may deviate twice as far as the one before
  return std::ldexp(1.0f / 1024, lod);
}

// The level of detail that is drawn in place of this one; -1: the mesh itself. That is this level, or a finer one if
// this one would save at most an eighth of its triangles: so few aren't worth draw calls of their own.
int Mesh::DrawnLod(int number) const {
  LodLevel& lod = m_lods[number];
  if (std::exchange(lod.isComputed, true)) return lod.drawnLod;
  const int finer = number > 0 ? DrawnLod(number - 1) : -1;
  for (const Part& part : m_parts)
    lod.triangles += PartGeometry::Of(part, ErrorOf(number)).indices.size() / 3 * (part.mirror ? 2 : 1);
  const std::size_t finestTriangles = finer < 0 ? triangleCount() : m_lods[finer].triangles;
  // Against 800 finer triangles, 700 fall back to the finer level (5600 >= 5600), while 699 earn
  // their own.
  return lod.drawnLod = lod.triangles * 8 >= finestTriangles * 7 ? finer : number;
}

const Mesh& Mesh::Lod(float error) const {
  if (m_parts.empty() || !(error >= ErrorOf(0))) return *this;
  // Levels preset as computed keep drawnLod at -1, so a mesh edited beyond its parts is drawn as
  // it is.
  if (m_lods.empty()) m_lods.assign(kLodCount, {.isComputed = !IsOnlyParts()});
  // Rounds down to a power of two: an error of 0.005 is 5.12 times the first level's and picks
  // level 2, which deviates by about 0.0039.
  const int drawnLod = DrawnLod(std::min(std::ilogb(error / ErrorOf(0)), kLodCount - 1));
  if (drawnLod < 0) return *this;
  std::shared_ptr<Mesh>& mesh = m_lods[drawnLod].mesh;
  // A level's lists are freed after upload, so a lost one can't be uploaded again from them and is
  // built anew.
  if (!mesh || mesh->m_gpu.isLost()) {
    mesh = FromParts(ErrorOf(drawnLod));
    mesh->m_freesAfterUpload = true;
  }
  return *mesh;
}

void Mesh::OnUploaded() const {
  if (m_freesAfterUpload && m_hasVertices) const_cast<Mesh*>(this)->FreeVertices();
}

std::size_t Mesh::triangleCount() const {
  std::size_t count = 0;
  for (const Submesh& submesh : submeshes) count += submesh.triangleCount();
  return count;
}

Mesh& Mesh::Of(Part::Shape shape) {
  static PerPeer<std::map<Part::Shape, Mesh>> s_shapes;
  // A std::map keeps references to its meshes valid when later shapes are added.
  Mesh& mesh = (*s_shapes)[shape];
  if (mesh.vertices.empty()) {
    mesh.Add({.shape = shape});
    mesh.Changed();
  }
  return mesh;
}

}  // namespace rt
