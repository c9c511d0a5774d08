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

struct KnownLayers {
#define LAYER(property, name) int property = 0;
  LAYERS(LAYER)
#undef LAYER
  rt::LayerMask defaultMask = 0, terrainMask = 0, decorationPhysicsMask = 0, enemyMask = 0, gameItemMask = 0;
};
rt::PerPeer<KnownLayers> s_layers;

}  // namespace

#define LAYER(property, name) int property() { return s_layers->property; }
LAYERS(LAYER)
#undef LAYER

rt::LayerMask defaultMask() { return s_layers->defaultMask; }
rt::LayerMask terrainMask() { return s_layers->terrainMask; }
rt::LayerMask groundMask() { return s_layers->defaultMask | s_layers->terrainMask; }
rt::LayerMask decorationPhysicsMask() { return s_layers->decorationPhysicsMask; }
rt::LayerMask enemyMask() { return s_layers->enemyMask; }
rt::LayerMask gameItemMask() { return s_layers->gameItemMask; }
// clang-format on

void Init() {
#define LAYER(property, name) s_layers->property = rt::World::LayerNumber(name);
  LAYERS(LAYER)
#undef LAYER
  s_layers->defaultMask = ToMask(_default());
  s_layers->terrainMask = ToMask(terrain());
  s_layers->decorationPhysicsMask = ToMask(decorationPhysics());
  s_layers->enemyMask = ToMask(enemy());
  s_layers->gameItemMask = ToMask(gameItem());
}

rt::LayerMask ToMask(std::initializer_list<int> layers) {
  rt::LayerMask mask = 0;
  for (int layer : layers) mask |= ToMask(layer);
  return mask;
}

rt::LayerMask CalculateLayerCollisionMask(int layer) {
  return rt::LayerTable::CollisionMask(layer);
}

}  // namespace rpg::Layers
