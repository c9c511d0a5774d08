#include "stage/game_item_object.h"

RT_DESCRIBE(rpg::gameobject::GameItemObject) {}
