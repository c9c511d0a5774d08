#pragma once

#include "runtime/core/math.h"
#include "runtime/core/object.h"

namespace rt {
class SceneObject;
class Slider;
class Text;
class Transform;
}  // namespace rt

namespace rpg::gameitem {
class Hero;
}

// Values that several windows show.
namespace rpg::ui {

// A hero's damage or armour. A power-up of 1 or more is added to it, and changes its colour to `raised`.
void ShowStat(rt::Text& label, float figure, float powerUp, rt::Color plain, rt::Color raised);
std::string BlockText(const gameitem::Hero& hero);  // "3", "2.5"
void ShowExperience(const gameitem::Hero& hero, rt::Text& level, rt::Slider& bar, rt::Text& barText);

// The secrets of this location. Hides the group when there are none.
void ShowSecrets(const rt::Ref<rt::SceneObject>& group, const rt::Ref<rt::SceneObject>& allFound, rt::Transform* icons);

}  // namespace rpg::ui
