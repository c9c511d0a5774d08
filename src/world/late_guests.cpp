#include "world/late_guests.h"

#include "net/coop.h"
#include "shell/app.h"

namespace rpg::gameobject {

void RepeatForLateGuests(rt::Object* owner, std::function<void()> repeat) {
  if (!App::coop() || !App::isMaster()) return;
  App::coop()->onPlayerReady.Add(owner, [repeat = std::move(repeat)](const Coop::IPlayer&) { repeat(); });
}

}  // namespace rpg::gameobject
