/*
 * Implements the rotations, matrices and boxes of the 3D math. Quaternions and matrices both apply
 * the right-hand factor of a product first. Directions are normalised before use, and input
 * without a usable length or inverse leads to a fallback value instead of a division by zero.
 */
#include "runtime/core/math.h"

namespace rt {

float DegreesBetween(Vec3 a, Vec3 b) {
  float root = std::sqrt(a.LengthSquared() * b.LengthSquared());
  if (root < 1e-15f) return 0;
  // Rounding can push the quotient just past 1, where acos would give NaN, hence the clamp.
  return std::acos(std::clamp(Dot(a, b) / root, -1.0f, 1.0f)) * kToDegrees;
}

Vec3 RotateTowards(Vec3 from, Vec3 to, float radians, float lengthChange) {
  float fromLength = from.Length(), toLength = to.Length();
  // The length moves separately from the direction: from 2 towards 5 with a `lengthChange` of 1
  // gives 3.
  float length = fromLength + std::clamp(toLength - fromLength, -lengthChange, lengthChange);
  // A vector without length has no direction to turn, so the result moves straight towards `to`
  // without overshooting it.
  if (fromLength <= 1e-5f || toLength <= 1e-5f)
    return from + (to - from).Normalized() * std::min(lengthChange, Distance(from, to));
  Vec3 a = from / fromLength, b = to / toLength;
  float angle = DegreesBetween(a, b) * kToRadians;
  if (angle <= radians) return b * length;
  Vec3 axis = Cross(a, b).Normalized();
  // Between opposite directions, turns sideways, not over the top.
  if (axis.LengthSquared() == 0) axis = Cross(Cross(a, std::abs(a.y) < 0.9f ? kUp : kRight), a).Normalized();
  return Quat::AxisAngle(axis, radians * kToDegrees) * a * length;
}

Quat Quat::AxisAngle(Vec3 axis, float degrees) {
  Vec3 n = axis.Normalized();
  if (n.LengthSquared() == 0) return {};
  // A quaternion holds the sine and cosine of half the angle: 90 degrees about y gives about (0,
  // 0.707, 0, 0.707).
  float half = degrees * kToRadians * 0.5f, s = std::sin(half);
  return {n.x * s, n.y * s, n.z * s, std::cos(half)};
}

Quat Quat::Euler(Vec3 degrees) {
  return AxisAngle(kUp, degrees.y) * AxisAngle(kRight, degrees.x) * AxisAngle(kForward, degrees.z);
}

Quat Quat::Look(Vec3 forward, Vec3 up) {
  Vec3 f = forward.Normalized();
  if (f.LengthSquared() == 0) return {};
  Vec3 r = Cross(up, f).Normalized();
  // `forward` is parallel to `up`, which leaves the sideways axis open, so the shortest turn from
  // +z is taken.
  if (r.LengthSquared() == 0) return RotationBetween(kForward, f);
  // `up` needn't be perpendicular to `forward`; this recomputed axis is.
  Vec3 u = Cross(f, r);
  // The columns of the rotation matrix are r, u, f.
  float trace = r.x + u.y + f.z;
  Quat q;
  // Each branch first derives a component that is large enough, because `s` is four times that
  // component and divides the others. Looking along -z with `up` as +y gives r = (-1, 0, 0), u =
  // (0, 1, 0) and a trace of -1. The third branch then has s = 4 and the result (0, 1, 0, 0), a
  // half turn about y.
  if (trace > 0) {
    float s = std::sqrt(trace + 1) * 2;
    q = {(u.z - f.y) / s, (f.x - r.z) / s, (r.y - u.x) / s, s / 4};
  } else if (r.x > u.y && r.x > f.z) {
    float s = std::sqrt(1 + r.x - u.y - f.z) * 2;
    q = {s / 4, (u.x + r.y) / s, (f.x + r.z) / s, (u.z - f.y) / s};
  } else if (u.y > f.z) {
    float s = std::sqrt(1 + u.y - r.x - f.z) * 2;
    q = {(u.x + r.y) / s, s / 4, (f.y + u.z) / s, (f.x - r.z) / s};
  } else {
    float s = std::sqrt(1 + f.z - r.x - u.y) * 2;
    q = {(f.x + r.z) / s, (f.y + u.z) / s, s / 4, (r.y - u.x) / s};
  }
  return q.Normalized();
}

Quat Quat::RotationBetween(Vec3 from, Vec3 to) {
  Vec3 a = from.Normalized(), b = to.Normalized();
  if (a.LengthSquared() == 0 || b.LengthSquared() == 0) return {};
  float d = Dot(a, b);
  // Opposite directions have no unique axis and would make the sum below nearly zero. Any
  // perpendicular axis will do; `kRight` replaces `kUp` where `a` is close to vertical.
  if (d < -0.999999f) return AxisAngle(Cross(a, std::abs(a.y) < 0.9f ? kUp : kRight), 180);
  Vec3 c = Cross(a, b);
  // The cross product has the length sin(angle), and with 1 + cos(angle) as w, normalising yields
  // the half angle. For 90 degrees, 1 and 1 become 0.707 and 0.707.
  return Quat{c.x, c.y, c.z, 1 + d}.Normalized();
}

Quat Quat::Slerp(Quat a, Quat b, float t) {
  t = std::clamp(t, 0.0f, 1.0f);
  float d = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
  // A quaternion and its negative are the same rotation; flipping one selects the shorter arc.
  if (d < 0) b = {-b.x, -b.y, -b.z, -b.w}, d = -d;
  float fa = 1 - t, fb = t;
  // For nearly equal rotations sin(angle) approaches zero, so the linear weights stay and the
  // final normalising corrects the length. For rotations 90 degrees apart, `angle` is 45 degrees,
  // and t = 0.5 gives both weights 0.541.
  if (d < 0.9995f) {
    float angle = std::acos(d), s = std::sin(angle);
    fa = std::sin(fa * angle) / s, fb = std::sin(fb * angle) / s;
  }
  return Quat{a.x * fa + b.x * fb, a.y * fa + b.y * fb, a.z * fa + b.z * fb, a.w * fa + b.w * fb}.Normalized();
}

Vec3 Quat::EulerAngles() const {
  Vec3 f = *this * kForward;
  float pitch = std::asin(std::clamp(-f.y, -1.0f, 1.0f)), yaw, roll = 0;
  if (std::abs(f.y) < 0.99999f) {
    yaw = std::atan2(f.x, f.z);
    // Both heights contain the cosine of the pitch, which cancels out here. Looking straight up or
    // down it is zero, and roll can't be told from yaw.
    roll = std::atan2((*this * kRight).y, (*this * kUp).y);
  } else {  // straight up or down: all of the turn is yaw
    Vec3 r = *this * kRight;
    yaw = std::atan2(-r.z, r.x);
  }
  auto turn = [](float radians) {
    float degrees = radians * kToDegrees;
    if (degrees < 0) degrees += 360;
    // A tiny negative angle plus 360 can round to exactly 360, which becomes 0.
    return degrees >= 360 ? 0.0f : degrees;
  };
  return {turn(pitch), turn(yaw), turn(roll)};
}

Quat Quat::Normalized() const {
  float length = std::sqrt(x * x + y * y + z * z + w * w);
  return length > 1e-5f ? Quat{x / length, y / length, z / length, w / length} : Quat{};
}

Matrix4 Matrix4::Compose(Vec3 p, Quat q, Vec3 s) {
  // The columns are the turned and scaled axes, so a point is scaled first, then rotated, then
  // moved.
  Vec3 x = q * kRight * s.x, y = q * kUp * s.y, z = q * kForward * s.z;
  return {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, p.x, p.y, p.z, 1}};
}

Matrix4 Matrix4::Perspective(float verticalDegrees, float aspect, float near, float far) {
  // The 1 in the third column copies z into w, for the later divide. With `near` 1 and `far` 3,
  // depth is (2z - 3) / z: -1 at z = 1, and 1 at z = 3.
  float f = 1 / std::tan(verticalDegrees * kToRadians * 0.5f);
  // Looks along +z; depth goes from -1 at `near` to 1 at `far`.
  return {
      {f / aspect, 0, 0, 0, 0, f, 0, 0, 0, 0, (far + near) / (far - near), 1, 0, 0, -2 * far * near / (far - near), 0}};
}

Matrix4 Matrix4::Orthographic(float h, float aspect, float near, float far) {
  // Here w stays 1 and depth is linear: with `near` 1 and `far` 3 it is z - 2.
  return {
      {1 / (h * aspect), 0, 0, 0, 0, 1 / h, 0, 0, 0, 0, 2 / (far - near), 0, 0, 0, -(far + near) / (far - near), 1}};
}

Matrix4 Matrix4::operator*(const Matrix4& b) const {
  Matrix4 r;
  for (int c = 0; c < 4; ++c)
    for (int i = 0; i < 4; ++i) {
      float sum = 0;
      for (int k = 0; k < 4; ++k) sum += m[k * 4 + i] * b.m[c * 4 + k];
      r.m[c * 4 + i] = sum;
    }
  return r;
}

Matrix4 Matrix4::Inverse() const {
  // Gauss-Jordan elimination with partial pivoting. A matrix without an inverse gives the identity.
  double a[4][8];
  // The left half holds this matrix by rows, the right half the identity. Steps that turn the left
  // into the identity turn the right into the inverse.
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c) a[r][c] = m[c * 4 + r], a[r][c + 4] = r == c;
  for (int c = 0; c < 4; ++c) {
    int pivot = c;
    for (int r = c + 1; r < 4; ++r)
      if (std::abs(a[r][c]) > std::abs(a[pivot][c])) pivot = r;
    if (std::abs(a[pivot][c]) < 1e-30) return {};
    std::swap(a[pivot], a[c]);
    // Runs from right to left because the divisor a[c][c] is itself overwritten, and must change
    // last. The elimination below does the same with a[r][c].
    for (int k = 7; k >= c; --k) a[c][k] /= a[c][c];
    for (int r = 0; r < 4; ++r)
      if (r != c)
        for (int k = 7; k >= c; --k) a[r][k] -= a[r][c] * a[c][k];
  }
  Matrix4 result;
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c) result.m[c * 4 + r] = float(a[r][c + 4]);
  return result;
}

Vec3 Matrix4::TransformPoint(Vec3 p) const {
  return TransformDirection(p) + Vec3{m[12], m[13], m[14]};
}

Vec3 Matrix4::TransformDirection(Vec3 d) const {
  return {m[0] * d.x + m[4] * d.y + m[8] * d.z, m[1] * d.x + m[5] * d.y + m[9] * d.z,
          m[2] * d.x + m[6] * d.y + m[10] * d.z};
}

Vec4 Matrix4::Transform(Vec4 v) const {
  auto row = [&](int r) { return m[r] * v.x + m[4 + r] * v.y + m[8 + r] * v.z + m[12 + r] * v.w; };
  return {row(0), row(1), row(2), row(3)};
}

void Bounds::Add(Vec3 p) {
  // Both corners are read before the box is replaced. A default box is the point at the origin, so
  // adding (2, 2, 2) to it gives a box that spans both points.
  Vec3 a = min(), b = max();
  *this = MinMax({std::min(a.x, p.x), std::min(a.y, p.y), std::min(a.z, p.z)},
                 {std::max(b.x, p.x), std::max(b.y, p.y), std::max(b.z, p.z)});
}

bool Bounds::Contains(Vec3 p) const {
  Vec3 d = p - center;
  return std::abs(d.x) <= extents.x && std::abs(d.y) <= extents.y && std::abs(d.z) <= extents.z;
}

bool Bounds::Intersects(const Bounds& o) const {
  // Boxes overlap if, on each axis, their centres are no further apart than the half sizes
  // together: extents 1 and 2 still touch at a distance of 3.
  Vec3 d = o.center - center, e = o.extents + extents;
  return std::abs(d.x) <= e.x && std::abs(d.y) <= e.y && std::abs(d.z) <= e.z;
}

}  // namespace rt
