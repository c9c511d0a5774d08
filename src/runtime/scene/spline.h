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
    OrderedMap<std::string, Ref<SceneObject>> fields;  // what content ties to a point
  };
  std::vector<Point> _Points;
  bool _Straight = false;  // corners at the points, in place of bends

  std::size_t pointCount() const { return _Points.size(); }
  std::size_t sectionCount() const { return _Points.empty() ? 0 : _Points.size() - 1; }  // the last point starts none
  Vec3 PointPosition(std::size_t point) const;                                           // in the world
  float PointDistance(std::size_t point) const;  // from the start, along the curve
  SceneObject* Field(std::size_t point, std::string_view name) const;

  float length() const;
  Vec3 Position(float distance) const;  // in the world; before the start and behind the end: the end itself
  Vec3 Tangent(float distance) const;   // of length 1, towards the end

 private:
  struct Section;
  Section SectionAt(std::size_t index) const;
  std::pair<Section, float> Locate(float distance) const;  // and how far into it, 0 to 1
  const std::vector<float>& distances() const;             // measured anew when points or scale have changed

  mutable std::vector<float> m_distances;  // from the start, at even steps through every section
  mutable std::vector<Vec3> m_measured;    // the points as they were then, scaled
  mutable bool m_measuredStraight = false;
};

// A place on a spline, by its distance from the start. Moves by itself every frame until it comes to either end.
class SplineCursor : public Component {
  RT_CLASS(SplineCursor, Component)
 public:
  Ref<Spline> _Spline;  // none: that of its object
  float _Speed = 0;     // a second, below 0 towards the start
  bool _Stopped = true;

  Spline* spline() const;
  float distance() const { return m_distance; }
  void SetDistance(float distance);  // kept on the curve; reports no points
  float ratio() const;               // of the whole length
  Vec3 position() const;
  Vec3 tangent() const;

  // Every point that it reaches, in the order of the way; not the one that it sets out from. The cursor stands at the
  // point meanwhile: a handler that stops it leaves it there.
  std::function<void(std::size_t point)> onPoint;

  void Move(float seconds);
  void OnUpdate() override { Move(Clock::current().step()); }

 private:
  float m_distance = 0;
};

}  // namespace rt
