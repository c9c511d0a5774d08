#include "runtime/render/mesh.h"

#include <map>

#include "runtime/render/chance.h"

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
  for (const Part& part : m_parts) Add(part);
  Changed();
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
        Vec3 a = vertices[corner[0]], face = Cross(vertices[corner[1]] - a, vertices[corner[2]] - a);
        for (int k = 0; k < 3; ++k) normals[corner[k]] += face;
      }
    for (Vec3& normal : normals) normal = normal.Normalized();
  }
  m_gpu.Outdate();
}

namespace {

// The corners and triangles of one part, before it is turned and put in place.
struct Body {
  struct Corner {
    Vec3 position, normal;
    Vec2 uv;
  };
  std::vector<Corner> corners;
  std::vector<std::uint32_t> indices;

  // Two triangles between four corners given clockwise, seen from the front.
  void Quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    indices.insert(indices.end(), {a, b, c, a, c, d});
  }
  // A flat face of three or four points.
  void Face(std::initializer_list<Vec3> points) {
    auto first = std::uint32_t(corners.size());
    const Vec3* p = points.begin();
    Vec3 normal = Cross(p[1] - p[0], p[2] - p[0]).Normalized();
    constexpr Vec2 uv[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    for (std::size_t i = 0; i < points.size(); ++i) corners.push_back({p[i], normal, uv[i]});
    for (std::uint32_t i = 2; i < points.size(); ++i) indices.insert(indices.end(), {first, first + i - 1, first + i});
  }
  void Faces(std::initializer_list<std::initializer_list<Vec3>> faces) {
    for (auto points : faces) Face(points);
  }
};

// A box whose edges and corners are parts of a ball of radius `r`.
void AddBox(Body& body, Vec3 half, float r) {
  Vec3 inner = half - Vec3{r, r, r};
  for (int face = 0; face < 6; ++face) {
    int axis = face / 2;
    float side = face % 2 ? 1 : -1;
    // A picture stands upright on each side, seen from outside.
    Vec3 front = std::array{kRight, kUp, kForward}[std::size_t(axis)] * side;
    Vec3 up = axis == 1 ? kForward : kUp, right = Cross(front, up);
    auto first = std::uint32_t(body.corners.size());
    for (int row = 0; row < 4; ++row)
      for (int column = 0; column < 4; ++column) {
        // -1 and 1 are the middle of the rounding, the others where it begins.
        float steps[] = {-1, 0, 0, 1}, sides[] = {-1, -1, 1, 1};
        float out[3], in[3];
        int u = (axis + 1) % 3, v = (axis + 2) % 3;
        out[axis] = in[axis] = side;
        out[u] = steps[column], in[u] = sides[column];
        out[v] = steps[row], in[v] = sides[row];
        Vec3 normal = Vec3{out[0], out[1], out[2]}.Normalized();
        Vec3 position = Scale(inner, {in[0], in[1], in[2]}) + normal * r;
        Vec3 unit{position.x / half.x, position.y / half.y, position.z / half.z};
        body.corners.push_back(
            {position, r > 0 ? normal : front, {Dot(unit, right) / 2 + 0.5f, Dot(unit, up) / 2 + 0.5f}});
      }
    for (std::uint32_t row = 0; row < 3; ++row)
      for (std::uint32_t column = 0; column < 3; ++column) {
        if (r == 0 && (row != 1 || column != 1)) continue;
        std::uint32_t a = first + row * 4 + column;
        if (side > 0) body.Quad(a, a + 1, a + 5, a + 4);
        else body.Quad(a, a + 4, a + 5, a + 1);
      }
  }
}

// Turns an outline, given from the bottom up, around y.
struct OutlinePoint {
  float radius, y;  // the radius as a share of the width
  Vec2 normal;      // out and up
};
void AddTurned(Body& body, const std::vector<OutlinePoint>& outline, Vec3 half, std::uint32_t sides = 18) {
  auto first = std::uint32_t(body.corners.size());
  float widest = std::max(half.x, half.z);
  for (std::uint32_t side = 0; side <= sides; ++side) {
    float angle = float(side) / float(sides) * 2 * kPi, c = std::cos(angle), s = std::sin(angle);
    for (const OutlinePoint& point : outline)
      body.corners.push_back(
          {{point.radius * c * half.x, point.y, point.radius * s * half.z},
           Vec3{point.normal.x * c * widest / half.x, point.normal.y, point.normal.x * s * widest / half.z}
               .Normalized(),
           {float(side) / float(sides), point.y / half.y / 2 + 0.5f}});
  }
  auto count = std::uint32_t(outline.size());
  for (std::uint32_t side = 0; side < sides; ++side)
    for (std::uint32_t i = 0; i + 1 < count; ++i) {
      std::uint32_t a = first + side * count + i;
      body.Quad(a, a + 1, a + count + 1, a + count);
    }
}

void AddRing(Body& body, Vec3 half) {
  constexpr std::uint32_t kAround = 24, kTube = 10;
  float tube = half.y;
  for (std::uint32_t i = 0; i <= kAround; ++i)
    for (std::uint32_t k = 0; k <= kTube; ++k) {
      float a = float(i) / kAround * 2 * kPi, b = float(k) / kTube * 2 * kPi;
      Vec3 out{std::cos(a), 0, std::sin(a)};
      Vec3 normal = out * std::cos(b) + kUp * std::sin(b);
      Vec3 middle{out.x * (half.x - tube), 0, out.z * (half.z - tube)};
      body.corners.push_back({middle + normal * tube, normal, {float(i) / kAround, float(k) / kTube}});
    }
  for (std::uint32_t i = 0; i < kAround; ++i)
    for (std::uint32_t k = 0; k < kTube; ++k) {
      std::uint32_t a = i * (kTube + 1) + k;
      body.Quad(a, a + 1, a + kTube + 2, a + kTube + 1);
    }
}

// Rings of corners, each pushed in by chance and turned by half a step against the one below.
void AddLump(Body& body, Vec3 half, std::uint32_t seed) {
  constexpr std::uint32_t kRings = 5, kAround = 7;
  auto corner = [&](std::uint32_t ring, std::uint32_t step) {
    step = ring == 0 || ring == kRings ? 0 : step % kAround;
    std::uint32_t number = (ring * kAround + step) * 2;
    float height = (float(ring) / kRings - 0.5f) * kPi;
    float angle = (float(step) + float(ring) / 2 + SignedChance(seed, number) * 0.2f) / kAround * 2 * kPi;
    Vec3 out{std::cos(height) * std::cos(angle), std::sin(height), std::cos(height) * std::sin(angle)};
    return Scale(out, half) * Lerp(0.82f, 1, Chance(seed, number + 1));
  };
  for (std::uint32_t ring = 0; ring < kRings; ++ring)
    for (std::uint32_t step = 0; step < kAround; ++step) {
      if (ring > 0) body.Face({corner(ring, step), corner(ring + 1, step), corner(ring, step + 1)});
      if (ring + 1 < kRings) body.Face({corner(ring, step + 1), corner(ring + 1, step), corner(ring + 1, step + 1)});
    }
}

Body MakeBody(const Part& part) {
  using Shape = Part::Shape;
  Body body;
  // A size of 0 would have no sides to shine on.
  Vec3 half = Vec3{std::max(part.size.x, 1e-4f), std::max(part.size.y, 1e-4f), std::max(part.size.z, 1e-4f)} * 0.5f;
  float shortest = std::min({half.x, half.y, half.z});
  float taper = part.taper;
  switch (part.shape) {
    case Shape::Box: AddBox(body, half, shortest * std::clamp(part.round, 0.0f, 1.0f)); break;
    case Shape::Sphere:
    case Shape::Capsule: {
      // A ball, cut in the middle and pulled apart.
      float radius = part.shape == Shape::Sphere ? half.y : std::min(half.y, std::max(half.x, half.z));
      std::vector<OutlinePoint> outline;
      for (int i = 0; i <= 10; ++i) {
        float angle = (float(i) / 10 - 0.5f) * kPi, c = std::cos(angle), s = std::sin(angle);
        float shift = half.y - radius;
        Vec2 normal{c, s * std::max(half.x, half.z) / radius};
        if (i == 5 && shift > 0) outline.push_back({c, -shift, {1, 0}});
        outline.push_back({c, s * radius + (i < 5 ? -shift : shift), normal});
      }
      AddTurned(body, outline, half);
      break;
    }
    case Shape::Cone: taper *= 0.01f; [[fallthrough]];
    case Shape::Cylinder: {
      float edge = part.shape == Shape::Cone ? 0 : shortest * std::clamp(part.round, 0.0f, 1.0f);
      float r = edge / std::max(half.x, half.z), y = half.y;
      constexpr float k = 0.7071f, m = 1 - k;
      AddTurned(body,
                {{0, -y, {0, -1}},
                 {1 - r, -y, {0, -1}},
                 {1 - m * r, -y + m * edge, {k, -k}},
                 {1, -y + edge, {1, 0}},
                 {1, y - edge, {1, 0}},
                 {1 - m * r, y - m * edge, {k, k}},
                 {1 - r, y, {0, 1}},
                 {0, y, {0, 1}}},
                half);
      break;
    }
    case Shape::Wedge: {
      Vec3 a{-half.x, -half.y, -half.z}, b{half.x, -half.y, -half.z}, c{half.x, -half.y, half.z};
      Vec3 d{-half.x, -half.y, half.z}, e{-half.x, half.y, half.z}, f{half.x, half.y, half.z};
      body.Faces({{a, e, f, b}, {c, f, e, d}, {a, b, c, d}, {d, e, a}, {b, f, c}});
      break;
    }
    case Shape::Roof: {
      Vec3 a{-half.x, -half.y, -half.z}, b{half.x, -half.y, -half.z}, c{half.x, -half.y, half.z};
      Vec3 d{-half.x, -half.y, half.z}, e{0, half.y, -half.z}, f{0, half.y, half.z};
      body.Faces({{d, f, e, a}, {b, e, f, c}, {a, b, c, d}, {a, e, b}, {c, f, d}});
      break;
    }
    case Shape::Lump: AddLump(body, half, std::uint32_t(std::lround(Dot(part.at, {100, 1700, 29000})))); break;
    case Shape::Torus: AddRing(body, half); break;
    case Shape::Plane:
      body.Face({{-half.x, 0, -half.z}, {-half.x, 0, half.z}, {half.x, 0, half.z}, {half.x, 0, -half.z}});
      break;
    case Shape::Quad:
      body.Face({{-half.x, -half.y, 0}, {-half.x, half.y, 0}, {half.x, half.y, 0}, {half.x, -half.y, 0}});
      break;
  }
  if (taper == 1) return body;
  for (Body::Corner& corner : body.corners) {
    Vec3 &p = corner.position, &n = corner.normal;
    float width = std::max(Lerp(1, taper, p.y / half.y / 2 + 0.5f), 1e-3f), slope = (taper - 1) / half.y / 2;
    n = Vec3{n.x / width, n.y - slope / width * (p.x * n.x + p.z * n.z), n.z / width}.Normalized();
    p = {p.x * width, p.y, p.z * width};
  }
  return body;
}

}  // namespace

void Mesh::Add(const Part& part) {
  if (part.submesh >= submeshes.size()) submeshes.resize(part.submesh + 1u);
  std::vector<std::uint32_t>& indices = submeshes[part.submesh].indices;
  Body body = MakeBody(part);
  Quat turn = Quat::Euler(part.turn);
  for (float side : {1.0f, -1.0f}) {
    if (side < 0 && !part.mirror) continue;
    auto first = std::uint32_t(vertices.size());
    for (const Body::Corner& corner : body.corners) {
      vertices.push_back(Scale(turn * corner.position + part.at, {side, 1, 1}));
      normals.push_back(Scale(turn * corner.normal, {side, 1, 1}));
      uv.push_back(corner.uv);
      colors.push_back(part.color);
      glow.push_back(part.glow);
    }
    for (std::size_t i = 0; i < body.indices.size(); i += 3) {
      std::uint32_t a = first + body.indices[i], b = first + body.indices[i + 1], c = first + body.indices[i + 2];
      if (side < 0) std::swap(b, c);
      indices.insert(indices.end(), {a, b, c});
    }
  }
}

Mesh& Mesh::Of(Part::Shape shape) {
  static PerPeer<std::map<Part::Shape, Mesh>> s_shapes;
  Mesh& mesh = (*s_shapes)[shape];
  if (mesh.vertices.empty()) {
    mesh.Add({.shape = shape});
    mesh.Changed();
  }
  return mesh;
}

}  // namespace rt
