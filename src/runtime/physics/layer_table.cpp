#include "runtime/physics/layer_table.h"

#include "runtime/core/json.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

namespace rt {
namespace {

int KnownLayer(const Json& name) {
  int layer = name.GetIf<std::string>() ? World::LayerNumber(*name.GetIf<std::string>()) : -1;
  if (layer >= 0 && layer < 32) return layer;
  LogError("layers.json: there is no layer {}", name.Write());
  return -1;
}

struct Table {
  std::array<LayerMask, 32> collisionMasks;

  Table() {
    collisionMasks.fill(kAllLayers);
    Json json = Resources::ReadJson("layers.json");
    if (const Json* rows = json.Get("collisions")) Read(*rows);
  }

  void Read(const Json& rows) {
    if (!rows.GetIf<Json::Object>()) return LogError("layers.json: \"collisions\" must be an object");
    collisionMasks.fill(0);
    for (auto& [name, others] : *rows.GetIf<Json::Object>()) {
      if (!others.GetIf<Json::Array>()) LogError("layers.json: {} needs a list of layers", name);
      else if (int layer = KnownLayer(name); layer >= 0) ReadRow(layer, *others.GetIf<Json::Array>());
    }
  }

  void ReadRow(int layer, const Json::Array& others) {
    for (const Json& name : others)
      if (int other = KnownLayer(name); other >= 0) {
        collisionMasks[layer] |= 1u << other;
        collisionMasks[other] |= 1u << layer;
      }
  }
};

PerPeer<Table> s_table;

}  // namespace

LayerMask LayerTable::CollisionMask(int layer) {
  return layer >= 0 && layer < 32 ? s_table->collisionMasks[layer] : 0;
}

}  // namespace rt
