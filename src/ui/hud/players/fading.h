#pragma once

#include <span>

#include "runtime/core/math.h"

namespace rt {
class SceneObject;
}

namespace rpg::ui {

// Makes a panel almost transparent while any of these pixels is behind it.
void FadeOver(rt::SceneObject& panel, std::span<const rt::Vec2> pixels, float dt);
void FadeTo(float alpha, rt::SceneObject& panel, float dt);

}  // namespace rpg::ui
