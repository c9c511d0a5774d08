#pragma once

#include "world/interaction/hero_interaction_object.h"

namespace rpg::ev {
struct A2A_ItemUpgraded;
}

class AutoEffect;

namespace rpg::gameobject {

// The heroes' own chest. Its model depends on the first hero's upgrades of it.
//
//   used -> _OpenActions -> its clip's event "open_ui" -> "open_storage" ... "storage_closed" -> _CloseActions
class HIO_Storage : public HeroInteractionObject {
  RT_CLASS(HIO_Storage, HeroInteractionObject)
 public:
  struct Upgrade {
    RT_STRUCT(Upgrade)
    rt::Ref<rt::SceneObject> _Object;
    rt::Actions _OpenActions, _CloseActions;
  };
  std::vector<Upgrade> _Upgrades;  // by the number of upgrades; the last entry also serves higher numbers
  rt::Ref<AutoEffect> _UpgradeAutoEffect;

  void UpdateObject(bool upgrade);
  void OnAnimationEvent(std::string_view name);
  void OnUIClosed(const rt::Value& data);

  void OnUpdate() override;

 protected:
  void Init() override;
  void OnInteraction(std::string_view actorID) override;

 private:
  void OnItemUpgraded(const ev::A2A_ItemUpgraded& e);

  const Upgrade* m_currentUpgrade = nullptr;
  std::string m_actorID;
  bool m_open = false;
};

}  // namespace rpg::gameobject
