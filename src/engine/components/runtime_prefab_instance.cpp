#include "engine/components/runtime_prefab_instance.h"

#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(vald::RuntimePrefabInstance) {
  RT_EDITOR(_Prefab);
}

namespace vald {

std::function<void(rt::SceneObject&)>& RuntimePrefabInstance::onInstantiate() {
  static rt::PerPeer<std::function<void(rt::SceneObject&)>> callback;
  return *callback;
}

void RuntimePrefabInstance::BakeInstance(RuntimePrefabInstance& pi) {
  if (!pi._Prefab || !pi.enabled()) return;
  pi.SetEnabled(false);
  rt::SceneObject* copy = rt::World::current().Copy(*std::exchange(pi._Prefab, nullptr));
  if (!copy) return;
  rt::Transform& place = copy->transform();
  place.SetParent(&pi.transform());
  place.SetLocalPosition({});
  place.SetLocalScale(rt::kOne);
  place.SetLocalRotation({});
  for (auto* inner : copy->GetAllInChildren<RuntimePrefabInstance>()) BakeInstance(*inner);
  if (onInstantiate()) onInstantiate()(*copy);
}

}  // namespace vald
