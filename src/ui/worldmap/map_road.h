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

// Where something may happen on a road: the field "roadPoint" of a point of its curve names this one's object.
class MapRoadPoint : public rt::Component {
  RT_CLASS(MapRoadPoint, rt::Component)
 public:
  enum class PointType { Encounter = 1, Treasure = 2 };  // flags
  RT_NESTED_ENUM(PointType, Encounter, Treasure)

  PointType _PointType{};
  Chapter _Chapter = Chapter::One;
  std::vector<std::string> _Scenes;  // without any that the game has: those of MapRoadLevels
  bool _PlayScenesOnce = false;      // its own ones
  bool _Force = false;               // whatever chance says
  rt::Ref<MapLevel> _MapLevel;       // shows a treasure
};

// The scenes of road events, by the level that the hero must have reached.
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

// A road between two markers, beside a Spline and the SplineCursor that walks it.
class MapRoad : public rt::Component {
  RT_CLASS(MapRoad, rt::Component)
 public:
  static constexpr std::string_view ROAD_POINT_FIELD_NAME = "roadPoint";

  rt::Ref<MapLevel> _Level1, _Level2;  // at the start of the curve, and at its end

  rt::Signal<MapRoad&, int> onUnexpectedPoint;  // the cursor has reached the point of this index

  const rt::Spline& curve() const;
  float distance() const;
  int pointCount() const;
  bool arrived() const;

  // Sets out from one of its markers towards the other; with an index, from that point. From any other it stops.
  void Reset(const MapLevel* from, int pointIndex);
  void Stop();

  // Positions are the world's, and hold until the map is scrolled. An index that the curve lacks means the first point.
  rt::Vec3 GetPosition() const;  // of the cursor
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
