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

// A slot that is only looked at: a gift, the loot of a visit.
rt::SceneObject* ShowItem(const std::shared_ptr<gameitem::GameItem>& item, int amount, rt::Transform& parent);

}  // namespace rpg::ui
