#include "levels/level_base.h"

RT_DESCRIBE(rpg::LevelBase) {
  type.editor("_DeathOnFall", &LevelBase::_DeathOnFall)
      .editor("_OverrideAmbientLight", &LevelBase::_OverrideAmbientLight)
      .editor("_AmbientLightColor", &LevelBase::_AmbientLightColor);
}
