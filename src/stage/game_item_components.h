#pragma once

#include "runtime/scene/component.h"

class AutoEffect;

namespace rpg::location {
class LocationObjectParams;
}

// The small components that content puts beside a GameItemObject, or around it.
namespace rpg::gameobject {

class GameItemObject;

// For an object that physics or a clip moves: keeps the position of its location object up to date. Doesn't notice it
// if the object only turns.
class GameItemObjectTransformWatcher : public rt::Component {
  RT_CLASS(GameItemObjectTransformWatcher, rt::Component)
 public:
  static constexpr float SAME_POSITION_DELTA = 0.01f;  // for each axis

  void OnCreate() override;
  void OnUpdate() override;

 private:
  rt::Ref<GameItemObject> m_gio;
  rt::Vec3 m_lastPos;
};

// Initial values of the location object that is created for this object in a room of a generated dungeon.
class GameItemLocationParams : public rt::Component {
  RT_CLASS(GameItemLocationParams, rt::Component)
 public:
  enum class ParamType { Drop, DropContainer, Location, Enter, Hidden, ItemDrop, LocationComplete };
  RT_NESTED_ENUM(ParamType, Drop, DropContainer, Location, Enter, Hidden, ItemDrop, LocationComplete)
  struct Param {
    RT_STRUCT(Param)
    ParamType _Type{};
    std::string _Value;  // unused for Hidden and LocationComplete; without it, the other types are ignored
  };
  std::vector<Param> _Params;

  // Copies the parameters of the component on `source`, if it has one, to `params`.
  static void ApplyGameInstanceParams(const rt::SceneObject* source, location::LocationObjectParams* params);
};

// A trigger. Heroes who walk in get its effect, such as splashes or leaves.
class DecorationArea : public rt::Component {
  RT_CLASS(DecorationArea, rt::Component)
 public:
  rt::Ref<AutoEffect> _Effect;

  AutoEffect* effect() const { return _Effect.get(); }
};

// Makes an object clickable: by its visible figure, and by the colliders on the object of this component. These can be
// wider than the figure, so that nobody has to aim at it exactly.
class TouchRaycastTarget : public rt::Component {
  RT_CLASS(TouchRaycastTarget, rt::Component)
 public:
  rt::Ref<GameItemObject> _GameObject;

  GameItemObject* gameItemObject() const { return _GameObject.get(); }

  // The objects that a click may be meant for; `ray` leads from the camera through the clicked pixel. First the object
  // that is visible there, if there is one, then those whose colliders the ray hits, nearest first.
  static std::vector<GameItemObject*> FindObjects(const rt::Ray& ray);
};

}  // namespace rpg::gameobject
