#pragma once

#include "runtime/core/type.h"

namespace rt {
class Transform;
}

// Positions and rotations as the game's model, the saves and the network have them. Comparisons are exact.
namespace rpg::game {

struct Position {
  RT_STRUCT(Position)
  float x = 0, y = 0, z = 0;

  static const Position ZERO;

  constexpr Position() = default;
  constexpr Position(float x, float y, float z) : x(x), y(y), z(z) {}
  constexpr explicit Position(rt::Vec3 v) : x(v.x), y(v.y), z(v.z) {}
  constexpr explicit Position(rt::Vec2 ground) : x(ground.x), z(ground.y) {}
  constexpr explicit operator rt::Vec3() const { return asVector(); }

  void Set(rt::Vec3 vector) { *this = Position(vector); }
  constexpr rt::Vec3 asVector() const { return {x, y, z}; }
  bool isZero() const { return *this == Position(); }
  float length() const { return asVector().Length(); }
  Position normalized() const { return *this * (1 / length()); }  // only for a length above 0

  constexpr Position operator-(Position b) const { return {x - b.x, y - b.y, z - b.z}; }
  constexpr Position operator*(float s) const { return {x * s, y * s, z * s}; }
  bool operator==(const Position&) const = default;
};
inline constexpr Position Position::ZERO;

// A quaternion. By default all four members are 0, which is no valid rotation: use ZERO for "not turned".
struct Rotation {
  RT_STRUCT(Rotation)
  float x = 0, y = 0, z = 0, w = 0;

  static const Rotation ZERO;

  constexpr Rotation() = default;
  constexpr Rotation(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}
  constexpr explicit Rotation(rt::Quat q) : x(q.x), y(q.y), z(q.z), w(q.w) {}
  constexpr explicit operator rt::Quat() const { return asQuaternion(); }
  // In radians; turns about x, then z, then y. Not the order of rt::Quat::Euler.
  static Rotation FromEuler(float eulerX, float eulerY, float eulerZ);

  constexpr rt::Quat asQuaternion() const { return {x, y, z, w}; }
  bool isZero() const { return *this == ZERO; }
  Position forward() const { return Position(asQuaternion() * rt::kForward); }

  bool operator==(const Rotation&) const = default;
};
inline constexpr Rotation Rotation::ZERO{0, 0, 0, 1};

// A position with a rotation. Copied by value; held in a std::shared_ptr where it may be null or travels in an event.
class Transformation final : public rt::Record {
  RT_CLASS(Transformation, rt::Record)
 public:
  Position position;
  Rotation rotation = Rotation::ZERO;

  Transformation() = default;
  explicit Transformation(Position position, Rotation rotation = Rotation::ZERO)
      : position(position), rotation(rotation) {}
  Transformation(rt::Vec3 position, rt::Quat rotation) : position(position), rotation(rotation) {}
  Transformation(const rt::Transform& transform);  // where the transform is in the world now

  bool isZero() const { return position.isZero() && rotation.isZero(); }
  const Transformation& asTransformation() const { return *this; }
  std::shared_ptr<Transformation> Clone() const { return std::make_shared<Transformation>(*this); }

  // Whether the two are at most `delta` apart on each of the named axes.
  bool IsSamePosition(const Transformation& other, float delta) const;
  bool IsSamePositionXZ(const Transformation& other, float delta) const;
  bool IsSamePositionY(const Transformation& other, float delta) const;
};

// A transformation that is only read.
using ITransformation = const Transformation;

}  // namespace rpg::game

template <>
struct rt::ValueAs<rpg::game::Position> {
  using type = rt::Vec3;
};
template <>
struct rt::ValueAs<rpg::game::Rotation> {
  using type = rt::Quat;
};

template <>
struct std::hash<rpg::game::Position> {
  std::size_t operator()(rpg::game::Position p) const noexcept {
    std::hash<float> of;
    return (of(p.x) * 31 + of(p.y)) * 31 + of(p.z);
  }
};
