#include <algorithm>

#include "engine/showing.h"
#include "engine/sound/sound.h"
#include "game/game.h"
#include "input/game_input.h"
#include "net/coop.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/render/camera.h"
#include "runtime/scene/resources.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "shell/settings.h"
#include "stage/game_item_object.h"
#include "ui/framework/hints/control_hint.h"
#include "ui/framework/ui.h"
#include "ui/hud/dialog/social_menus.h"
#include "ui/hud/hud.h"
#include "ui/hud/items/chest_window.h"
#include "ui/hud/items/ui_inventory.h"
#include "ui/hud/map/ui_map.h"
#include "ui/hud/players/player.h"
#include "ui/hud/results/death_windows.h"
#include "ui/hud/results/level_complete_window.h"
#include "ui/hud/sheets/characters_window.h"
#include "ui/hud/sheets/hero_tabs_window.h"
#include "ui/hud/sheets/journal_window.h"
#include "ui/hud/sheets/quests_window.h"
#include "ui/hud/sheets/ui_skills.h"
#include "ui/hud/shop/shop_window.h"

namespace rpg::ui {

namespace {

bool IsOpen(const rt::Ref<Window>& window) {
  return window && window->open();
}

bool IsShown(const rt::Ref<rt::SceneObject>& mark) {
  return mark && mark->activeSelf();
}

void Play(std::string_view sound) {
  Sound::Play2DSound(rt::Resources::Load<rt::AudioClip>(sound));
}

}  // namespace

// The tabs, the banners of the waves and the word of a lost connection stay out of the stack, and pause nothing.
void HUD::InitWindows() {
  m_inventoryWindows = {_Inventory, _Skills, _Quests, _JournalWindow, _CharactersWindow};
  for (const Ref<Window>& window : m_inventoryWindows) InitWindow(window);
  for (const Ref<Window>& window : std::initializer_list<Ref<Window>>{
           _Map, _DeathWindow, _DeathWindowGFCitadel, _PauseWindow, _ExitWindow, _ShopWindow, _ChestWindow,
           _SurvivalWinWindow, _SurvivalDeathWindow, _SocialMenu, _SocialMenu2, _DialogExitWindow})
    InitWindow(window);
}

void HUD::InitWindow(const Ref<Window>& window) {
  if (!window) return;
  m_openWindows.Hook(*window, m_controlInfoPanel);
  window->onOpen.Add(this, [this](Window& opened) { OnOpenWindow(opened); });
  window->onClose.Add(this, [this](Window& closed) { OnCloseWindow(closed); });
}

void HUD::OnOpenWindow(Window& window) {
  Play("Sounds/UI/open");
  onUI = GetOnUIType(&window);
  m_onUICoundown = 0;
  if (!App::isCoop()) PauseGame(true);
}

void HUD::OnCloseWindow(Window& window) {
  if (&window == _ExitWindow.get() && App::coop()) App::coop()->AgreeToExit(false);
  if (&window == _ChestWindow.get()) ClientEvents::SendEvent("storage_closed");
  if (&window == _PauseWindow) {
    App::UpdateSettings();
    App::SaveSettings();
    ControlHint::UpdateAllHints(false);
    if (m_mobileControls) m_mobileControls->ApplySettings();
  }
  if (topWindow()) return;

  GameInput::ClearInputState();
  UI::ClearSelection();
  GameInput::SetInputTo(nullptr);
  if (m_onHeroTabSwitch) return;

  Play("Sounds/UI/close");
  m_showTaskArrow = App::game()->difficultyParams().showGuidePointer;
  if (_HeroTabsWindow) _HeroTabsWindow->CloseWindow();
  if (state() == State::Dialog && m_dialogParams) return HoldForDialog();
  PauseGame(false);
  m_onUICoundown = 1;  // the key that closed it must not reach the hero
}

bool HUD::IsNotClosableWindow(const Window* window) const {
  return window && (window == _DeathWindow || window == _DeathWindowGFCitadel || window == _SurvivalDeathWindow.get() ||
                    window == _DisconnectedWindow);
}

OnUIType HUD::GetOnUIType(const Window* window) const {
  if (!window) return OnUIType::None;
  if (window == _Map.get()) return OnUIType::OnMap;
  if (window == _ChestWindow.get()) return OnUIType::OnChest;
  if (window == _ExitWindow.get()) return OnUIType::OnExit;
  if (window == _PauseWindow) return OnUIType::OnPause;
  if (window == _ShopWindow.get()) return OnUIType::OnShop;
  return OnUIType::OnUI;
}

void HUD::OpenWindow(const Ref<Window>& window, std::string heroID) {
  if (!window) return;
  Player* player = GetPlayer(heroID);
  const bool betterItem = player && IsShown(player->_BetterItemObject),
             newLevel = player && IsShown(player->_NewLevelObject);
  if (player && (window == _Inventory.get() || window == _Skills.get())) player->HideNews();
  if (window == _Skills.get()) _Skills->SetHero(App::game()->GetHero(heroID));
  if (window == _Quests.get()) _Quests->SetHero(App::game()->GetHero(heroID));
  if (window == _Map.get()) Show(m_mapButtonEffect, false);
  if (auto* bags = dynamic_cast<BackpackWindow*>(window.get())) bags->SetHero(App::game()->GetHero(heroID));
  if (auto* menu = dynamic_cast<SocialMenuSimple*>(window.get())) menu->heroID = heroID;

  GameInput::SetInputTo(GameInput::GetPlayerInput(App::game()->GetLocalHeroIndex(heroID)));
  window->OpenWindow();
  m_openWindowsHeroID = std::move(heroID);
  ShowHeroTab(window, betterItem, newLevel);
}

void HUD::OpenForFirstHero(const Ref<Window>& window) {
  OpenWindow(window, App::game()->firstHeroID());
}

void HUD::CloseCurrentWindow() {
  if (Window* top = topWindow()) top->CloseWindow();
}

void HUD::SwitchHeroWindow(const Ref<Window>& window) {
  if (!window) return;
  m_onHeroTabSwitch = true;
  CloseCurrentWindow();
  m_onHeroTabSwitch = false;
  OpenWindow(window, m_openWindowsHeroID);
}

void HUD::CloseWindowsOfTheDead() {
  while (topWindow() && topWindow() != _PauseWindow && !IsNotClosableWindow(topWindow())) CloseCurrentWindow();
}

void HUD::UI_OpenInventoryWindow() {
  OpenForFirstHero(_Inventory);
}

void HUD::UI_OpenMaplWindow() {
  OpenForFirstHero(_Map);
}

void HUD::UI_OpenSocialMenu(int index) {
  Ref<SocialMenuSimple> menu = index == 1 ? _SocialMenu : index == 2 ? _SocialMenu2 : nullptr;
  if (topWindow() || !menu) return;
  OpenForFirstHero(menu);
  PlaceSocialMenu(*menu);
}

void HUD::PlaceSocialMenu(SocialMenuSimple& menu) {
  auto* figure = gameobject::GameItemObject::GetByLOID(menu.heroID);
  rt::Camera* camera = heroCamera();
  if (!figure || !camera) return;
  rt::Vec3 pixel = camera->WorldToScreen(figure->transform().position());
  if (auto at = _Canvas->rect().FromScreen({pixel.x, pixel.y})) menu.transform().SetLocalPosition({at->x, at->y, 0});
}

// --- hot-keys

void HUD::ControlWindows() {
  // One key is both cancel and pause: a window that has used it, to close a page of its own, is not closed on top.
  if (UI::input() && UI::input()->cancel().down() && topWindow() && !IsNotClosableWindow(topWindow()))
    return m_openWindows.CancelTop();

  const auto& heroes = App::game()->localHeroes();
  for (int i = 0; i < std::ssize(heroes); ++i)
    if (IInputActions* input = GameInput::GetPlayerInput(i); input && ControlWindows(*input, *heroes[i])) return;
}

bool HUD::ControlWindows(IInputActions& input, const gameitem::Hero& hero) {
  auto control = [&](const IInputAction& action, const Ref<Window>& window, std::span<const Ref<Window>> others = {}) {
    return ControlWindow(action, window, others, input, hero.instanceID());
  };
  auto social = [&](const IInputAction& action, const Ref<SocialMenuSimple>& menu) {
    if (!control(action, menu)) return false;
    if (menu->open()) PlaceSocialMenu(*menu);
    return true;
  };
  if (control(input.pause(), _PauseWindow)) return true;
  if (!hero.alive()) return false;
  return control(input.inventory(), _Inventory, m_inventoryWindows) ||
         control(input.character(), _Skills, m_inventoryWindows) ||
         control(input.journal(), _JournalWindow, m_inventoryWindows) ||
         control(input.quests(), _Quests, m_inventoryWindows) || control(input.map(), _Map) ||
         social(input.socialMenu(), _SocialMenu) || social(input.socialMenu2(), _SocialMenu2);
}

// A key closes its own window, and opens it where no other is, or in place of one of `windowsToClose`.
bool HUD::ControlWindow(const IInputAction& action, const Ref<Window>& window,
                        std::span<const Ref<Window>> windowsToClose, IInputActions& input, Text heroID) {
  if (!window || !action.down()) return false;
  auto other = std::ranges::find_if(windowsToClose, IsOpen);
  Ref<Window> open = window->open() ? window : other != windowsToClose.end() ? *other : nullptr;
  if (!open) {
    if (topWindow()) return false;
    OpenWindow(window, std::string(heroID));
    return true;
  }
  if (&input != UI::input()) return false;
  if (open != window && m_openWindows.all().size() == 1) SwitchHeroWindow(window);
  else open->CloseWindow();
  return true;
}

}  // namespace rpg::ui
