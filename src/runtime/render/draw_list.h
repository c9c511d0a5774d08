#pragma once

#include "runtime/render/material.h"
#include "runtime/render/mesh.h"

namespace rt {

class Camera;
class Renderer;
class View;

// One mesh at one place. A renderer adds as many as it needs. All that an item points to must live until the camera has
// drawn.
struct DrawItem {
  const Mesh* mesh = nullptr;
  std::uint32_t submesh = 0;
  const Material* material = nullptr;
  const ShaderValues* values = nullptr;  // shader values of this item alone
  const Shader* shader = nullptr;        // used when the material has none; null: "Lit"
  const Texture* texture = nullptr;      // in place of the material's
  Matrix4 place;
  Color color{1, 1, 1, 1};
  Vec4 uv{0, 0, 1, 1};  // the part of the texture: x, y, width, height in 0 to 1
  int order = 0;        // transparent items: greater numbers are drawn on top
};

// Everything that one camera is about to draw. Items that differ only in place and colours are batched: they become one
// instanced draw call.
class DrawList {
 public:
  // --- for renderers
  struct Copy {
    Matrix4 place;
    Color color;  // tints the item's colour
  };
  // With copies, draws those instead of the item, in their order. The item's own place then only decides how they are
  // sorted among the rest.
  void Add(const DrawItem& item, std::span<const Copy> copies = {});
  const Camera& camera() const;

  // --- for the frame
  void Begin(const View& view);
  void Add(const Renderer& renderer, bool seen, bool castsShadow);
  void Finish();
  int triangleCount() const;

  // --- for the drawer
  enum class Pass : std::uint8_t {  // in the order of drawing
    Shadow,
    Solid,
    Hidden,    // silhouettes: the parts of the Revealed things that Solid ones hide
    Revealed,  // solid things whose shader has a `hidden` shader
    Foremost,  // solid things whose shader has a `covered` shader, and low parts of figures
    Outline,
    CoveredArea,  // finds the pixels in which Solid and Revealed things hide Foremost ones
    Covered,      // silhouettes: draws the nearest of the hidden things there
    Transparent,  // by their order, then from far to near
  };
  struct Look {  // a shader with the keywords and values that it reads
    const Shader* shader;
    std::uint32_t keywords;  // a bit for each of the shader's keywords that is on
    std::size_t firstValue;
  };
  struct State {
    Pass pass;
    // The shader casts no shadow. Such things are drawn last in their pass: pixels that are covered already cost
    // nothing.
    bool ground;
    std::size_t look;
    const Texture* texture;
    const Mesh* mesh;
    std::uint32_t submesh;
    bool mirrored;
    auto operator<=>(const State&) const = default;
  };
  struct Batch : State {
    std::size_t first, count;  // the range of its instances
    std::size_t triangleCount() const;
  };
  struct Instance {  // the vertex attributes of an instance, in the layout that the shaders read
    Vec4 rows[3];    // rows of the matrix from local to world space
    Color color, highlight;
    Vec4 uv, perObject[2];
  };
  const std::vector<Batch>& batches() const { return m_batches; }
  const std::vector<Instance>& instances() const { return m_instances; }
  const Look& look(const Batch& batch) const { return m_looks[batch.look]; }
  // One for each of the shader's parameters; null where nobody has set it.
  std::span<const ShaderValues::Value* const> values(const Look& look) const;

 private:
  struct Entry {
    Batch batch;  // its instances are still in m_unsorted
    int order;
    float depth;
  };
  const Mesh& LodFor(const DrawItem& item, Pass pass) const;
  const ShaderValues::Value* Find(const DrawItem& item, ShaderProperty name) const;
  std::size_t FindLook(const DrawItem& item, const Shader& shader);
  Instance MakeInstance(const DrawItem& item, const Shader& shader) const;

  const View* m_view = nullptr;
  const Shader* m_lit = nullptr;
  const ShaderValues* m_globals = nullptr;
  ShaderProperty m_highlight{0};
  Vec3 m_sortAxis;
  bool m_seen = true, m_castsShadow = false;  // about the renderer that is adding its items

  std::vector<Look> m_looks;
  std::vector<const ShaderValues::Value*> m_values;
  std::vector<Entry> m_entries;
  std::vector<Batch> m_batches;
  std::vector<Instance> m_unsorted, m_instances;
};

}  // namespace rt
