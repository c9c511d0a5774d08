/*
 * Lists the component's id as a field for the editor.
 */
#include "stage/scene_uid.h"

RT_DESCRIBE(rpg::SceneUID) {
  RT_EDITOR(m_sceneUID);
}
