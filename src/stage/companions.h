#pragma once

#include "runtime/scene/component.h"

class AutoEffect;

namespace rpg::location {
class LocationObjectParams;
}

// The small components that content puts beside a GameItemObject, or around it.
namespace rpg::gameobject {

class GameItemObject;

// For an object that physics or a clip moves: keeps its location object where it is. Turning alone isn't noticed.
class GameItemObjectTransformWatcher : public rt::Component {
  RT_CLASS(GameItemObjectTransformWatcher, rt::Component)
 public:
  static constexpr float SAME_POSITION_DELTA = 0.01f;  // on each axis

  void OnCreate() override;
  void OnUpdate() override;

 private:
  rt::Ref<GameItemObject> m_gio;
  rt::Vec3 m_lastPos;
};

// In a room of a generated dungeon: what the location object that is made for this object starts with.
class GameItemLocationParams : public rt::Component {
  RT_CLASS(GameItemLocationParams, rt::Component)
 public:
  enum class ParamType { Drop, DropContainer, Location, Enter, Hidden, ItemDrop, LocationComplete };
  RT_NESTED_ENUM(ParamType, Drop, DropContainer, Location, Enter, Hidden, ItemDrop, LocationComplete)
  struct Param {
    RT_STRUCT(Param)
    ParamType _Type{};
    std::string _Value;  // Hidden and LocationComplete need none; the others are passed over without one
  };
  std::vector<Param> _Params;

  // Those of the component on `source`, if it has one.
  static void ApplyGameInstanceParams(const rt::SceneObject* source, location::LocationObjectParams* params);
};

// A trigger. A hero who walks in gets its effect: splashes, leaves.
class DecorationArea : public rt::Component {
  RT_CLASS(DecorationArea, rt::Component)
 public:
  rt::Ref<AutoEffect> _Effect;

  AutoEffect* effect() const { return _Effect.get(); }
};

// A collider that takes touches and clicks for an object.
class TouchRaycastTarget : public rt::Component {
  RT_CLASS(TouchRaycastTarget, rt::Component)
 public:
  rt::Ref<GameItemObject> _GameObject;

  GameItemObject* gameItemObject() const { return _GameObject.get(); }
};

}  // namespace rpg::gameobject
