#include "game/location/location_object_params.h"

RT_DESCRIBE(rpg::location::LocationObjectParams) {
  type.stored("param", &LocationObjectParams::param);
}
