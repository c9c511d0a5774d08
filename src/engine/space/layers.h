#pragma once

#include <initializer_list>

#include "runtime/physics/layer_table.h"

// The numbers of the layers of "layers.json", looked up once. All are 0 before Init; a layer that is missing is -1.
namespace rpg::Layers {

void Init();

int hero();
int heroMeleeTrigger();
int gameItem();
int drop();
int hp();
int wall();
int enemy();
int enemyAttackTrigger();
int triggerLightArea();
int triggerTargets();
int triggerHeroDetection();
int pet();
int petAttackTrigger();
int terrain();
int mapRender();
int fogOfWarRender();
int touchRaycast();
int decorationPhysics();
int ui();
int _default();

rt::LayerMask defaultMask();
rt::LayerMask terrainMask();
rt::LayerMask groundMask();  // default and terrain: what one can stand on
rt::LayerMask decorationPhysicsMask();
rt::LayerMask enemyMask();
rt::LayerMask gameItemMask();

constexpr rt::LayerMask ToMask(int layer) {
  return 1u << (layer & 31);
}
rt::LayerMask ToMask(std::initializer_list<int> layers);
rt::LayerMask CalculateLayerCollisionMask(int layer);  // all layers that this one collides with

}  // namespace rpg::Layers
