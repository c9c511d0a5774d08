#pragma once

#include "runtime/render/mesh.h"
#include "runtime/render/texture.h"

namespace vald::engine {

class GraphicsHelper {
 public:
  // The caller has to upload the texture.
  static void FillTexture(const rt::Ref<rt::Texture>& texture, rt::Color color);
};

class MeshHelper {
 public:
  // The bounds of the vertices that a submesh's triangles use. All zero when there is no such submesh, or it has no
  // triangles.
  static rt::Bounds CalculateSubmeshBounds(const rt::Ref<rt::Mesh>& mesh, int submeshIndex);
};

}  // namespace vald::engine
