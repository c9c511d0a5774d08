// Tasks that make items and put them into the location. They succeed also where there is nothing to do.

#include "ai/tasks/variables.h"
#include "data/game_item_manager.h"
#include "game/events/tq_events.h"
#include "game/game.h"
#include "game/location/location.h"
#include "runtime/tree/task.h"
#include "shell/app.h"

using namespace rt::tree;

namespace rpg::bt::tasks {

// None for an id that the tables lack.
class CreateGameItem : public Calculation {
  RT_CLASS(CreateGameItem, Calculation)
 public:
  SharedText _GameItemID;
  SharedGameItem _GameItem;

  Status OnUpdate() override {
    _GameItem = gameitem::GameItemManager::CreateGameItem(*_GameItemID);
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::CreateGameItem) {
  type.editor("_GameItemID", &CreateGameItem::_GameItemID).editor("_GameItem", &CreateGameItem::_GameItem);
}

// For the master: nobody hears what another peer announces.
class PutOnLocation : public Action {
  RT_CLASS(PutOnLocation, Action)
 public:
  SharedGameItem _GameItem;
  SharedVector _Position;
  SharedText _StoreLOID;

  Status OnUpdate() override {
    location::Location* location = App::game() ? App::game()->GetCurrentLocation() : nullptr;
    if (!*_GameItem || !location) return Status::Success;
    location::ILocationObject* added =
        location->AddRuntimeObject(*_GameItem, game::Position(*_Position), game::Rotation(rt::Quat()));
    if (!added) return Status::Success;
    _StoreLOID = added->loid();
    game::TQEvents::SendM2A_GameItemAdded(
        {.itemID = (*_GameItem)->itemID(), .loid = added->loid(), .position = added->transform().position});
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::PutOnLocation) {
  type.editor("_GameItem", &PutOnLocation::_GameItem)
      .editor("_Position", &PutOnLocation::_Position)
      .editor("_StoreLOID", &PutOnLocation::_StoreLOID);
}

}  // namespace rpg::bt::tasks
