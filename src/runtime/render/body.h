#pragma once

#include "runtime/render/mesh.h"

namespace rt {

// The corners and triangles of one part, before it is turned and put in place.
struct Body {
  // `error`: how far its faces may stray from the true shape, for fewer of them. With 0 it is as round as it gets.
  static Body Of(const Part& part, float error);

  struct Corner {
    Vec3 position, normal;
    Vec2 uv;
  };
  std::vector<Corner> corners;
  std::vector<std::uint32_t> indices;

  // Corners are given clockwise, seen from the front.
  void Triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c);  // nothing where two of them are at one place
  void Quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d);
  void Face(std::initializer_list<Vec3> points);  // flat, of three or four points
  void Faces(std::initializer_list<std::initializer_list<Vec3>> faces);
};

}  // namespace rt
