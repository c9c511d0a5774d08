#pragma once

#include <string>

namespace rt {
class SceneObject;
}

namespace rpg {

namespace location {
class LocationObject;
}

// The scene object of a location object, as far as the co-op game knows it.
class ICoopObject {
 public:
  virtual const std::string& loid() const = 0;
  virtual const location::LocationObject* locationObject() const = 0;  // none when it couldn't be bound
  virtual rt::SceneObject& sceneObject() const = 0;
  virtual bool mayHaveView() const { return true; }  // traps and damage areas don't, whatever their behaviour
  virtual void UpdatePosition() = 0;

 protected:
  ~ICoopObject() = default;
};

}  // namespace rpg
