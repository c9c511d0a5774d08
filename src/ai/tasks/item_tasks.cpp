// Tasks that create items, and add, move and remove the objects of the location. They succeed even if there is nothing
// to do.

#include "characters/creatures/tree_variables.h"
#include "data/game_item_manager.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "runtime/tree/task.h"
#include "shell/app.h"
#include "stage/game_item_object.h"

using namespace rt::tree;

namespace rpg::bt::tasks {

static location::Location* currentLocation() {
  return App::game() ? App::game()->GetCurrentLocation() : nullptr;
}

// The result is null for an id that the tables lack.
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
  RT_EDITOR(_GameItemID, _GameItem);
}

// Works only on the master, whose event about the new object is the only one that reaches the other peers.
class PutOnLocation : public Action {
  RT_CLASS(PutOnLocation, Action)
 public:
  SharedGameItem _GameItem;
  SharedVector _Position;
  SharedText _StoreLOID;

  Status OnUpdate() override {
    location::Location* location = currentLocation();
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
  RT_EDITOR(_GameItem, _Position, _StoreLOID);
}

// Creates the item's scene object where the tree's own object is.
class InstantiateGameItem : public Action {
  RT_CLASS(InstantiateGameItem, Action)
 public:
  SharedGameItem _GameItem;
  SharedText _LOID;
  SharedBool _Drop;  // whether the scene object is bound to its location object at once

  Status OnUpdate() override {
    game::Transformation place(transform());
    if (*_GameItem) (*_GameItem)->InstantiateGIObject(*_LOID, &place, *_Drop);
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::InstantiateGameItem) {
  RT_EDITOR(_GameItem, _LOID, _Drop);
}

class RemoveFromLocation : public Action {
  RT_CLASS(RemoveFromLocation, Action)
 public:
  SharedGameItemObject _GameItemObject;
  SharedText _LOID;  // used if _GameItemObject is empty

  Status OnUpdate() override {
    const std::string loid = *_GameItemObject ? (*_GameItemObject)->loid() : *_LOID;
    // Checks that the object is still there: it may just have been destroyed, and its tree runs until the frame ends.
    if (currentLocation() && currentLocation()->Exist(loid)) App::game()->RemoveFromLocation(loid);
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::RemoveFromLocation) {
  RT_EDITOR(_GameItemObject, _LOID);
}

}  // namespace rpg::bt::tasks

namespace rpg::bt {

// Moves an object and its location object. Here an empty _GameObject doesn't stand for the tree's own object.
class SetPosition : public Action {
  RT_CLASS(SetPosition, Action)
 public:
  SharedObject _GameObject;
  SharedVector _Position;

  Status OnUpdate() override {
    rt::SceneObject* moved = _GameObject->get();
    if (!moved) return Status::Success;
    moved->transform().SetPosition(*_Position);
    if (auto* bound = moved->Get<gameobject::GameItemObject>()) bound->UpdatePosition();
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::SetPosition) {
  RT_EDITOR(_GameObject, _Position);
}

}  // namespace rpg::bt
