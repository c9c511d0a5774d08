#include "runtime/render/part_geometry.h"

#include "runtime/render/hash_noise.h"

namespace rt {

void PartGeometry::Triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
  auto areApart = [&](std::uint32_t x, std::uint32_t y) {
    return Distance(corners[x].position, corners[y].position) > 1e-6f;
  };
  if (areApart(a, b) && areApart(b, c) && areApart(c, a)) indices.insert(indices.end(), {a, b, c});
}

void PartGeometry::Quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
  Triangle(a, b, c);
  Triangle(a, c, d);
}

void PartGeometry::Face(std::initializer_list<Vec3> points) {
  auto first = std::uint32_t(corners.size());
  const Vec3* p = points.begin();
  Vec3 normal = Cross(p[1] - p[0], p[2] - p[0]).Normalized();
  constexpr Vec2 uv[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  for (std::size_t i = 0; i < points.size(); ++i) corners.push_back({p[i], normal, uv[i]});
  for (std::uint32_t i = 2; i < points.size(); ++i) Triangle(first, first + i - 1, first + i);
}

void PartGeometry::Faces(std::initializer_list<std::initializer_list<Vec3>> faces) {
  for (auto points : faces) Face(points);
}

namespace {

// A regular polygon in place of a circle.
struct Polygon {
  std::uint32_t sides;
  // A factor on the radius: a polygon inside the circle would look thinner than the circle, so it lies half inside and
  // half outside.
  float swell = 1;

  Polygon(float radius, float error, std::uint32_t maxSides) : sides(maxSides) {
    if (error <= 0) return;
    float needed = kPi / 2 * std::sqrt(radius / error);
    if (needed < float(maxSides)) sides = std::max(4u, std::uint32_t(std::ceil(needed)));
    swell = 2 / (1 + std::cos(kPi / float(sides)));
  }
};

// A box with rounded edges and corners of radius `r`.
void AddBox(PartGeometry& geometry, Vec3 half, float r) {
  Vec3 inner = half - Vec3{r, r, r};
  for (int face = 0; face < 6; ++face) {
    int axis = face / 2;
    float side = face % 2 ? 1 : -1;
    // Texture coordinates: a texture stands upright on each side, seen from outside.
    Vec3 front = std::array{kRight, kUp, kForward}[std::size_t(axis)] * side;
    Vec3 up = axis == 1 ? kForward : kUp, right = Cross(front, up);
    auto first = std::uint32_t(geometry.corners.size());
    for (int row = 0; row < 4; ++row)
      for (int column = 0; column < 4; ++column) {
        // -1 and 1 are the middle of a rounded edge, 0 is where the flat side begins.
        float steps[] = {-1, 0, 0, 1}, sides[] = {-1, -1, 1, 1};
        float out[3], in[3];
        int u = (axis + 1) % 3, v = (axis + 2) % 3;
        out[axis] = in[axis] = side;
        out[u] = steps[column], in[u] = sides[column];
        out[v] = steps[row], in[v] = sides[row];
        Vec3 normal = Vec3{out[0], out[1], out[2]}.Normalized();
        Vec3 position = Scale(inner, {in[0], in[1], in[2]}) + normal * r;
        Vec3 unit{position.x / half.x, position.y / half.y, position.z / half.z};
        geometry.corners.push_back(
            {position, r > 0 ? normal : front, {Dot(unit, right) / 2 + 0.5f, Dot(unit, up) / 2 + 0.5f}});
      }
    for (std::uint32_t row = 0; row < 3; ++row)
      for (std::uint32_t column = 0; column < 3; ++column) {
        std::uint32_t a = first + row * 4 + column;
        if (side > 0) geometry.Quad(a, a + 1, a + 5, a + 4);
        else geometry.Quad(a, a + 4, a + 5, a + 1);
      }
  }
}

// A box with bevelled edges, `cut` wide on each side. They are flat, but shaded as if they were round.
void AddBevelledBox(PartGeometry& geometry, Vec3 half, float cut) {
  AddBox(geometry, half, 0);
  // Only the middle four of each side's sixteen vertices are used. `at` finds them by the side's axis and the box's
  // corner.
  std::uint32_t at[3][8];
  for (std::uint32_t face = 0; face < 6; ++face)
    for (std::uint32_t i : {5u, 6u, 9u, 10u}) {
      PartGeometry::Corner& corner = geometry.corners[face * 16 + i];
      Vec3 p = corner.position, signs{p.x > 0 ? 1.0f : -1.0f, p.y > 0 ? 1.0f : -1.0f, p.z > 0 ? 1.0f : -1.0f};
      corner.position -= (signs - corner.normal) * cut;
      at[face / 2][(p.x > 0) + (p.y > 0) * 2 + (p.z > 0) * 4] = face * 16 + i;
    }
  for (unsigned corner = 0; corner < 8; ++corner) {
    bool odd = std::popcount(corner) % 2;
    geometry.Triangle(at[0][corner], at[odd ? 1 : 2][corner], at[odd ? 2 : 1][corner]);
    for (unsigned along = 0; odd && along < 3; ++along) {  // each edge has one odd end, so it is filled once
      unsigned u = (along + 1) % 3, v = (along + 2) % 3, other = corner ^ 1 << along;
      geometry.Quad(at[v][corner], at[u][corner], at[u][other], at[v][other]);
    }
  }
}

// A point of an outline that AddRevolved revolves around y. Outlines run from the bottom up.
struct OutlinePoint {
  float radius, y;  // radius: as a share of half the width
  Vec2 normal;      // x: outwards, y: up
};
void AddRevolved(PartGeometry& geometry, const std::vector<OutlinePoint>& outline, Vec3 half, Polygon round) {
  auto [sides, swell] = round;
  auto first = std::uint32_t(geometry.corners.size());
  float widest = std::max(half.x, half.z);
  for (std::uint32_t side = 0; side <= sides; ++side) {
    float angle = float(side) / float(sides) * 2 * kPi, c = std::cos(angle), s = std::sin(angle);
    for (const OutlinePoint& point : outline)
      geometry.corners.push_back(
          {{point.radius * swell * c * half.x, point.y, point.radius * swell * s * half.z},
           Vec3{point.normal.x * c * widest / half.x, point.normal.y, point.normal.x * s * widest / half.z}
               .Normalized(),
           {float(side) / float(sides), point.y / half.y / 2 + 0.5f}});
  }
  auto count = std::uint32_t(outline.size());
  for (std::uint32_t side = 0; side < sides; ++side)
    for (std::uint32_t i = 0; i + 1 < count; ++i) {
      std::uint32_t a = first + side * count + i;
      geometry.Quad(a, a + 1, a + count + 1, a + count);
    }
}

// A sphere, or a capsule when `half` is higher than `radius`: its two halves are moved apart.
void AddCapsule(PartGeometry& geometry, Vec3 half, float radius, float error) {
  float widest = std::max(half.x, half.z), shift = half.y - radius;
  std::uint32_t steps = (Polygon(std::max(radius, widest), error, 20).sides + 1) / 2;
  if (shift > 0) steps += steps % 2;  // a capsule needs a ring of vertices in the middle, where it is cut
  std::vector<OutlinePoint> outline;
  for (std::uint32_t i = 0; i <= steps; ++i) {
    float angle = (float(i) / float(steps) - 0.5f) * kPi, c = std::cos(angle), s = std::sin(angle);
    if (i * 2 == steps && shift > 0) outline.push_back({c, -shift, {1, 0}});
    outline.push_back({c, s * radius + (i * 2 < steps ? -shift : shift), {c, s * widest / radius}});
  }
  AddRevolved(geometry, outline, half, {widest, error, 18});
}

void AddCylinder(PartGeometry& geometry, Vec3 half, float edge, float taper, float error) {
  constexpr float k = 0.7071f, m = 1 - k;
  if (edge * m < error) edge = 0;
  float widest = std::max(half.x, half.z), r = edge / widest, y = half.y;
  std::vector<OutlinePoint> outline{{0, -y, {0, -1}},      {1 - r, -y, {0, -1}}, {1, -y + edge, {1, 0}},
                                    {1, y - edge, {1, 0}}, {1 - r, y, {0, 1}},   {0, y, {0, 1}}};
  if (widest * taper < error) {
    outline.resize(4);  // a cone's point needs no top face
  } else if (edge * m > error * 2) {
    outline.insert(outline.begin() + 4, {1 - m * r, y - m * edge, {k, k}});
    outline.insert(outline.begin() + 2, {1 - m * r, -y + m * edge, {k, -k}});
  }
  const float rim = half.y < error ? error / 4 : error;  // keeps a flat disc rounder, since only its rim shows
  AddRevolved(geometry, outline, half, {widest * std::max(taper, 1.0f), rim, 18});
}

void AddTorus(PartGeometry& geometry, Vec3 half, float error) {
  Polygon ring(std::max(half.x, half.z), error / 2, 64), tube(half.y, error, 10);
  for (std::uint32_t i = 0; i <= ring.sides; ++i)
    for (std::uint32_t k = 0; k <= tube.sides; ++k) {
      Vec2 uv{float(i) / float(ring.sides), float(k) / float(tube.sides)};
      Vec3 out{std::cos(uv.x * 2 * kPi), 0, std::sin(uv.x * 2 * kPi)};
      Vec3 normal = out * std::cos(uv.y * 2 * kPi) + kUp * std::sin(uv.y * 2 * kPi);
      Vec3 middle{out.x * (half.x - half.y), 0, out.z * (half.z - half.y)};
      geometry.corners.push_back({middle * ring.swell + normal * (half.y * tube.swell), normal, uv});
    }
  for (std::uint32_t i = 0; i < ring.sides; ++i)
    for (std::uint32_t k = 0; k < tube.sides; ++k) {
      std::uint32_t a = i * (tube.sides + 1) + k;
      geometry.Quad(a, a + 1, a + tube.sides + 2, a + tube.sides + 1);
    }
}

// A rough stone: rings of vertices, each pushed inwards at random. Each ring is turned by half a step against the one
// below.
void AddLump(PartGeometry& geometry, Vec3 half, std::uint32_t seed, std::uint32_t rings) {
  const std::uint32_t around = rings < 3 ? 5 : rings < 5 ? 6 : 7;
  auto corner = [&](std::uint32_t ring, std::uint32_t step) {
    step = ring == 0 || ring == rings ? 0 : step % around;
    std::uint32_t number = (ring * around + step) * 2;
    float height = (float(ring) / float(rings) - 0.5f) * kPi;
    float angle = (float(step) + float(ring) / 2 + SignedHashNoise(seed, number) * 0.2f) / float(around) * 2 * kPi;
    Vec3 out{std::cos(height) * std::cos(angle), std::sin(height), std::cos(height) * std::sin(angle)};
    return Scale(out, half) * Lerp(0.82f, 1, HashNoise(seed, number + 1));
  };
  for (std::uint32_t ring = 0; ring < rings; ++ring)
    for (std::uint32_t step = 0; step < around; ++step) {
      if (ring > 0) geometry.Face({corner(ring, step), corner(ring + 1, step), corner(ring, step + 1)});
      if (ring + 1 < rings) geometry.Face({corner(ring, step + 1), corner(ring + 1, step), corner(ring + 1, step + 1)});
    }
}

}  // namespace

PartGeometry PartGeometry::Of(const Part& part, float error) {
  using Shape = Part::Shape;
  PartGeometry geometry;
  // A size of 0 would give faces without normals.
  Vec3 half = Vec3{std::max(part.size.x, 1e-4f), std::max(part.size.y, 1e-4f), std::max(part.size.z, 1e-4f)} * 0.5f;
  float shortest = std::min({half.x, half.y, half.z});
  float taper = part.taper * (part.shape == Shape::Cone ? 0.01f : 1);
  float edge = shortest * std::clamp(part.round, 0.0f, 1.0f);
  if (std::max({half.x, half.y, half.z}) < error) return geometry;  // too small to be seen
  switch (part.shape) {
    case Shape::Box:
      if (edge * 0.3f <= error) AddBox(geometry, half, 0);
      else if (edge * 0.08f <= error) AddBevelledBox(geometry, half, edge * 0.75f);
      else AddBox(geometry, half, edge);
      break;
    case Shape::Sphere: AddCapsule(geometry, half, half.y, error); break;
    case Shape::Capsule: AddCapsule(geometry, half, std::min(half.y, std::max(half.x, half.z)), error); break;
    case Shape::Cone: AddCylinder(geometry, half, 0, taper, error); break;
    case Shape::Cylinder: AddCylinder(geometry, half, edge, taper, error); break;
    case Shape::Wedge: {
      Vec3 a{-half.x, -half.y, -half.z}, b{half.x, -half.y, -half.z}, c{half.x, -half.y, half.z};
      Vec3 d{-half.x, -half.y, half.z}, e{-half.x, half.y, half.z}, f{half.x, half.y, half.z};
      geometry.Faces({{a, e, f, b}, {c, f, e, d}, {a, b, c, d}, {d, e, a}, {b, f, c}});
      break;
    }
    case Shape::Roof: {
      Vec3 a{-half.x, -half.y, -half.z}, b{half.x, -half.y, -half.z}, c{half.x, -half.y, half.z};
      Vec3 d{-half.x, -half.y, half.z}, e{0, half.y, -half.z}, f{0, half.y, half.z};
      geometry.Faces({{d, f, e, a}, {b, e, f, c}, {a, b, c, d}, {a, e, b}, {c, f, d}});
      break;
    }
    case Shape::Lump:
      AddLump(geometry, half, std::uint32_t(std::lround(Dot(part.at, {100, 1700, 29000}))),
              shortest < error * 8                       ? 2
              : part.round == 0 || shortest < error * 16 ? 3
                                                         : 5);
      break;
    case Shape::Torus: AddTorus(geometry, half, error); break;
    case Shape::Plane:
      geometry.Face({{-half.x, 0, -half.z}, {-half.x, 0, half.z}, {half.x, 0, half.z}, {half.x, 0, -half.z}});
      break;
    case Shape::Quad:
      geometry.Face({{-half.x, -half.y, 0}, {-half.x, half.y, 0}, {half.x, half.y, 0}, {half.x, -half.y, 0}});
      break;
  }
  if (taper == 1) return geometry;
  for (Corner& corner : geometry.corners) {
    Vec3 &p = corner.position, &n = corner.normal;
    float width = std::max(Lerp(1, taper, p.y / half.y / 2 + 0.5f), 1e-3f), slope = (taper - 1) / half.y / 2;
    n = Vec3{n.x / width, n.y - slope / width * (p.x * n.x + p.z * n.z), n.z / width}.Normalized();
    p = {p.x * width, p.y, p.z * width};
  }
  return geometry;
}

}  // namespace rt
