#include "ui/hud/dialog/social_menus.h"

#include <numbers>

#include "game/events/heroes.h"
#include "game/hero/hero.h"
#include "input/input_actions.h"
#include "runtime/anim/animator.h"
#include "runtime/render/camera.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "stage/game_item_object.h"
#include "ui/framework/ui.h"
#include "ui/hud/hud.h"
#include "ui/menus/hero_customisation_textures.h"

RT_DESCRIBE(rpg::ui::SocialMenuBase) {
  RT_CALL(UI_NeedItem, UI_Gesture, UI_Kick);
}

RT_DESCRIBE(rpg::ui::SocialMenuSimple_Item) {
  RT_EDITOR(_Button);
  RT_CALL(Invoke);
}

RT_DESCRIBE(rpg::ui::SocialMenuSimple) {
  RT_EDITOR(_Items, _UseScrollForNavigation, _HeroIcon);
  RT_CALL(UI_Emoji, Invoke);
}

RT_DESCRIBE(rpg::ui::SocialMenu) {
  RT_CALL(UI_ShowSubmenu, UI_HideSubmenu);
}

namespace rpg::ui {

namespace TQEvents = game::TQEvents;

void SocialMenuBase::SetHero(std::shared_ptr<gameitem::Hero> hero) {
  heroID = hero ? hero->instanceID() : "";
  HudWindow::SetHero(std::move(hero));
}

void SocialMenuBase::UI_NeedItem(std::string itemID) {
  TQEvents::SendA2A_Social(heroID, {.itemID = std::move(itemID)});
  CloseWindow();
}

void SocialMenuBase::UI_Gesture(std::string gesture) {
  TQEvents::SendA2A_Social(heroID, {.gesture = std::move(gesture)});
  CloseWindow();
}

void SocialMenuSimple_Item::Invoke() {
  _Button->Click();
}

void SocialMenuSimple::UI_Emoji(std::string emoji) {
  TQEvents::SendA2A_Social(heroID, {.emoji = std::move(emoji)});
  CloseWindow();
}

void SocialMenuSimple::Invoke() {
  if (m_current) m_current->Invoke();
}

void SocialMenuSimple::OnCreateWindow() {
  for (auto* item : _Items->GetAllInChildren<SocialMenuSimple_Item>())
    if (item->object().activeSelf()) m_items.emplace_back(item);
}

void SocialMenuSimple::OnOpenWindow() {
  if (_HeroIcon) _HeroIcon->_Sprite = HeroCustomisationTextures::GetFullSprite(heroID);
}

// Places the ring around the hero on the screen.
void SocialMenuSimple::AfterOpenWindow() {
  auto* hud = object().GetInParents<HUD>();
  auto* figure = gameobject::GameItemObject::GetByLOID(heroID);
  rt::Camera* camera = hud ? hud->heroCamera() : nullptr;
  if (!figure || !camera) return;
  rt::Vec3 pixel = camera->WorldToScreen(figure->transform().position());
  if (auto at = hud->canvas()->rect().FromScreen({pixel.x, pixel.y})) transform().SetLocalPosition({at->x, at->y, 0});
}

void SocialMenuSimple::ManualUpdate(float dt) {
  constexpr float kMinStickPush = 0.3f;
  Window::ManualUpdate(dt);
  IInputActions* input = UI::input();
  if (!input || m_items.empty()) return;
  rt::Vec2 push = _UseScrollForNavigation
                      ? rt::Vec2{input->horizontalScroll().rawValue(), input->verticalScroll().rawValue()}
                      : input->uiNavigation().axes();
  if (push.Length() < kMinStickPush) return;

  double turns = std::atan2(double(push.x), double(push.y)) / (2 * std::numbers::pi);
  if (turns < 0) turns += 1;
  m_current = m_items[std::min(std::size_t(turns * double(m_items.size())), m_items.size() - 1)];
  if (UI::selected() != m_current->selectable()) UI::Select(m_current->_Button);
}

void SocialMenu::UI_ShowSubmenu(rt::Ref<rt::Animator> animator) {
  if (animator == m_currentSubmenu) return;
  UI_HideSubmenu();
  m_currentSubmenu = animator;
  if (animator) animator->SetTrigger("on");
}

void SocialMenu::UI_HideSubmenu() {
  if (auto open = std::exchange(m_currentSubmenu, nullptr)) open->SetTrigger("off");
}

}  // namespace rpg::ui
