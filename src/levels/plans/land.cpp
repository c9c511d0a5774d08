#include "levels/plans/land.h"

#include "runtime/render/hash_noise.h"
#include "runtime/render/material.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rpg::plans::Scatter) {
  type.field("of", &Scatter::of)
      .field("count", &Scatter::count)
      .field("clumps", &Scatter::clumps)
      .field("size", &Scatter::size)
      .field("inside", &Scatter::inside)
      .field("clear", &Scatter::clear)
      .field("lean", &Scatter::lean)
      .field("far", &Scatter::far)
      .field("tall", &Scatter::tall)
      .field("floats", &Scatter::floats);
}

RT_DESCRIBE(rpg::plans::Ground) {
  type.field("kind", &Ground::kind)
      .field("color", &Ground::color)
      .field("patches", &Ground::patches)
      .field("bare", &Ground::bare)
      .field("height", &Ground::height)
      .field("wet", &Ground::wet)
      .field("laid", &Ground::laid)
      .field("scatter", &Ground::scatter);
}

RT_DESCRIBE(rpg::plans::Land) {
  type.field("seed", &Land::seed)
      .field("width", &Land::width)
      .field("cells", &Land::cells)
      .field("grounds", &Land::grounds)
      .field("taken", &Land::taken)
      .field("material", &Land::material)
      .field("water", &Land::water);
}

namespace rpg::plans {

using rt::Lerp;
using rt::Vec3;

namespace {

enum NoiseLayer { kBendX = 1, kBendZ, kFrayX, kFrayZ, kWanderX, kWanderZ, kHills, kBumps, kPatches, kSpots, kFoot };

float SmoothStep(float from, float to, float value) {
  float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
  return t * t * (3 - 2 * t);
}

float DistanceToBox(Vec3 point, Vec3 center, float halfX, float halfZ) {
  float x = std::max(std::abs(point.x - center.x) - halfX, 0.0f);
  float z = std::max(std::abs(point.z - center.z) - halfZ, 0.0f);
  return std::sqrt(x * x + z * z);
}

}  // namespace

bool Land::isComplete() const {
  return depth() > 0 && std::ranges::max(cells) < grounds.size();
}

const Ground& Land::GroundOf(Cell cell) const {
  return grounds[cells[std::clamp(cell.z, 0, depth() - 1) * width + std::clamp(cell.x, 0, width - 1)]];
}

float Land::RandomAt(Cell cell, int use) const {
  return rt::HashNoise(std::uint32_t(cell.x) + std::uint32_t(seed) * 7919u, std::uint32_t(cell.z + use * 4099));
}

float Land::Noise(Vec3 point, float wavelength, int use) const {
  // Turns the noise, so that its grid doesn't line up with the plan's.
  float x = (point.x * 0.8f + point.z * 0.6f) / wavelength, z = (point.z * 0.8f - point.x * 0.6f) / wavelength;
  Cell low{int(std::floor(x)), int(std::floor(z))};
  float east = SmoothStep(0, 1, x - float(low.x)), north = SmoothStep(0, 1, z - float(low.z));
  auto row = [&](int at) { return Lerp(RandomAt({low.x, at}, use), RandomAt({low.x + 1, at}, use), east); };
  return Lerp(row(low.z), row(low.z + 1), north);
}

float Land::DistanceToPlan(Vec3 point) const {
  Vec3 half{float(width) * kCellSize / 2, 0, float(depth()) * kCellSize / 2};
  return DistanceToBox(point, half, half.x, half.z);
}

float Land::DistanceToNearest(Vec3 point, bool (*isCounted)(const Ground&)) const {
  Cell own = Cell::At(point);
  float nearest = kCellSize;
  for (int z = own.z - 1; z <= own.z + 1; ++z)
    for (int x = own.x - 1; x <= own.x + 1; ++x)
      if (x >= 0 && z >= 0 && x < width && z < depth() && isCounted(GroundOf({x, z})))
        nearest = std::min(nearest, DistanceToBox(point, Cell{x, z}.center(), kCellSize / 2, kCellSize / 2));
  return nearest;
}

float Land::EdgeVariationAt(Vec3 point) const {
  return SmoothStep(-0.4f, kCellSize,
                    DistanceToNearest(point, [](auto& ground) { return ground.kind == Ground::Kind::Swamp; }));
}

Land::Mix Land::MixAt(Vec3 point) const {
  // Edges bend and fray by less than half a cell. Outside the plan, roads and rivers may wander.
  float wander = std::min(DistanceToPlan(point), 12.0f);
  const float edgeVariation = EdgeVariationAt(point);
  auto shift = [&](NoiseLayer bend, NoiseLayer fray, NoiseLayer far) {
    float near = (Noise(point, 3.7f, bend) - 0.5f) * 1.35f + (Noise(point, 1.2f, fray) - 0.5f) * 0.5f;
    near *= edgeVariation;
    return wander > 0 ? near + (Noise(point, 13, far) - 0.5f) * wander : near;
  };
  float x = (point.x + shift(kBendX, kFrayX, kWanderX)) / kCellSize - 0.5f;
  float z = (point.z + shift(kBendZ, kFrayZ, kWanderZ)) / kCellSize - 0.5f;
  Cell low{int(std::floor(x)), int(std::floor(z))};
  float east = x - float(low.x), north = z - float(low.z);
  return {
      {&GroundOf(low), &GroundOf({low.x + 1, low.z}), &GroundOf({low.x, low.z + 1}), &GroundOf({low.x + 1, low.z + 1})},
      {(1 - east) * (1 - north), east * (1 - north), (1 - east) * north, east * north}};
}

float Land::HeightAt(Vec3 point) const {
  Mix mix = MixAt(point);
  float dip = 0, rise = 0, closed = 0;
  for (std::size_t i = 0; i < mix.grounds.size(); ++i) {
    const Ground& ground = *mix.grounds[i];
    if (ground.wet) dip += mix.shares[i];
    if (ground.isWalkable()) continue;
    rise += ground.height * mix.shares[i];
    closed += mix.shares[i];
  }
  float shallows = SmoothStep(0.3f, 1, dip) * -0.3f;
  if (closed <= 0) return shallows;
  float rough = 0.55f + 0.75f * Noise(point, 6, kHills) + 0.25f * Noise(point, 1.5f, kBumps);
  float full = rise / closed * rough, away = DistanceToWalkable(point);
  // A pit drops right where walkable ground ends; the bed of a pond sinks slowly.
  if (mix.ShareOf([](auto& ground) { return ground.kind == Ground::Kind::Pit; }) > closed / 2)
    return full * SmoothStep(0.25f, 0.7f, closed) * SmoothStep(0, 0.6f, away);
  // Beside a ford the bed sinks at once: otherwise players would take the shallow water for a part of the ford. Noise
  // hides the cells' corners and straight sides.
  if (full < 0) {
    float inside = std::min(away, (closed - 0.5f) * kCellSize) - 0.5f * Noise(point, 1.7f, kFoot);
    return shallows + full * Lerp(SmoothStep(0, 0.9f, inside),
                                  SmoothStep(0.55f, 1, closed) * SmoothStep(0, 1.5f + rough, away),
                                  EdgeVariationAt(point));
  }
  // irregular, so that a long cliff doesn't follow the edge of its cells
  float foot = 0.8f * Noise(point, 2.1f, kFoot);
  return shallows + full * SmoothStep(0.4f, 1, closed) * SmoothStep(foot, foot + 0.9f, away);
}

rt::Color Land::ColorAt(Vec3 point) const {
  Mix mix = MixAt(point);
  float patch = SmoothStep(0.25f, 0.75f, Noise(point, 5, kPatches) * 0.65f + Noise(point, 1.1f, kSpots) * 0.35f);
  Vec3 color;
  float bare = 0, sum = 0;
  for (std::size_t i = 0; i < mix.grounds.size(); ++i) {
    const Ground& ground = *mix.grounds[i];
    // The ground with the greatest share takes nearly all. Bare earth counts for more, so that a path isn't cut where
    // its cells meet only at a corner.
    float share = mix.WeightOf(ground) * (1 + ground.bare / 2), square = share * share;
    float weight = mix.shares[i] * square * square * share;
    const rt::Color &a = ground.color, &b = ground.patches;
    color += Lerp(Vec3{a.r, a.g, a.b}, Vec3{b.r, b.g, b.b}, patch) * weight;
    bare += ground.bare * weight;
    sum += weight;
  }
  return {color.x / sum, color.y / sum, color.z / sum, bare / sum};
}

}  // namespace rpg::plans
