#pragma once

#include "levels/level.h"

namespace rpg {

namespace gameobject {
class HIO_Torch;
}

// An ordinary level that knows where its generator stands, and the torches around it.
class Level_ResourceGenerator : public Level {
  RT_CLASS(Level_ResourceGenerator, Level)
 public:
  std::vector<rt::Ref<gameobject::HIO_Torch>> _Tourches;
  rt::Ref<rt::Transform> _GeneratorPlace;

  std::vector<gameobject::HIO_Torch*> torches() const;  // without the unset ones
  rt::Transform* generatorPlace() const;
};

}  // namespace rpg
