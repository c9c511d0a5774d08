#pragma once

#include "runtime/scene/component.h"

namespace rpg::gameobject {

// The base of the scene object of a location object. To be written: only what the scene flow calls is here.
class GameItemObject : public rt::Component {
  RT_CLASS(GameItemObject, rt::Component)
 public:
  static void Clear() {}  // forgets them all
};

}  // namespace rpg::gameobject
