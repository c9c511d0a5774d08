#include "levels/level_resource_generator.h"

#include "world/interaction/hio_kinds.h"

RT_DESCRIBE(rpg::Level_ResourceGenerator) {
  RT_EDITOR(_Tourches, _GeneratorPlace);
}

namespace rpg {

std::vector<gameobject::HIO_Torch*> Level_ResourceGenerator::torches() const {
  std::vector<gameobject::HIO_Torch*> set;
  for (const auto& torch : _Tourches)
    if (torch) set.push_back(torch.get());
  return set;
}

rt::Transform* Level_ResourceGenerator::generatorPlace() const {
  return _GeneratorPlace.get();
}

}  // namespace rpg
