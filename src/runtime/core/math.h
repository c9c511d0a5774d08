#pragma once

#include <algorithm>
#include <array>
#include <cmath>

// Left-handed space: x right, y up, z forward. Angles in degrees; turning by +90 about y takes +z to +x.

namespace rt {

constexpr float kPi = 3.14159265358979f;
constexpr float kToRadians = kPi / 180.0f;
constexpr float kToDegrees = 180.0f / kPi;

struct Vec2 {
  float x = 0, y = 0;

  constexpr Vec2 operator+(Vec2 b) const { return {x + b.x, y + b.y}; }
  constexpr Vec2 operator-(Vec2 b) const { return {x - b.x, y - b.y}; }
  constexpr Vec2 operator*(float s) const { return {x * s, y * s}; }
  float Length() const { return std::sqrt(x * x + y * y); }
  Vec2 Normalized() const {
    float length = Length();
    return length > 1e-5f ? Vec2{x / length, y / length} : Vec2{};
  }
  bool operator==(const Vec2&) const = default;
};

struct Vec3 {
  float x = 0, y = 0, z = 0;

  constexpr Vec3 operator+(Vec3 b) const { return {x + b.x, y + b.y, z + b.z}; }
  constexpr Vec3 operator-(Vec3 b) const { return {x - b.x, y - b.y, z - b.z}; }
  constexpr Vec3 operator-() const { return {-x, -y, -z}; }
  constexpr Vec3 operator*(float s) const { return {x * s, y * s, z * s}; }
  constexpr Vec3 operator/(float s) const { return {x / s, y / s, z / s}; }
  Vec3& operator+=(Vec3 b) { return *this = *this + b; }
  Vec3& operator-=(Vec3 b) { return *this = *this - b; }
  Vec3& operator*=(float s) { return *this = *this * s; }

  constexpr float LengthSquared() const { return x * x + y * y + z * z; }
  float Length() const { return std::sqrt(LengthSquared()); }
  // Zero for a length of 0.00001 or less.
  Vec3 Normalized() const {
    float length = Length();
    return length > 1e-5f ? *this / length : Vec3{};
  }
  // Nearly equal: closer than 0.00001 to each other.
  constexpr bool operator==(Vec3 b) const { return (*this - b).LengthSquared() < 1e-10f; }
};

constexpr Vec3 operator*(float s, Vec3 v) {
  return v * s;
}
constexpr float Dot(Vec3 a, Vec3 b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}
constexpr Vec3 Cross(Vec3 a, Vec3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
constexpr Vec3 Scale(Vec3 a, Vec3 b) {
  return {a.x * b.x, a.y * b.y, a.z * b.z};
}
inline float Distance(Vec3 a, Vec3 b) {
  return (a - b).Length();
}
constexpr float Lerp(float a, float b, float t) {
  return a + (b - a) * std::clamp(t, 0.0f, 1.0f);
}
constexpr Vec3 Lerp(Vec3 a, Vec3 b, float t) {
  return a + (b - a) * std::clamp(t, 0.0f, 1.0f);
}
// Degrees between two directions, 0 where one of them has no length.
float DegreesBetween(Vec3 a, Vec3 b);
// Turns `from` towards `to` by at most `radians`, and changes its length by at most `lengthChange`.
Vec3 RotateTowards(Vec3 from, Vec3 to, float radians, float lengthChange);

constexpr Vec3 kUp{0, 1, 0};
constexpr Vec3 kForward{0, 0, 1};
constexpr Vec3 kRight{1, 0, 0};
constexpr Vec3 kOne{1, 1, 1};

struct Vec4 {
  float x = 0, y = 0, z = 0, w = 0;
  bool operator==(const Vec4&) const = default;
};

struct Color {
  float r = 0, g = 0, b = 0, a = 1;

  constexpr Color operator*(float s) const { return {r * s, g * s, b * s, a * s}; }
  bool operator==(const Color&) const = default;
};

// A rotation. The default is "not rotated".
struct Quat {
  float x = 0, y = 0, z = 0, w = 1;

  static Quat AxisAngle(Vec3 axis, float degrees);
  // Turns about z, then x, then y.
  static Quat Euler(Vec3 degrees);
  static Quat Euler(float x, float y, float z) { return Euler(Vec3{x, y, z}); }
  // Turns the z axis to `forward`; no rotation if `forward` has no length.
  static Quat Look(Vec3 forward, Vec3 up = kUp);
  static Quat RotationBetween(Vec3 from, Vec3 to);
  static Quat Slerp(Quat a, Quat b, float t);  // on the shorter arc

  Vec3 EulerAngles() const;  // each 0 to 360
  constexpr Quat Inverse() const { return {-x, -y, -z, w}; }
  Quat Normalized() const;
  constexpr Quat operator*(Quat b) const {
    return {w * b.x + x * b.w + y * b.z - z * b.y, w * b.y + y * b.w + z * b.x - x * b.z,
            w * b.z + z * b.w + x * b.y - y * b.x, w * b.w - x * b.x - y * b.y - z * b.z};
  }
  constexpr Vec3 operator*(Vec3 v) const {
    Vec3 q{x, y, z};
    Vec3 t = Cross(q, v) * 2.0f;
    return v + t * w + Cross(q, t);
  }
  // The same turn, up to rounding.
  constexpr bool operator==(Quat b) const { return x * b.x + y * b.y + z * b.z + w * b.w > 0.999999f; }
};

// Column-major, like OpenGL: m[column * 4 + row].
struct Matrix4 {
  std::array<float, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

  static Matrix4 Compose(Vec3 position, Quat rotation, Vec3 scale);
  static Matrix4 Perspective(float verticalDegrees, float aspect, float near, float far);
  static Matrix4 Orthographic(float halfHeight, float aspect, float near, float far);

  Matrix4 operator*(const Matrix4& b) const;
  Matrix4 Inverse() const;
  Vec3 TransformPoint(Vec3 p) const;      // with the translation, without the perspective divide
  Vec3 TransformDirection(Vec3 d) const;  // rotation and scale only
  Vec4 Transform(Vec4 v) const;
  bool operator==(const Matrix4&) const = default;
};

// An axis-aligned box. `extents` are half its size. Points on its faces count as inside.
struct Bounds {
  Vec3 center, extents;

  static constexpr Bounds MinMax(Vec3 min, Vec3 max) { return {(min + max) * 0.5f, (max - min) * 0.5f}; }
  constexpr Vec3 min() const { return center - extents; }
  constexpr Vec3 max() const { return center + extents; }
  constexpr Vec3 size() const { return extents * 2.0f; }
  void Add(Vec3 point);
  void Add(const Bounds& other) { Add(other.min()), Add(other.max()); }
  bool Contains(Vec3 point) const;
  bool Intersects(const Bounds& other) const;
};

struct Ray {
  Vec3 origin, direction;
};

}  // namespace rt
