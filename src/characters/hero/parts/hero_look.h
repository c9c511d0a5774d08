#pragma once

#include "characters/hero/parts/hero_part.h"
#include "game/hero/hero.h"
#include "stage/lights/object_highlighter.h"

namespace rpg::ev {
struct A2A_ItemUpgraded;
struct S2S_ItemEquipped;
}  // namespace rpg::ev

namespace rpg::gameobject {

class HatObject;
class ShieldObject;
class WeaponObject;

// Everything that is attached to the hero's model: hair and the like that its player has chosen, equipment, lights and
// markers.
class HeroLook : public HeroPart {
 public:
  static constexpr float HIGHLIGHT_DURATION = 0.2f;  // seconds
  using Pieces = std::vector<rt::Ref<rt::SceneObject>>;

  using HeroPart::HeroPart;

  void Init();
  void Update();

  // --- also used by HeroAvatar
  static GameItemObject* CreateHeroItem(gameitem::GameItem* item, rt::Transform* point);  // null for a null item
  void SetupCustomisation(gameitem::Hero::Customisation customisation, int backpackUpgradeIndex,
                          Pieces* items = nullptr);
  void UpdateCustomisationItemVisibility(const HatObject* hat);

  WeaponObject* weapon() const { return m_weapon.get(); }
  // shows or hides the weapon and the shield; both are hidden while the hero carries something
  void ShowWeapon(bool show);
  void UpdateHands();
  void ShowShovel(bool show) const;
  void ShowShadow(bool show) const;
  void SetOnAttackWeapon(bool onAttack) const;
  void UpdateCoopIndicator();

  void Flash(rt::Color color) { m_highlighter.Highlight(color, HIGHLIGHT_DURATION); }
  void FlashShield(rt::Color color) { m_blockHighlighter.Highlight(color, HIGHLIGHT_DURATION); }

  void OnItemEquipped(const ev::S2S_ItemEquipped&) { m_updateEquipment = true; }
  void OnItemUpgraded(const ev::A2A_ItemUpgraded& e);

 private:
  void ApplyCustomisation();
  void CreateCustomiseObject(rt::Ref<rt::SceneObject>& slot, rt::SceneObject* piece,
                             const rt::Ref<rt::Transform>& point, Pieces* items);
  void UpdateEquipment();
  template <class Model>
  bool Wear(rt::Ref<Model>& model, const std::shared_ptr<gameitem::GameItem>& item,
            const rt::Ref<rt::Transform>& point);
  void AddHighglight(rt::SceneObject& piece);
  void TakeOff(rt::SceneObject& piece);
  void SwitchLights() const;

  rt::Ref<rt::SceneObject> m_hair, m_glasses, m_mask, m_backpack, m_shovel, m_coopIndicator;
  rt::Ref<HatObject> m_hat;
  rt::Ref<WeaponObject> m_weapon;
  rt::Ref<ShieldObject> m_shield;
  bool m_updateEquipment = false, m_newBackpack = false;
  bool m_showWeapon = true;
  ObjectHighlighter m_highlighter;
  ObjectHighlighter m_blockHighlighter;  // highlights the shield, or the weapon if there is no shield
};

}  // namespace rpg::gameobject
