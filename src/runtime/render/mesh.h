#pragma once

#include "runtime/render/gpu_slot.h"
#include "runtime/scene/resources.h"

namespace rt {

// One coloured primitive of a mesh. Every shape fills a box of its `size` around `at`, with its axis along y.
struct Part {
  RT_STRUCT(Part)
  enum class Shape {
    Box,
    Sphere,
    Capsule,
    Cylinder,
    Cone,
    Wedge,  // a ramp that rises towards +z
    Roof,   // its ridge runs along z
    Torus,  // a ring around y, as thick as it is high
    Plane,  // flat on the ground
    Quad,   // upright, seen from -z
    Lump,   // a rough stone of flat faces, whose shape depends on `at`; with "round": 0 it has half as many faces
  };
  RT_NESTED_ENUM(Shape, Box, Sphere, Capsule, Cylinder, Cone, Wedge, Roof, Torus, Plane, Quad, Lump)

  Shape shape = Shape::Box;
  Vec3 size = kOne;
  Vec3 at;
  Vec3 turn;  // degrees about x, y and z
  Color color{1, 1, 1, 1};
  float round = 0.15f;       // boxes and cylinders: how much of the shortest side the soft edges take, 0 to 1
  float taper = 1;           // width of the top / width of the bottom
  float glow = 0;            // 1 shines by itself, whatever the light
  bool mirror = false;       // adds a mirrored copy on the other side of x = 0
  std::uint8_t submesh = 0;  // which of a renderer's materials draws it
};

// Triangles and lines with the attributes of their vertices. Colliders and the navmesh are made from it, too.
class Mesh : public Asset {
  RT_CLASS(Mesh, Asset)
 public:
  enum class Topology { Triangles, Lines };
  RT_NESTED_ENUM(Topology, Triangles, Lines)
  struct Submesh {
    Topology topology = Topology::Triangles;
    std::vector<std::uint32_t> indices;  // triangles run clockwise, seen from the front
    std::size_t freedTriangles = 0;      // number of triangles whose indices were freed: see WithVertices

    std::size_t triangleCount() const {
      return freedTriangles + (topology == Topology::Triangles ? indices.size() / 3 : 0);
    }
    bool operator==(const Submesh&) const = default;
  };

  std::vector<Vec3> vertices;
  // The following are as long as `vertices`, or empty.
  std::vector<Vec3> normals;
  std::vector<Vec2> uv;
  std::vector<Color> colors;
  std::vector<float> glow;
  std::vector<Submesh> submeshes;  // each drawn with its own material
  bool readable = true;

  // The mesh with its lists filled. To save memory, the lists of a mesh that content makes of parts, or code by
  // GenerateVertices, are kept empty and built anew for each call: there are thousands of meshes, and most are read
  // once or never.
  std::shared_ptr<const Mesh> WithVertices() const;

  const Bounds& bounds() const { return m_bounds; }
  void Changed();  // call it after changing the lists above

  void Add(const Part& part);  // call Changed() after the last one
  // `make` fills the lists: now, and again for each call of WithVertices.
  void GenerateVertices(std::function<void(Mesh&)> make);

  // Level of detail (LOD), for drawing: the same mesh with as few triangles as possible, whose faces deviate from the
  // true shapes by at most `error`. A mesh that isn't made of parts alone returns itself.
  const Mesh& Lod(float error) const;
  std::size_t triangleCount() const;

  static Mesh& Of(Part::Shape shape);  // white, size 1; shared by all callers

 private:
  struct LodLevel {
    bool isComputed = false;
    int drawnLod = -1;  // the level that is drawn instead of it; -1: the mesh itself
    std::size_t triangles = 0;
    std::shared_ptr<Mesh> mesh;  // made when it is first drawn
  };
  void AddParts();
  void FreeVertices();
  void Add(const Part& part, float error);
  std::shared_ptr<Mesh> FromParts(float error) const;
  bool IsOnlyParts() const;
  int DrawnLod(int lod) const;
  void OnUploaded() const;

  std::vector<Part> m_parts;  // as content names them: {"parts": [{"shape": "Sphere", "color": "#ffcc00"}]}
  std::function<void(Mesh&)> m_generate;
  mutable std::vector<LodLevel> m_lods;
  bool m_hasVertices = true;
  bool m_freesAfterUpload = false;  // a level of detail: only the graphics card reads its vertices
  friend class Drawer;
  Bounds m_bounds;
  GpuSlot m_gpu;
};

}  // namespace rt
