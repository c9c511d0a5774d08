#include "stage/events.h"

RT_DESCRIBE(rpg::Events) {
  type.editor("_Prefab", &Events::_Prefab).editor("_Instance", &Events::_Instance);
}
