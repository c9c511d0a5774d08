#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Renderer;
class Text;
}  // namespace rt
namespace rpg::gameitem {
class GameItem;
}

namespace rpg::gameobject {

// The fading icon of an item that a hero has lost. Its creator moves and destroys it.
class LoosedItem : public rt::Component {
  RT_CLASS(LoosedItem, rt::Component)
 public:
  rt::Ref<rt::Renderer> _IconRenderer;
  rt::Ref<rt::Text> _AmountText;  // shown for more than one
  rt::Ref<rt::Transform> _UIPoint;

  void SetItem(const gameitem::GameItem* gi, int amount, float fadeOutDuration);

  void OnUpdate() override;
  void OnDestroy() override;

 private:
  rt::Ref<rt::Transform> m_ui;  // the amount's text, after its move to the world canvas
  float m_fadeOutDuration = 0, m_time = 0;
};

}  // namespace rpg::gameobject
