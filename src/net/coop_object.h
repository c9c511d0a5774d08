#pragma once

#include <string>

namespace rt {
class SceneObject;
}

namespace rpg {

namespace location {
class LocationObject;
}

// The scene object of a location object, as the co-op game sees it.
class ICoopObject {
 public:
  virtual const std::string& loid() const = 0;
  virtual const location::LocationObject* locationObject() const = 0;  // null if the object couldn't be bound to one
  virtual rt::SceneObject& sceneObject() const = 0;
  virtual bool mayHaveView() const { return true; }  // false for traps and damage areas, whatever their behaviour
  virtual void UpdatePosition() = 0;
  virtual void Activate(bool active) = 0;

 protected:
  ~ICoopObject() = default;
};

}  // namespace rpg
