#include "stage/scene_uid.h"

RT_DESCRIBE(rpg::SceneUID) {
  type.editor("m_sceneUID", &SceneUID::m_sceneUID);
}
