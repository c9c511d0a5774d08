#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Image;
class Sprite;
class Text;
}  // namespace rt

namespace rpg::gameitem {
class GameItem;
class Hero;
}  // namespace rpg::gameitem

namespace rpg::ui {

// One line of a price, and whether the hero's backpack holds that much: the template UI/ItemPrice.
class UIItemPrice : public rt::Component {
  RT_CLASS(UIItemPrice, rt::Component)
 public:
  rt::Ref<rt::Image> _Icon;
  rt::Ref<rt::Text> _Amount;
  rt::Color _EnoughColor, _InsufficientColor;
  rt::Ref<rt::SceneObject> _InsufficientMark;  // says what the colour says; may be missing

  // In sell mode the hero gets it, so it is never too much.
  void Init(std::shared_ptr<gameitem::Hero> hero, std::shared_ptr<gameitem::GameItem> gameItem, int amount,
            bool sellMode);
  void UpdatePrice();

  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }
  int amount() const { return m_amount; }
  bool enough() const { return m_enough; }
  rt::Sprite* spriceIcon() const;
  rt::Vec3 currencyPos() const;  // of its icon, in the world

 private:
  std::shared_ptr<gameitem::Hero> m_hero;
  std::shared_ptr<gameitem::GameItem> m_gameItem;
  int m_amount = 0;
  bool m_sellMode = false, m_enough = false;
};

}  // namespace rpg::ui
