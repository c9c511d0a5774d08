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

// The amount of one currency in a price, marked when the hero has too little: the template UI/ItemPrice.
class UIItemPrice : public rt::Component {
  RT_CLASS(UIItemPrice, rt::Component)
 public:
  rt::Ref<rt::Image> _Icon;
  rt::Ref<rt::Text> _Amount;
  rt::Color _EnoughColor, _InsufficientColor;
  rt::Ref<rt::SceneObject> _InsufficientMark;  // shown together with that colour; may be missing

  // In sell mode the hero receives the amount, so it is never marked.
  void Init(std::shared_ptr<gameitem::Hero> hero, std::shared_ptr<gameitem::GameItem> gameItem, int amount,
            bool sellMode);
  void UpdatePrice();

  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }
  int amount() const { return m_amount; }
  bool enough() const { return m_isAffordable; }
  rt::Sprite* spriceIcon() const;
  rt::Vec3 currencyPos() const;  // the world position of its icon

 private:
  std::shared_ptr<gameitem::Hero> m_hero;
  std::shared_ptr<gameitem::GameItem> m_gameItem;
  int m_amount = 0;
  bool m_sellMode = false, m_isAffordable = false;
};

}  // namespace rpg::ui
