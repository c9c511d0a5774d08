/*
 * Registers a light with its level's light manager while it is enabled.
 */
#include "stage/lights/simple_light.h"

#include "stage/gameplay_base.h"

RT_DESCRIBE(rpg::SimpleLight) {
  RT_EDITOR(_Color, _Intensity);
}

RT_DESCRIBE(rpg::SimpleLightRanged) {
  RT_EDITOR(_Range);
}

namespace rpg {

void SimpleLight::OnEnable() {
  AddLight();
  GameplayObject::OnEnable();
}

void SimpleLight::OnDisable() {
  RemoveLight();
  GameplayObject::OnDisable();
}

void SimpleLight::AddLight() {
  // Runs on enabling and again when the level is set, as either may come first; the manager
  // ignores a light that it already has.
  if (gameplay() && isRunning()) gameplay()->lightManager().AddLight(this);
}

void SimpleLight::RemoveLight() {
  if (gameplay()) gameplay()->lightManager().RemoveLight(this);
}

}  // namespace rpg
