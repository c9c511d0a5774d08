#include "stage/margin_note.h"

#include "data/localization.h"
#include "runtime/scene/scene_object.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::MarginNote) {}

namespace rpg {

void MarginNote::OnCreate() {
  Localization::LocalizeUI(&object());
}

void MarginNote::OnEnable() {
  for (MarginNote* other : rt::World::current().All<MarginNote>())
    if (other != this) other->object().SetActive(false);
}

}  // namespace rpg
