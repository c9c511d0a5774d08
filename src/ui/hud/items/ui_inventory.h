#pragma once

#include "ui/hud/items/backpack_window.h"

namespace rt {
class Image;
class Slider;
class Text;
}  // namespace rt

namespace rpg::ui {

// A hero's values, equipment and backpack: the template UI/Hud/Inventory.
class UIInventory : public BackpackWindow {
  RT_CLASS(UIInventory, BackpackWindow)
 public:
  rt::Ref<rt::Image> _HeroIcon;
  rt::Ref<rt::Text> _Health, _Damage, _Armor, _Block, _Experience, _HeroLevel;
  rt::Color _ParamColor, _BuffParamColor;
  rt::Ref<rt::Slider> _ExperienceProgress;
  rt::Ref<UISlot> _HatSlot, _ShieldSlot, _WeaponSlot;
  rt::Ref<rt::SceneObject> _HatIcon, _BlockIcon;  // shown in the slots of hat and shield while these are empty

  void SetHero(std::shared_ptr<gameitem::Hero> hero) override;
  void UI_SortInventory() { Sort(m_backpack); }

 private:
  void OnInit() override;
  void OnOpenWindow() override;
  void UpdateWindow() override;
  void UpdateStats();
  void ProcessInput(const IInputActions& input) override;
  void OnSwapItems(UISlot& to, UISlot& from) override;
  void OnItemUsed(std::string_view entityID) override;
  void Use() override;
};

}  // namespace rpg::ui
