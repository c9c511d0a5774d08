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

// What more than one window shows.
namespace rpg::ui {

// A hero's damage or armour, in the second colour and with the power-up added while one of 1 or more runs.
void ShowFigure(rt::Text& label, float figure, float powerUp, rt::Color plain, rt::Color raised);
std::string BlockText(const gameitem::Hero& hero);  // "3", "2.5"
void ShowExperience(const gameitem::Hero& hero, rt::Text& level, rt::Slider& bar, rt::Text& onBar);

// Of this location. The group hides where there are none.
void ShowSecrets(const rt::Ref<rt::SceneObject>& group, const rt::Ref<rt::SceneObject>& allFound, rt::Transform* icons);

}  // namespace rpg::ui
