#pragma once

#include <functional>

#include "runtime/core/clock.h"
#include "runtime/scene/scene_object.h"

namespace rt {

// A smooth curve through points, in the space of its object.
class Spline : public Component {
  RT_CLASS(Spline, Component)
 public:
  struct Point {
    RT_STRUCT(Point)
    Vec3 position;
    OrderedMap<std::string, Ref<SceneObject>> fields;  // objects that content assigns to the point, by name
  };
  std::vector<Point> _Points;
  bool _Straight = false;  // straight lines between the points, instead of a smooth curve

  std::size_t pointCount() const { return _Points.size(); }
  // The pieces between neighbouring points.
  std::size_t sectionCount() const { return _Points.empty() ? 0 : _Points.size() - 1; }
  Vec3 PointPosition(std::size_t point) const;   // in the world
  float PointDistance(std::size_t point) const;  // from the start, along the curve
  SceneObject* Field(std::size_t point, std::string_view name) const;

  float length() const;
  Vec3 Position(float distance) const;  // in the world; a distance beyond either end gives that end
  Vec3 Tangent(float distance) const;   // the direction towards the end, of length 1

 private:
  struct Section;
  Section SectionAt(std::size_t index) const;
  // the section at this distance, and how far into it that is, 0 to 1
  std::pair<Section, float> Locate(float distance) const;
  const std::vector<float>& distances() const;  // measured anew when points or scale have changed

  mutable std::vector<float> m_distances;  // from the start, at even steps through every section
  mutable std::vector<Vec3> m_measured;    // the scaled points from which m_distances was measured
  mutable bool m_measuredStraight = false;
};

// A place on a spline, by its distance from the start. Moves by itself every frame until it comes to either end.
class SplineCursor : public Component {
  RT_CLASS(SplineCursor, Component)
 public:
  Ref<Spline> _Spline;  // none: that of its object
  float _Speed = 0;     // units a second; negative: towards the start
  bool _Stopped = true;

  Spline* spline() const;
  float distance() const { return m_distance; }
  void SetDistance(float distance);  // clamped to the curve; doesn't call onPoint
  float ratio() const;               // the distance as a share of the whole length
  Vec3 position() const;
  Vec3 tangent() const;

  // Called for every point that the cursor reaches, in order, but not for the one where it starts. During the call the
  // cursor is exactly at that point: a handler that stops it leaves it there.
  std::function<void(std::size_t point)> onPoint;

  void Move(float seconds);
  void OnUpdate() override { Move(Clock::current().step()); }

 private:
  float m_distance = 0;
};

}  // namespace rt
