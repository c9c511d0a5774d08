#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/component.h"

namespace rt {
class Spline;
class SplineCursor;
}  // namespace rt

namespace rpg {

class MapLevel;

enum class Chapter { One = 1, Two, Three, Gloamfen };
RT_ENUM(Chapter, One, Two, Three, Gloamfen)

// A place on a road where an event can happen. A point of the road's curve refers to this object in its field
// "roadPoint".
class MapRoadPoint : public rt::Component {
  RT_CLASS(MapRoadPoint, rt::Component)
 public:
  enum class PointType { Encounter = 1, Treasure = 2 };  // flags
  RT_NESTED_ENUM(PointType, Encounter, Treasure)

  PointType _PointType{};
  Chapter _Chapter = Chapter::One;
  std::vector<std::string> _Scenes;  // empty, or none of them exists: the scenes of MapRoadLevels are used
  bool _PlayScenesOnce = false;      // only applies to _Scenes
  bool _Force = false;               // the event happens for certain
  rt::Ref<MapLevel> _MapLevel;       // the marker of a treasure
};

// The scenes of road events, by the hero level that they require.
class MapRoadLevels : public rt::Component {
  RT_CLASS(MapRoadLevels, rt::Component)
 public:
  struct Levels {
    RT_STRUCT(Levels)
    std::vector<std::string> _Levels;
    int _HeroLevel = 0;
  };
  std::vector<Levels> _Levels;

  std::vector<std::string> GetLevelsForHero(int heroLevel, Chapter chapter) const;
};

// A road between two markers. Its object also has a Spline and the SplineCursor that moves along it.
class MapRoad : public rt::Component {
  RT_CLASS(MapRoad, rt::Component)
 public:
  static constexpr std::string_view ROAD_POINT_FIELD_NAME = "roadPoint";

  rt::Ref<MapLevel> _Level1, _Level2;  // at the start and at the end of the curve

  rt::Signal<MapRoad&, int> onUnexpectedPoint;  // the cursor has reached the point of this index

  const rt::Spline& curve() const;
  float distance() const;
  int pointCount() const;
  bool arrived() const;

  // Puts the cursor at the marker `from` and starts it towards the road's other one. With a valid index it starts at
  // that point of the curve instead. If `from` is neither marker, the cursor stands still.
  void Reset(const MapLevel* from, int pointIndex);
  void Stop();

  // World positions, valid until the map is scrolled. An invalid index means the first point.
  rt::Vec3 GetPosition() const;  // the cursor's position
  rt::Vec3 GetPosition(int pointIndex) const;
  MapRoadPoint* GetRoadPoint(int pointIndex) const;

  void SetVisible(bool visible);

  void OnCreate() override;

 private:
  std::size_t GetPoint(int pointIndex) const;

  rt::Ref<rt::Spline> m_curve;
  rt::Ref<rt::SplineCursor> m_cursor;
};

}  // namespace rpg
