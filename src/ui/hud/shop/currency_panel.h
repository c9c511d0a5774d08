#pragma once

#include "foundation/math.h"
#include "runtime/scene/component.h"

namespace rt {
class Animator;
class ParticleSystem;
class Rect;
class Text;
}  // namespace rt

namespace vald::utils {
class ParticlesUpdater;
}

namespace rpg::gameitem {
class Hero;
}

namespace rpg::ui {

// The shop's counters for coins, crystals, wood and stone. They rise when the flying icons arrive.
class CurrencyPanel : public rt::Component {
  RT_CLASS(CurrencyPanel, rt::Component)
 public:
  static constexpr int kCurrencyCount = 4;

  struct Currency {
    RT_STRUCT(Currency)
    rt::Ref<rt::Rect> _FlyPoint;
    rt::Ref<rt::Text> _Counter;       // this and the following ones may be missing
    rt::Ref<rt::Animator> _Animator;  // has the trigger "play"
    rt::Ref<rt::ParticleSystem> _Particles;
    rt::Ref<vald::utils::ParticlesUpdater> _ParticlesUpdater;

    vald::math::LerpFloat value;
    int currentValue = 0;  // the number that the text shows
  };
  Currency _SC, _HC, _R1, _R2;

  static int IndexOf(std::string_view currencyID);  // in the order of the members above; -1 for any other item

  // Adds `amount` over `duration` seconds.
  void UpdateCurrency(std::string_view currencyID, int amount, float duration);
  void ForceUpdatePanel_Backpack(const gameitem::Hero& hero);  // at once
  void UpdateValues(float dt);
  rt::Vec3 GetCurrencyPos(std::string_view currencyID);

  void OnCreate() override;
  void OnUpdate() override;

 private:
  std::array<Currency*, kCurrencyCount> all() { return {&_SC, &_HC, &_R1, &_R2}; }
  Currency* Find(std::string_view currencyID);
};

}  // namespace rpg::ui
