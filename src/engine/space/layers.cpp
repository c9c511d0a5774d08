#include "engine/space/layers.h"

#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

namespace rpg::Layers {

namespace {

// clang-format off
#define LAYERS(LAYER) \
  LAYER(hero, "Hero") \
  LAYER(heroMeleeTrigger, "TriggerHeroMelee") \
  LAYER(gameItem, "GameItem") \
  LAYER(drop, "Drop") \
  LAYER(hp, "HP") \
  LAYER(wall, "Wall") \
  LAYER(enemy, "Enemy") \
  LAYER(enemyAttackTrigger, "TriggerEnemyAttack") \
  LAYER(triggerLightArea, "TriggerLightArea") \
  LAYER(triggerTargets, "TriggerTargets") \
  LAYER(triggerHeroDetection, "TriggerHeroDetection") \
  LAYER(pet, "Pet") \
  LAYER(petAttackTrigger, "PetAttackTrigger") \
  LAYER(terrain, "Terrain") \
  LAYER(mapRender, "MapRender") \
  LAYER(fogOfWarRender, "FogOfWarRender") \
  LAYER(touchRaycast, "TouchRaycast") \
  LAYER(decorationPhysics, "DecorationPhysics") \
  LAYER(ui, "UI") \
  LAYER(_default, "Default")

struct State {
#define LAYER(property, name) int property = 0;
  LAYERS(LAYER)
#undef LAYER
  rt::LayerMask defaultMask = 0, terrainMask = 0, decorationPhysicsMask = 0, enemyMask = 0, gameItemMask = 0;
};
rt::PerPeer<State> s;

}  // namespace

#define LAYER(property, name) int property() { return s->property; }
LAYERS(LAYER)
#undef LAYER

rt::LayerMask defaultMask() { return s->defaultMask; }
rt::LayerMask terrainMask() { return s->terrainMask; }
rt::LayerMask groundMask() { return s->defaultMask | s->terrainMask; }
rt::LayerMask decorationPhysicsMask() { return s->decorationPhysicsMask; }
rt::LayerMask enemyMask() { return s->enemyMask; }
rt::LayerMask gameItemMask() { return s->gameItemMask; }
// clang-format on

void Init() {
#define LAYER(property, name) s->property = rt::World::LayerNumber(name);
  LAYERS(LAYER)
#undef LAYER
  s->defaultMask = ToMask(_default());
  s->terrainMask = ToMask(terrain());
  s->decorationPhysicsMask = ToMask(decorationPhysics());
  s->enemyMask = ToMask(enemy());
  s->gameItemMask = ToMask(gameItem());
}

rt::LayerMask ToMask(std::initializer_list<int> layers) {
  rt::LayerMask mask = 0;
  for (int layer : layers) mask |= ToMask(layer);
  return mask;
}

rt::LayerMask CalculateLayerCollisionMask(int layer) {
  return rt::LayerTable::MetBy(layer);
}

}  // namespace rpg::Layers
