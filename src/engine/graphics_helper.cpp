/*
 * Fills textures with one colour and measures the box around a single submesh.
 */
#include "engine/graphics_helper.h"

namespace vald::engine {

void GraphicsHelper::FillTexture(const rt::Ref<rt::Texture>& texture, rt::Color color) {
  if (texture) texture->Fill(color);
}

rt::Bounds MeshHelper::CalculateSubmeshBounds(const rt::Ref<rt::Mesh>& named, int submeshIndex) {
  if (!named || submeshIndex < 0 || submeshIndex >= std::ssize(named->submeshes)) return {};
  const std::shared_ptr<const rt::Mesh> mesh = named->WithVertices();
  const rt::Mesh::Submesh& submesh = mesh->submeshes[submeshIndex];
  if (submesh.topology != rt::Mesh::Topology::Triangles || submesh.indices.empty()) return {};
  // The box starts at the first vertex in use. A default box would start at zero and pull the
  // origin into the bounds of a mesh that lies away from it.
  rt::Bounds bounds{.center = mesh->vertices[submesh.indices[0]]};
  for (std::uint32_t index : submesh.indices) bounds.Add(mesh->vertices[index]);
  return bounds;
}

}  // namespace vald::engine
