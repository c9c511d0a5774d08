#include "stage/events.h"

RT_DESCRIBE(rpg::Events) {
  RT_EDITOR(_Prefab, _Instance);
}
