#include <algorithm>

#include "engine/sound/sound.h"
#include "game/game.h"
#include "input/game_input.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/input/devices.h"
#include "runtime/scene/resources.h"
#include "shell/app.h"
#include "ui/hud/dialog/social_menus.h"
#include "ui/hud/hud.h"
#include "ui/hud/items/ui_inventory.h"
#include "ui/hud/map/ui_map.h"

namespace rpg::ui {

namespace {

void Play(std::string_view sound) {
  Sound::Play2DSound(rt::Resources::Load<rt::AudioClip>(sound));
}

}  // namespace

// Only HudWindows pause the game. The tab bar, the banners of waves and the notice of a lost connection are no
// HudWindows.
void HUD::InitWindows() {
  for (HudWindow* window : object().GetAllInChildren<HudWindow>()) InitWindow(*window);
}

void HUD::InitWindow(HudWindow& window) {
  m_windows.emplace_back(&window);
  m_openWindows.AddWindow(window, m_controlInfoPanel);
  window.onOpen.Add(this, [this](Window& opened) { OnOpenWindow(opened); });
  window.onClose.Add(this, [this](Window&) { OnCloseWindow(); });
}

void HUD::OnOpenWindow(Window& window) {
  Play("Sounds/UI/open");
  auto& opened = static_cast<HudWindow&>(window);
  onUI = GetOnUIType(&opened);
  m_onUICoundown = 0;
  if (!App::isCoop()) PauseGame(true);
}

void HUD::OnCloseWindow() {
  if (_HeroTabsWindow && !m_onHeroTabSwitch && !OpenTab()) _HeroTabsWindow->CloseWindow();
  if (const HudWindow* below = topWindow()) return GameInput::SetInputTo(InputOf(below->heroID()));

  GameInput::ClearInputState();
  UI::ClearSelection();
  GameInput::SetInputTo(nullptr);
  if (m_onHeroTabSwitch) return;

  Play("Sounds/UI/close");
  m_showTaskArrow = App::game()->difficultyParams().showGuidePointer;
  if (state() == State::Dialog && m_dialogParams) return PauseForDialog();
  PauseGame(false);
  m_onUICoundown = 1;  // the key that closed the window must not reach the hero
}

IInputActions* HUD::InputOf(Text heroID) {
  return GameInput::GetPlayerInput(App::game()->GetLocalHeroIndex(heroID));
}

void HUD::OpenWindow(const Ref<Window>& window, std::string heroID) {
  if (!window) return;
  auto* own = dynamic_cast<HudWindow*>(window.get());
  if (own) own->SetHero(App::game()->GetHero(heroID));
  GameInput::SetInputTo(InputOf(heroID));
  window->OpenWindow();
  if (own && own->hasTab()) ShowHeroTab(*own);
}

void HUD::OpenForFirstHero(const Ref<Window>& window) {
  OpenWindow(window, App::game()->firstHeroID());
}

void HUD::CloseCurrentWindow() {
  if (Window* top = topWindow()) top->CloseWindow();
}

void HUD::SwitchHeroWindow(const Ref<Window>& window) {
  if (!window) return;
  const std::string heroID = topWindow() ? topWindow()->heroID() : App::game()->firstHeroID();
  m_onHeroTabSwitch = true;
  CloseCurrentWindow();
  m_onHeroTabSwitch = false;
  OpenWindow(window, heroID);
}

void HUD::CloseHeroWindows() {
  while (topWindow() && !topWindow()->_ForTheFallen && !IsNotClosableWindow(topWindow())) CloseCurrentWindow();
}

bool HUD::isFriendClosing() const {
  const HudWindow* top = topWindow();
  // Anybody may answer a window that has opened by itself, or use the pause window.
  if (!top || top->_Deliberate || top->_ForTheFallen || IsNotClosableWindow(top)) return false;
  const rt::Devices& devices = rt::Devices::current();
  // A stick can move within its dead zone: that is no press.
  auto isPressed = [](const rt::Controller* device) { return device->pressed() && device->isHeld(); };
  return UI::owner() && UI::owner()->isAway() &&
         (isPressed(&devices.keyboard) || isPressed(&devices.mouse) ||
          std::ranges::any_of(devices.gamepads.connected(), isPressed) ||
          std::ranges::count(devices.fingers(), rt::Finger::Phase::Began, &rt::Finger::phase) > 0);
}

void HUD::UI_OpenInventoryWindow() {
  OpenForFirstHero(_Inventory);
}

void HUD::UI_OpenMaplWindow() {
  OpenForFirstHero(_Map);
}

void HUD::UI_OpenSocialMenu(int index) {
  if (!topWindow()) OpenForFirstHero(index == 1 ? _SocialMenu : index == 2 ? _SocialMenu2 : nullptr);
}

// --- hot-keys

void HUD::ControlWindows() {
  if (GameInput::IsListeningForBindings()) return;
  // Reads the cancel key first, and then no other: cancel and pause may be the same key, and a press that has closed a
  // window's inner page must not close the window, too.
  if (UI::input() && UI::input()->cancel().down() && topWindow()) {
    if (!IsNotClosableWindow(topWindow())) return m_openWindows.CancelTop();
    if (!App::isMaster()) return OpenForFirstHero(_PauseWindow);  // a guest may leave before the host has decided
  }

  const auto& heroes = App::game()->localHeroes();
  for (int i = 0; i < std::ssize(heroes); ++i)
    if (IInputActions* input = GameInput::GetPlayerInput(i); input && ControlWindows(*input, *heroes[i])) return;
}

bool HUD::ControlWindows(IInputActions& input, const gameitem::Hero& hero) {
  return std::ranges::any_of(m_windows, [&](const Ref<HudWindow>& window) {
    const IInputAction* key = window ? input.GetInputAction(window->_Key) : nullptr;
    return key && key->down() && ((hero.alive() && m_hudVisible) || window->_ForTheFallen || window->open()) &&
           ControlWindow(*window, input, hero.instanceID());
  });
}

// The key of an open window closes it. The key of a closed one opens it if no other window is open, or in place of
// another window with a tab.
bool HUD::ControlWindow(HudWindow& window, const IInputActions& input, Text heroID) {
  HudWindow* open = window.open() ? &window : window.hasTab() ? OpenTab() : nullptr;
  if (!open) {
    if (topWindow()) return false;
    OpenWindow(&window, std::string(heroID));
    return true;
  }
  if (&input != UI::input()) return false;
  if (open != &window && m_openWindows.all().size() == 1) SwitchHeroWindow(&window);
  else open->CloseWindow();
  return true;
}

HudWindow* HUD::OpenTab() const {
  auto open =
      std::ranges::find_if(m_windows, [](auto& window) { return window && window->open() && window->hasTab(); });
  return open != m_windows.end() ? open->get() : nullptr;
}

}  // namespace rpg::ui
