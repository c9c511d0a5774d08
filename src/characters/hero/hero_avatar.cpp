#include "characters/hero/hero_avatar.h"

#include "characters/hero/equipment_objects.h"
#include "characters/hero/parts/hero_parts.h"
#include "data/equipment.h"
#include "data/game_item_manager.h"
#include "engine/resource_helper.h"
#include "game/game.h"
#include "runtime/anim/animator.h"
#include "runtime/render/renderer.h"
#include "shell/app.h"

RT_DESCRIBE(rpg::gameobject::HeroAvatar) {
  RT_EDITOR(_HeroIndex, _SetupOnAwake);
}

namespace rpg::gameobject {

using gameitem::GameItemManager;

void HeroAvatar::OnCreate() {
  if (_SetupOnAwake) Setup();
}

void HeroAvatar::Setup() {
  game::Game* game = App::game();
  Setup(game && _HeroIndex >= 0 && _HeroIndex < game->heroCount() ? game->heroes()[_HeroIndex].get() : nullptr);
}

void HeroAvatar::Setup(const gameitem::Hero* h) {
  if (!h) return object().SetActive(false);
  Setup(h->hat().get(), h->weapon().get(), h->shield().get(), h->customisation, h->backpackGameItem()->upgradeIndex());
}

void HeroAvatar::Setup(std::string_view hat, std::string_view weapon, std::string_view shield,
                       Customisation customisation, int backpackUpgradeIndex) {
  Setup(GameItemManager::CreateGameItem<gameitem::Hat>(hat).get(),
        GameItemManager::CreateGameItem<gameitem::Weapon>(weapon).get(),
        GameItemManager::CreateGameItem<gameitem::Shield>(shield).get(), customisation, backpackUpgradeIndex);
}

void HeroAvatar::Setup(gameitem::Hat* hat, gameitem::Weapon* weapon, gameitem::Shield* shield,
                       Customisation customisation, int backpackUpgradeIndex) {
  object().SetActive(true);
  CreateHero();
  if (!m_hero) return;
  for (const auto& item : std::exchange(m_items, {})) rt::World::current().DestroyImmediate(item.get());

  HeroLook& look = m_hero->parts().look;
  look.SetupCustomisation(customisation, backpackUpgradeIndex, &m_items);
  for (GameItemObject* worn :
       {HeroLook::CreateHeroItem(hat, m_hero->hatPoint()), HeroLook::CreateHeroItem(weapon, m_hero->weaponPoint()),
        HeroLook::CreateHeroItem(shield, m_hero->shieldPoint())})
    if (worn) m_items.emplace_back(&worn->object());
  look.UpdateCustomisationItemVisibility(object().GetInChildren<HatObject>());
}

// Creates a playable hero, and removes all but its model and the Hero component, which knows the attachment points.
void HeroAvatar::CreateHero() {
  if (m_hero) return;
  m_hero = vald::engine::ResourceHelper::Create<Hero>("Heroes/hero_incognito");
  if (!m_hero) return;

  rt::World& world = rt::World::current();
  rt::Transform& root = m_hero->transform();
  root.SetParent(&transform(), false);
  for (rt::Transform* child : std::vector(root.children())) {
    if (m_hero->_HeroRenderer->transform().IsChildOf(*child)) child->SetParent(&transform(), false);
    else world.DestroyImmediate(&child->object());
  }
  for (rt::Component* component : m_hero->object().GetAll<rt::Component>())
    if (component != m_hero.get()) world.DestroyImmediate(component);
  if (auto* animator = Get<rt::AnimationPlayer>()) animator->Rebind();
}

}  // namespace rpg::gameobject
