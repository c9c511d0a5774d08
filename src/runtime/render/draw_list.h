#pragma once

#include "runtime/render/material.h"
#include "runtime/render/mesh.h"

namespace rt {

// One mesh at one place. Particles, trails and images of the interface add as many as they need.
struct DrawItem {
  const Mesh* mesh = nullptr;
  std::uint32_t submesh = 0;
  const Material* material = nullptr;    // none: "Lit", white
  const ShaderValues* values = nullptr;  // of this one alone
  Matrix4 place;
  Color color{1, 1, 1, 1};
  Vec4 uv{0, 0, 1, 1};  // the part of the texture: x, y, width, height in 0 to 1
  int order = 0;        // transparent ones: greater numbers lie on top
  bool shadow = true;
};

// What one camera is about to draw. Items that differ only in place and colours become one draw call.
class DrawList {
 public:
  struct Instance {  // as the graphics card reads it
    Vec4 rows[3];    // of the place in the world
    Vec4 color, highlight, uv, own[2];
  };
  struct Batch {
    const Mesh* mesh;
    std::uint32_t submesh;
    const Shader* shader;
    bool transparent, shadow;
    const Texture* texture;
    const Material* material;    // these two only where the shader reads parameters of its own
    const ShaderValues* values;
    std::uint32_t first = 0, count = 0;  // of the instances
  };

  void Clear();
  void Add(const DrawItem& item) { m_items.push_back(item); }
  // Opaque things first, grouped; then transparent ones, by order and from the farthest along `axis` to the nearest.
  void Build(const Shader* replacement, Vec3 axis);

  const std::vector<Batch>& batches() const { return m_batches; }
  const std::vector<Instance>& instances() const { return m_instances; }

 private:
  struct Entry {
    Batch state;
    int order;
    float depth;
    std::uint32_t index;
  };

  std::vector<DrawItem> m_items;
  std::vector<Entry> m_entries;
  std::vector<Batch> m_batches;
  std::vector<Instance> m_unsorted, m_instances;
};

}  // namespace rt
