#include "characters/hero/parts/hero_part.h"

#include "game/events/event.h"
#include "game/game.h"
#include "game/location/location.h"
#include "net/coop.h"
#include "shell/app.h"

namespace rpg::gameobject {

location::BehaviorType HeroPart::BehaviorTypeOf(std::string_view loid) {
  location::Location* location = App::game()->location();
  location::ILocationObject* object = location ? location->GetObject(loid) : nullptr;
  return object ? object->behaviorType() : location::BehaviorType::None;
}

bool HeroPart::IsSafeFileName(std::string_view name) {
  return !name.empty() && name.find_first_of("/\\.:") == name.npos;
}

}  // namespace rpg::gameobject
