#pragma once

#include "characters/hero/parts/hero_part.h"
#include "runtime/anim/name_hash.h"
#include "shell/on_ui_type.h"

namespace rpg::ev {
struct A2A_Social;
}

namespace rt {
class Sprite;
}
namespace rpg::ui {
class HeroSocialSign;
}

namespace rpg::gameobject {

class HeroBuffs;

// Emotes: signs over the hero's head, gestures, and how the hero takes a kick.
class HeroSocial : public HeroPart {
 public:
  static constexpr float SOCIAL_DURATION = 10;  // seconds
  static constexpr rt::Vec3 SOCIAL_SHIFT{0, 1.2f, 0};

  using HeroPart::HeroPart;

  void Init();
  void Update(float dt);
  void DestroySigns();

  bool onUI() const { return m_onUI != OnUIType::None; }  // a window is open on this device

  void Gesture(std::string_view gesture);
  void OnSocial(const ev::A2A_Social& e);

 private:
  // A bubble that is created on first use, and shows for a while.
  class Sign {
   public:
    void ShowSign(Hero& hero, rt::Sprite* icon, float duration);
    void SetVisible(bool visible) const;  // the time runs on while it is hidden
    void Hide();
    void Update(float dt, rt::Vec3 heroPosition);
    void Destroy();

   private:
    rt::Ref<ui::HeroSocialSign> m_sign;
    float m_time = 0;  // seconds left
  };
  struct GestureParams {
    rt::NameHash gestureHash = 0;
  };

  void WatchWindows();
  void ShowOnUI(OnUIType onUI);
  void UpdateBuffs() const;
  void ShowSocial(rt::Sprite* icon);
  void OnKicked(rt::Vec3 direction);

  void Gesture_Enter(GestureParams& p);
  void Gesture_Update(float dt, GestureParams& p);
  void Gesture_Leave(GestureParams& p);

  Sign m_socialSign, m_coopSign;
  rt::Ref<HeroBuffs> m_heroBuffs;
  OnUIType m_onUI = OnUIType::None;
  OnUIType m_notOwnedOnUI = OnUIType::None;  // the window that another peer's player has open
  double m_kickedAt = -1;
};

}  // namespace rpg::gameobject
