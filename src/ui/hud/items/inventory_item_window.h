#pragma once

#include "ui/framework/window.h"

class AutoEffect;
namespace rt {
class Animator;
class AudioClip;
class Button;
class Image;
class Slider;
class Text;
}  // namespace rt

namespace rpg::gameitem {
class GameItem;
class Hero;
class Item;
}  // namespace rpg::gameitem

namespace rpg::ui {

class QuickPanel;
class UIItem;
class UISlot;

// The details of an item, with the actions that its slot allows: the template UI/Hud/ItemDetails. The window around it
// performs the actions; only the quick slots are set here.
class InventoryItemWindow : public Window {
  RT_CLASS(InventoryItemWindow, Window)
 public:
  enum class UseType { None, Heal, Poison, Explosion, Trap };

  rt::Ref<rt::Image> _ItemIcon, _ArmorIcon, _BlockIcon, _DamageIcon;
  rt::Ref<rt::Text> _ItemName, _ItemAmount, _Description, _ArmorValue, _DamageValue, _UseValue, _HealthValue;
  rt::Ref<rt::SceneObject> _Heal;
  rt::Ref<rt::Slider> _HealthBar;
  rt::Ref<rt::Button> _EquipButton, _UnequipButton, _ToChestButton, _ToInventoryButton, _UseButton, _DropButton;
  std::vector<rt::Ref<rt::Button>> _Buttons;  // from left to right
  rt::Ref<QuickPanel> _QuickPanel;
  rt::Ref<AutoEffect> _HealEffectPrefab;
  rt::Ref<rt::AudioClip> _OpenSound, _CloseSound, _SetItemSound;
  rt::Ref<rt::Animator> _Animator;

  std::function<void()> drop, use, toChest, toInventory, equip, unequip;
  bool chest = false;  // for the window of the camp chest

  void SetItem(const UIItem& view, std::shared_ptr<gameitem::Hero> hero);  // `view` must be in a slot
  UseType useType() const { return m_useType; }
  bool active() const;  // the window's opening animation is over
  void OnUse();         // the model has used the item
  void ManualUpdate(float dt) override;

  void UI_Drop() { Run(drop); }
  void UI_Use() { Run(use); }
  void UI_ToChest() { Run(toChest); }
  void UI_ToInventory() { Run(toInventory); }
  void UI_Equip() { Run(equip); }
  void UI_Unequip() { Run(unequip); }

 private:
  static void Run(const std::function<void()>& action) {
    if (action) action();
  }
  void OnCreateWindow() override;
  void OnOpenWindow() override;
  void OnCloseWindow() override;

  void ShowStat();
  void ShowButtons(const UISlot& slot, int amount);
  void ShowUse(const gameitem::Item* item);
  void ShowHeal(int healValue);
  void LinkButtons();
  void OnQuickPanelSlot(UISlot& slot);

  std::shared_ptr<gameitem::GameItem> m_item;
  std::shared_ptr<gameitem::Hero> m_hero;
  UseType m_useType = UseType::None;
  rt::Ref<rt::SceneObject> m_selection;  // the selection before a key of a quick slot was pressed
};

}  // namespace rpg::ui
