#include "characters/hero/parts/hero_look.h"

#include "characters/hero/equipment_objects.h"
#include "characters/hero/parts/hero_parts.h"
#include "data/equipment.h"
#include "engine/effects/auto_effect.h"
#include "engine/object_helper.h"
#include "engine/showing.h"
#include "game/events/items.h"
#include "game/game.h"
#include "net/coop.h"
#include "runtime/anim/animator.h"
#include "runtime/render/material.h"
#include "runtime/render/renderer.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "shell/settings.h"
#include "stage/lights/simple_light.h"
#include "stage/object_creator.h"

namespace rpg::gameobject {

using vald::engine::ObjectHelper;

namespace {

void PutAt(rt::Transform& piece, rt::Transform* point) {
  piece.SetParent(point, false);
  piece.SetLocalPosition({});
  piece.SetLocalRotation({});
}

// In Gloamfen the model gets the same head as the hero's portrait. A heron's head has no room for hair, hat, glasses or
// mask.
void UpdateHead(Hero& hero) {
  const bool beaked = App::game()->heroHeadIndex() == 1 && App::game()->currentLocationGF();
  if (hero._HatPoint->object().activeSelf() != beaked) return;  // the right head is on already
  for (const auto& point : {hero._HatPoint, hero._GlassesPoint, hero._MaskPoint}) Show(point, !beaked);
  Show(hero.object().Find("Hips/Body/Head/Beaked"), beaked);
}

}  // namespace

void HeroLook::Init() {
  for (const auto& renderer : m_hero._HighlightRenderers) m_highlighter.AddHighglight(std::array{renderer.get()});
  ApplyCustomisation();
  UpdateEquipment();
  UpdateHead(m_hero);
  UpdateCoopIndicator();
  SwitchLights();

  m_shovel = ObjectCreator::CreateShovel();
  if (!m_shovel) return;
  PutAt(m_shovel->transform(), m_hero._DigShovelPoint.get());
  AddHighglight(*m_shovel);
  m_shovel->SetActive(false);
}

void HeroLook::Update() {
  m_highlighter.Update();
  m_blockHighlighter.Update();
  UpdateHead(m_hero);
  if (std::exchange(m_updateEquipment, false)) UpdateEquipment();
  if (std::exchange(m_newBackpack, false)) {
    ApplyCustomisation();
    AutoEffect::Create(m_hero._BackpackUpgradeEffect, m_hero._BackpackPoint);
  }
  if (m_parts.isOwned) return;

  // Asks the animator: nothing else knows what another peer's hero is doing.
  rt::NameHash doing = m_parts.animation.tag();
  ShowWeapon(!m_parts.animation.NeedsHands(doing));
  ShowShovel(doing == AnimationType::dig);
}

// --- Customisation

void HeroLook::ApplyCustomisation() {
  SetupCustomisation(m_parts.item->customisation, m_parts.item->backpackGameItem()->upgradeIndex());
}

void HeroLook::SetupCustomisation(gameitem::Hero::Customisation customisation, int backpackUpgradeIndex,
                                  Pieces* items) {
  auto* material =
      vald::engine::ResourceHelper::Load<rt::Material>("Materials/hero_" + std::to_string(customisation.body + 1LL));
  if (material) m_hero._HeroRenderer->SetSharedMaterial(material);

  int backpackSize = int((backpackUpgradeIndex + 5LL) / 6 + 1);
  CreateCustomiseObject(m_backpack, ObjectCreator::CreateBackpack(backpackSize), m_hero._BackpackPoint, items);
  CreateCustomiseObject(m_glasses, ObjectCreator::CreateGlasses(customisation.glasses), m_hero._GlassesPoint, items);
  CreateCustomiseObject(m_mask, ObjectCreator::CreateMask(customisation.mask), m_hero._MaskPoint, items);
  CreateCustomiseObject(m_hair, ObjectCreator::CreateHair(customisation.hair), m_hero._HatPoint, items);
  UpdateCustomisationItemVisibility(m_hat.get());
}

void HeroLook::CreateCustomiseObject(rt::Ref<rt::SceneObject>& slot, rt::SceneObject* piece,
                                     const rt::Ref<rt::Transform>& point, Pieces* items) {
  if (slot) TakeOff(*slot);
  slot = piece;
  if (!piece) return;
  piece->transform().SetParent(point.get(), false);
  AddHighglight(*piece);
  if (items) items->emplace_back(piece);
}

void HeroLook::UpdateCustomisationItemVisibility(const HatObject* hat) {
  Show(m_glasses, !hat || !hat->hideGlasses());
  Show(m_mask, !hat || !hat->hideMaks());
  Show(m_hair, !hat || !hat->hideHair());
}

// Waits for the next frame: this handler runs before the game model's, which upgrades the backpack.
void HeroLook::OnItemUpgraded(const ev::A2A_ItemUpgraded& e) {
  if (e->entityID == m_parts.item->instanceID() && e->parameterID == gameitem::Hero::BACKPACK_UPGRADE_PARAMETER_NAME)
    m_newBackpack = true;
}

// --- Equipment

GameItemObject* HeroLook::CreateHeroItem(gameitem::GameItem* item, rt::Transform* point) {
  auto* model = item && point ? item->InstantiateGIObject<GameItemObject>(item->instanceID(), nullptr, false) : nullptr;
  if (!model) return nullptr;
  model->SetGameItem(item->shared_from_this());
  PutAt(model->transform(), point);
  model->object().SetActive(true);
  return model;
}

// False if the hero wears that item already.
template <class Model>
bool HeroLook::Wear(rt::Ref<Model>& model, const std::shared_ptr<gameitem::GameItem>& item,
                    const rt::Ref<rt::Transform>& point) {
  if (gameitem::GameItem::Same(model ? model->gameItem() : nullptr, item)) return false;
  if (model) TakeOff(model->object());
  GameItemObject* made = CreateHeroItem(item.get(), point.get());
  model = dynamic_cast<Model*>(made);
  if (model) AddHighglight(model->object());
  else ObjectHelper::Destroy(made);
  return true;
}

void HeroLook::UpdateEquipment() {
  const gameitem::Hero& hero = *m_parts.item;
  bool unarmed = !m_weapon;
  bool newWeapon = hero.weapon() && Wear(m_weapon, hero.weapon(), m_hero._WeaponPoint);
  if (newWeapon) SetOnAttackWeapon(false);
  if (unarmed && m_weapon) ClientEvents::SendEvent("appearGameHUD", true);

  Wear(m_hat, hero.hat(), m_hero._HatPoint);
  UpdateCustomisationItemVisibility(m_hat.get());

  bool newShield = Wear(m_shield, hero.shield(), m_hero._ShieldPoint);
  m_parts.animation.animator().SetBool("hasShield", bool(m_shield));
  if (!newWeapon && !newShield) return;

  UpdateHands();
  m_blockHighlighter.Clear();
  if (m_shield) m_blockHighlighter.AddHighglight(m_shield->object().GetAllInChildren<rt::Renderer>());
  else if (m_weapon) m_blockHighlighter.AddHighglight(m_weapon->object().GetAllInChildren<rt::Renderer>());
}

void HeroLook::AddHighglight(rt::SceneObject& piece) {
  m_highlighter.AddHighglight(piece.GetAllInChildren<rt::Renderer>());
}

void HeroLook::TakeOff(rt::SceneObject& piece) {
  m_highlighter.RemoveHighglight(piece.GetAllInChildren<rt::Renderer>());
  ObjectHelper::Destroy(&piece);
}

// --- Showing and hiding

void HeroLook::ShowWeapon(bool show) {
  m_showWeapon = show;
  UpdateHands();
}

void HeroLook::UpdateHands() {
  bool show = m_showWeapon && !m_hero.isCarrying();
  Show(m_weapon, show);
  Show(m_shield, show);
}

void HeroLook::ShowShovel(bool show) const {
  Show(m_shovel, show);
}

void HeroLook::ShowShadow(bool show) const {
  Show(m_hero._Shadow, show);
}

void HeroLook::SetOnAttackWeapon(bool onAttack) const {
  if (m_weapon) m_weapon->SetOnAttack(onAttack);
}

void HeroLook::SwitchLights() const {
  bool dungeon = App::game()->currentLocationDungeon();
  bool alone = m_parts.isOwned && !App::isCouch(), couch = m_parts.isOwned && App::isCouch();
  bool coop = !m_parts.isOwned && App::isCoop();
  Show(m_hero._Light, !dungeon && alone);
  Show(m_hero._LightCouch, !dungeon && couch);
  Show(m_hero._LightCoop, !dungeon && coop);
  Show(m_hero._LightDungeon, dungeon && alone);
  Show(m_hero._LightDungeonCouch, dungeon && couch);
  Show(m_hero._LightDungeonCoop, dungeon && coop);
}

void HeroLook::UpdateCoopIndicator() {
  if (!App::isMultiplayer()) return;
  if (!App::settings().game.showCoopIndicator()) return ObjectHelper::Destroy(std::exchange(m_coopIndicator, nullptr));
  auto* player = App::coop() ? App::coop()->GetPlayer(loid()) : nullptr;
  if (m_coopIndicator || (!player && !App::isCouch())) return;
  m_coopIndicator =
      ObjectCreator::CreateHeroCoopIndicator(player ? player->coopID : App::game()->GetLocalHeroIndex(loid()));
  if (m_coopIndicator) m_coopIndicator->transform().SetParent(&m_hero.transform(), false);
}

}  // namespace rpg::gameobject
