#pragma once

#include "runtime/render/mesh.h"

namespace rt {

// The vertices and triangles of one part, before its `turn` and `at` apply.
struct PartGeometry {
  // `error`: how far the faces may deviate from the true shape. The larger it is, the fewer faces there are; 0: full
  // detail.
  static PartGeometry Of(const Part& part, float error);

  struct Corner {
    Vec3 position, normal;
    Vec2 uv;
  };
  std::vector<Corner> corners;
  std::vector<std::uint32_t> indices;

  // Corners are given clockwise, seen from the front.
  void Triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c);  // adds nothing when two of them coincide
  void Quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d);
  void Face(std::initializer_list<Vec3> points);  // flat, of three or four points
  void Faces(std::initializer_list<std::initializer_list<Vec3>> faces);
};

}  // namespace rt
