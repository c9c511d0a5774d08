#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Rect;
}

namespace rpg {

namespace gameobject {
class GameItemObject;
}

// A trigger that shows a sign in the world while a hero stands in it: a signpost's text, the name of an inn.
class AutoBanner : public rt::Component {
  RT_CLASS(AutoBanner, rt::Component)
 public:
  rt::Ref<rt::Rect> _UI;
  rt::Ref<rt::Transform> _UIPoint;  // where the sign stands; null: it stays in its place, and isn't translated

  void ShowUI(bool show);

  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
  void OnUpdate() override;
  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;

 private:
  void InitWorldUI(rt::Rect& ui);
  void OnReadersChanged();  // call it when a hero has come or gone

  bool m_uiShown = false;
  std::vector<rt::Ref<gameobject::GameItemObject>> m_heroes;
};

}  // namespace rpg
