#include "ui/hud/shop/currency_panel.h"

#include "engine/effects/particles.h"
#include "foundation/game_time.h"
#include "game/hero/hero.h"
#include "runtime/anim/animator.h"
#include "runtime/render/particle_system.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"
#include "services/shop.h"

RT_DESCRIBE_NESTED(rpg::ui::CurrencyPanel, Currency) {
  RT_EDITOR(_FlyPoint, _Counter, _Animator, _Particles, _ParticlesUpdater);
}

RT_DESCRIBE(rpg::ui::CurrencyPanel) {
  RT_EDITOR(_SC, _HC, _R1, _R2);
}

namespace rpg::ui {

namespace {

constexpr std::string_view kCurrencyIDs[] = {Shop::CURRENCY_SC_ID, Shop::CURRENCY_HC_ID, Shop::CURRENCY_R1_ID,
                                             Shop::CURRENCY_R2_ID};

}  // namespace

int CurrencyPanel::IndexOf(std::string_view currencyID) {
  auto found = std::ranges::find(kCurrencyIDs, currencyID);
  return found == std::end(kCurrencyIDs) ? -1 : int(found - kCurrencyIDs);
}

CurrencyPanel::Currency* CurrencyPanel::Find(std::string_view currencyID) {
  int index = IndexOf(currencyID);
  return index < 0 ? nullptr : all()[index];
}

void CurrencyPanel::UpdateCurrency(std::string_view currencyID, int amount, float duration) {
  Currency* currency = Find(currencyID);
  if (!currency) return;
  currency->value.AdvanceTo(float(amount), duration);
  if (currency->_Animator) currency->_Animator->SetTrigger("play");
  if (currency->_Particles) currency->_Particles->Play();
  else if (currency->_ParticlesUpdater) currency->_ParticlesUpdater->Play();
}

void CurrencyPanel::ForceUpdatePanel_Backpack(const gameitem::Hero& hero) {
  for (int i = 0; i < kCurrencyCount; ++i) all()[i]->value.SetValue(float(hero.backpack().GetAmount(kCurrencyIDs[i])));
}

rt::Vec3 CurrencyPanel::GetCurrencyPos(std::string_view currencyID) {
  Currency* currency = Find(currencyID);
  return currency ? currency->_FlyPoint->position() : rt::Vec3();
}

void CurrencyPanel::OnCreate() {
  for (Currency* currency : all())
    if (currency->_Counter) currency->_Counter->SetText("0");
}

void CurrencyPanel::OnUpdate() {
  UpdateValues(vald::GameTime::realDeltaTime());
}

void CurrencyPanel::UpdateValues(float dt) {
  for (Currency* currency : all()) {
    currency->value.Update(dt);
    int shown = int(std::floor(currency->value.value()));
    if (currency->_Counter && std::exchange(currency->currentValue, shown) != shown)
      currency->_Counter->SetText(std::to_string(shown));
  }
}

}  // namespace rpg::ui
