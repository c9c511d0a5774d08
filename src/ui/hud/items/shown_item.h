#pragma once

#include <memory>

namespace rt {
class SceneObject;
class Transform;
}  // namespace rt

namespace rpg::gameitem {
class GameItem;
}

namespace rpg::ui {

// Creates a slot that only shows an item: a gift, the loot of a visit.
rt::SceneObject* ShowItem(const std::shared_ptr<gameitem::GameItem>& item, int amount, rt::Transform& parent);

}  // namespace rpg::ui
