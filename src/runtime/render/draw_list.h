#pragma once

#include "runtime/render/material.h"
#include "runtime/render/mesh.h"

namespace rt {

class Camera;
class Renderer;
class View;

// One mesh at one place. A renderer adds as many as it needs; all that it points to lives until the camera has drawn.
struct DrawItem {
  const Mesh* mesh = nullptr;
  std::uint32_t submesh = 0;
  const Material* material = nullptr;
  const ShaderValues* values = nullptr;  // of this one alone
  const Shader* shader = nullptr;        // where the material names none; none: "Lit"
  const Texture* texture = nullptr;      // in place of the material's
  Matrix4 place;
  Color color{1, 1, 1, 1};
  Vec4 uv{0, 0, 1, 1};  // the part of the texture: x, y, width, height in 0 to 1
  int order = 0;        // see-through ones: greater numbers lie on top
};

// What one camera is about to draw. Items that differ only in place and colours become one draw call.
class DrawList {
 public:
  // --- for renderers
  struct Copy {
    Matrix4 place;
    Color color;  // tints the item's
  };
  // With copies, those are drawn in its stead, in their order; its own place only says where they come among the rest.
  void Add(const DrawItem& item, std::span<const Copy> copies = {});
  const Camera& camera() const;

  // --- for the frame
  void Begin(const View& view);
  void Add(const Renderer& renderer, bool seen, bool throwsShadow);
  void Finish();
  int triangles() const;

  // --- for the drawer
  enum class Pass : std::uint8_t {  // in the order of drawing
    Shadow,
    Solid,
    Hidden,    // what the solid things hide of the next ones
    Revealed,  // solid things whose shader has one for that
    Covered,   // what all of these hide of the next ones, who hide nothing of each other
    Foremost,  // solid things whose shader has one for that, and low parts of figures
    Outline,
    SeeThrough,  // by their order, then from far to near
  };
  struct Look {  // a shader with all that it reads
    const Shader* shader;
    std::uint32_t keywords;  // a bit for each of the shader's that is on
    std::size_t firstValue;
  };
  struct State {
    Pass pass;
    bool ground;  // throws no shadow. It comes late, so that what is covered of it costs nothing
    std::size_t look;
    const Texture* texture;
    const Mesh* mesh;
    std::uint32_t submesh;
    bool mirrored;
    auto operator<=>(const State&) const = default;
  };
  struct Batch : State {
    std::size_t first, count;  // of the instances
    std::size_t triangles() const;
  };
  struct Instance {  // as the graphics card reads it
    Vec4 rows[3];    // of the place in the world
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
    Batch batch;  // its instances are among the unsorted ones
    int order;
    float depth;
  };
  const Mesh& FormFor(const DrawItem& item, Pass pass) const;
  const ShaderValues::Value* Find(const DrawItem& item, ShaderProperty name) const;
  std::size_t FindLook(const DrawItem& item, const Shader& shader);
  Instance MakeInstance(const DrawItem& item, const Shader& shader) const;

  const View* m_view = nullptr;
  const Shader* m_lit = nullptr;
  const ShaderValues* m_globals = nullptr;
  ShaderProperty m_highlight{0};
  Vec3 m_sortAxis;
  bool m_seen = true, m_throwsShadow = false;  // of the renderer that is adding

  std::vector<Look> m_looks;
  std::vector<const ShaderValues::Value*> m_values;
  std::vector<Entry> m_entries;
  std::vector<Batch> m_batches;
  std::vector<Instance> m_unsorted, m_instances;
};

}  // namespace rt
