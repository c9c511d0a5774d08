#pragma once

#include <string>

#include "ui/hud/hud_window.h"

namespace rt {
class Animator;
class Button;
class Image;
}  // namespace rt

// Emotes. Each entry sends one event to all peers, and closes its menu.
namespace rpg::ui {

class SocialMenuBase : public HudWindow {
  RT_CLASS(SocialMenuBase, HudWindow)
 public:
  std::string heroID;  // the hero who shows the emote

  void SetHero(std::shared_ptr<gameitem::Hero> hero) override;
  void UI_NeedItem(std::string itemID);
  void UI_Gesture(std::string gesture);
  void UI_Kick() { UI_Gesture("kick"); }
};

class SocialMenuSimple_Item : public rt::Component {
  RT_CLASS(SocialMenuSimple_Item, rt::Component)
 public:
  rt::Ref<rt::Button> _Button;

  rt::Button* selectable() const { return _Button.get(); }
  void Invoke();
};

// A ring of entries, clockwise from the top. The stick selects the one that it points at.
class SocialMenuSimple : public SocialMenuBase {
  RT_CLASS(SocialMenuSimple, SocialMenuBase)
 public:
  rt::Ref<rt::SceneObject> _Items;
  bool _UseScrollForNavigation = false;  // uses the scroll stick
  rt::Ref<rt::Image> _HeroIcon;

  void UI_Emoji(std::string emoji);
  void Invoke();  // the selected entry
  void ManualUpdate(float dt) override;

 private:
  void OnCreateWindow() override;
  void OnOpenWindow() override;
  void AfterOpenWindow() override;
  void OnCloseWindow() override { m_current = nullptr; }

  std::vector<rt::Ref<SocialMenuSimple_Item>> m_items;
  rt::Ref<SocialMenuSimple_Item> m_current;
};

// The same entries in sub-menus. Each sub-menu is an animator with the triggers "on" and "off".
class SocialMenu : public SocialMenuBase {
  RT_CLASS(SocialMenu, SocialMenuBase)
 public:
  void UI_ShowSubmenu(rt::Ref<rt::Animator> animator);
  void UI_HideSubmenu();

 private:
  void OnCloseWindow() override { UI_HideSubmenu(); }

  rt::Ref<rt::Animator> m_currentSubmenu;
};

}  // namespace rpg::ui
