/*
 * Evaluates a smooth curve through a list of points and moves a cursor along it by distance. Each
 * pair of neighbouring points gives a cubic section, and a table of lengths, measured at even
 * steps through the sections, turns a distance into a section and a parameter within it. Length,
 * position and tangent all depend on that table, which is measured again once the scaled points or
 * the straight flag differ from those it was made from. The cursor stores just a distance and asks
 * the spline for the rest.
 */
#include "runtime/scene/spline.h"

namespace rt {

RT_DESCRIBE_NESTED(rt::Spline, Point) {
  RT_EDITOR(position, fields);
}

RT_DESCRIBE(rt::Spline) {
  RT_EDITOR(_Points, _Straight);
}

RT_DESCRIBE(rt::SplineCursor) {
  RT_EDITOR(_Spline, _Speed, _Stopped);
}

// --- Spline

constexpr std::size_t kStepsPerSection = 32;

// A cubic Bezier curve from a to d, in the object's space.
struct Spline::Section {
  Vec3 a, b, c, d;

  // Sums offsets from `a` rather than four weighted points, so a section whose points coincide
  // gives exactly `a` and measures exactly 0.
  Vec3 At(float t) const {
    float u = 1 - t;
    return a + (b - a) * (3 * u * u * t) + (c - a) * (3 * u * t * t) + (d - a) * (t * t * t);
  }
  // The derivative without its constant factor 3, so only its direction counts; Tangent normalizes
  // it.
  Vec3 Direction(float t) const {
    float u = 1 - t;
    return (b - a) * (u * u) + (c - b) * (2 * u * t) + (d - c) * (t * t);
  }
};

// Needs at least one point: with none, `size() - 1` wraps around. Indices past the end give the
// last point.
Spline::Section Spline::SectionAt(std::size_t index) const {
  auto point = [&](std::size_t i) { return _Points[std::min(i, _Points.size() - 1)].position; };
  Vec3 from = point(index), to = point(index + 1), along = (to - from).Normalized();
  // At a point the curve's direction is halfway between those of the two sections that meet there. Handles are a third
  // of their section long: otherwise short sections would form loops.
  auto handle = [&](Vec3 neighbour) {
    // Where the curve turns straight back, the two unit vectors cancel and there is no halfway
    // direction; the handle then follows the section itself.
    Vec3 direction = (along + neighbour.Normalized()).Normalized();
    return (_Straight || direction == Vec3{} ? along : direction) * (Distance(from, to) / 3);
  };
  return {from, from + handle(from - point(index ? index - 1 : 0)), to - handle(point(index + 2) - to), to};
}

// Entry `i * kStepsPerSection` is the distance of point i: three points make 65 entries, with the
// middle point at entry 32.
const std::vector<float>& Spline::distances() const {
  Vec3 scale = transform().scale();
  auto scaled = [&](const Point& point) { return Scale(point.position, scale); };
  // An empty table must be measured even when there are no points to compare, since callers read
  // its last entry.
  if (!m_distances.empty() && m_measuredStraight == _Straight && std::ranges::equal(_Points, m_measured, {}, scaled))
    return m_distances;

  m_measuredStraight = _Straight;
  m_measured.resize(_Points.size());
  std::ranges::transform(_Points, m_measured.begin(), scaled);
  m_distances = {0};
  double sum = 0;
  for (std::size_t i = 0; i < sectionCount(); ++i) {
    Section section = SectionAt(i);
    for (float step = 0; step < kStepsPerSection; ++step) {
      sum += Scale(section.At((step + 1) / kStepsPerSection) - section.At(step / kStepsPerSection), scale).Length();
      m_distances.push_back(float(sum));
    }
  }
  return m_distances;
}

std::pair<Spline::Section, float> Spline::Locate(float distance) const {
  const std::vector<float>& all = distances();
  if (all.back() == 0) return {_Points.empty() ? Section{} : SectionAt(0), 0};
  // The comparison also turns NaN into 0.
  distance = distance > 0 ? std::min(distance, all.back()) : 0;
  // Both searches find a step that has a length, even where points coincide: there is no division by 0.
  auto end = distance < all.back() ? std::ranges::upper_bound(all, distance) : std::ranges::lower_bound(all, distance);
  // `end` is never the first entry, so this can't wrap. With entries 0, 1, 2, 3... a distance of
  // 2.5 finds entry 3: step 2, `into` 0.5, and a parameter of 2.5 / 32.
  auto step = std::size_t(end - all.begin()) - 1;
  float into = (distance - all[step]) / (*end - all[step]);
  return {SectionAt(step / kStepsPerSection), (float(step % kStepsPerSection) + into) / kStepsPerSection};
}

Vec3 Spline::PointPosition(std::size_t point) const {
  return transform().ToWorld(_Points.at(point).position);
}

float Spline::PointDistance(std::size_t point) const {
  return distances().at(point * kStepsPerSection);
}

SceneObject* Spline::Field(std::size_t point, std::string_view name) const {
  const Ref<SceneObject>* field = _Points.at(point).fields.Get(name);
  return field ? field->get() : nullptr;
}

float Spline::length() const {
  return distances().back();
}

Vec3 Spline::Position(float distance) const {
  auto [section, t] = Locate(distance);
  return transform().ToWorld(section.At(t));
}

Vec3 Spline::Tangent(float distance) const {
  if (length() == 0) return transform().forward();
  auto [section, t] = Locate(distance);
  return transform().DirectionToWorld(section.Direction(t)).Normalized();
}

// --- SplineCursor

Spline* SplineCursor::spline() const {
  return _Spline ? _Spline.get() : Get<Spline>();
}

void SplineCursor::SetDistance(float distance) {
  // A negative distance or a missing spline gives 0. `_Stopped` stays as it was.
  m_distance = spline() && distance > 0 ? std::min(distance, spline()->length()) : 0;
}

float SplineCursor::ratio() const {
  float length = spline() ? spline()->length() : 0;
  // The comparison also prevents a division by 0: without a spline or a length the ratio is 1.
  return m_distance < length ? m_distance / length : 1;
}

Vec3 SplineCursor::position() const {
  return spline() ? spline()->Position(m_distance) : transform().position();
}

Vec3 SplineCursor::tangent() const {
  return spline() ? spline()->Tangent(m_distance) : transform().forward();
}

void SplineCursor::Move(float seconds) {
  Ref<Spline> curve = spline();
  if (_Stopped || !curve || _Speed * seconds == 0) return;
  const float speed = _Speed, from = m_distance, to = std::clamp(from + speed * seconds, 0.0f, curve->length());
  const bool forward = speed > 0;
  for (std::size_t i = 0; i < curve->pointCount(); ++i) {
    std::size_t point = forward ? i : curve->pointCount() - 1 - i;
    float at = curve->PointDistance(point);
    // Skips points at or behind the start. Moving from 4 to 7 with points at 0, 5 and 10 skips 0,
    // reports 5 and breaks at 10.
    if (forward ? at <= from : at >= from) continue;
    if (forward ? at > to : at < to) break;
    m_distance = at;
    _Stopped = i + 1 == curve->pointCount();     // before the report, so that a handler can set out again
    if (auto handler = onPoint) handler(point);  // a copy: the handler may replace itself
    // If the handler changed anything, the rest of this move is dropped, so that its changes
    // aren't overwritten.
    bool interfered = !alive() || !curve || _Stopped || _Speed != speed || m_distance != at;
    if (interfered || i + 1 == curve->pointCount()) return;
  }
  m_distance = to;
  // Also stops a cursor that set out from the very end, where no point is left to report.
  _Stopped = to == (forward ? curve->length() : 0);
}

}  // namespace rt
