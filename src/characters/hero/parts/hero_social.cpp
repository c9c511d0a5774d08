#include "characters/hero/parts/hero_social.h"

#include "characters/hero/hero_signs.h"
#include "characters/hero/parts/hero_parts.h"
#include "data/game_item_manager.h"
#include "engine/effects/auto_effect.h"
#include "engine/object_helper.h"
#include "game/events/heroes.h"
#include "game/game.h"
#include "game/game_utils.h"
#include "input/vibration.h"
#include "net/coop.h"
#include "runtime/core/clock.h"
#include "runtime/render/texture.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "stage/gameplay_base.h"
#include "stage/object_creator.h"
#include "ui/framework/game_helpers.h"

namespace rpg::gameobject {

using vald::engine::ObjectHelper;

namespace {

rt::Sprite* LoadIcon(const std::string& path) {
  return vald::engine::ResourceHelper::Load<rt::Sprite>(path, true);
}

void MoveToWorldCanvas(Hero& hero, rt::Component& sign) {
  GameplayBase::PerformGameAction(
      &hero, [rect = rt::Ref(sign.Get<rt::Rect>())](GameplayBase& gameplay) { gameplay.InitWorldUI(rect.get()); });
}

}  // namespace

void HeroSocial::Init() {
  using Self = HeroSocial;
  m_parts.states.Bind<&Self::Gesture_Enter, &Self::Gesture_Update, &Self::Gesture_Leave>(State::Gesture, this);

  m_heroBuffs = ObjectCreator::CreateHeroBuffs<HeroBuffs>();
  if (!m_heroBuffs) return;
  MoveToWorldCanvas(m_hero, *m_heroBuffs);
  m_heroBuffs->transform().SetPosition(position());
}

void HeroSocial::Update(float dt) {
  WatchWindows();
  UpdateBuffs();
  m_socialSign.Update(dt, position());
  m_coopSign.Update(dt, position());
}

void HeroSocial::DestroySigns() {
  m_socialSign.Destroy();
  m_coopSign.Destroy();
  ObjectHelper::Destroy(m_heroBuffs);
}

void HeroSocial::UpdateBuffs() const {
  if (!m_heroBuffs) return;
  const gameitem::Hero& hero = *m_parts.item;
  m_heroBuffs->SetDefence(hero.HasPowerUp(game::PowerUpType::Armor));
  m_heroBuffs->SetAttack(hero.HasPowerUp(game::PowerUpType::Damage));
  m_heroBuffs->SetHealing(hero.HasPowerUp(game::PowerUpType::Heal));
  m_heroBuffs->SetSpeed(hero.HasPowerUp(game::PowerUpType::Speed));
  m_heroBuffs->transform().SetPosition(position());
}

// --- Windows

void HeroSocial::WatchWindows() {
  Coop* coop = App::coop();
  if (auto* player = coop && !m_parts.isOwned ? coop->GetPlayer(loid()) : nullptr)
    if (std::exchange(m_notOwnedOnUI, player->onUI) != player->onUI) ShowOnUI(player->onUI);

  OnUIType before = std::exchange(m_onUI, App::onUI());
  if (m_onUI == before) return;
  // Updates the indicator, since the pause menu's options can switch it on or off.
  if (before == OnUIType::OnPause) m_parts.look.UpdateCoopIndicator();
  if (!m_parts.isOwned) return;

  if (onUI()) m_parts.idling.StopForWindow();
  if (!coop) return;
  coop->SetOnUI(m_onUI);
  ShowOnUI(m_onUI);
}

void HeroSocial::ShowOnUI(OnUIType onUI) {
  m_socialSign.SetVisible(onUI == OnUIType::None);
  m_coopSign.Hide();
  m_coopSign.ShowSign(m_hero, LoadIcon(GameHelpers::GetOnUIIconPath(onUI)), 1e8f);
}

// --- Emotes

void HeroSocial::OnSocial(const ev::A2A_Social& e) {
  if (e->kicked != 0) {
    constexpr double kKickInterval = 0.8;  // seconds between two kicks, whoever kicks
    constexpr float kMaxKickDistance = 5;  // metres, with room for lag
    const double now = rt::Clock::current().unscaledTime;
    const auto* kicker = App::game()->GetHeroTransform(e->kicker);
    if (!HeroCombat::friendlyKick() || !m_hero.canBeKicked() || now < m_kickedAt + kKickInterval) return;
    if (!kicker || rt::Distance(kicker->position.asVector(), position()) > kMaxKickDistance) return;
    if (e->kicked < 0 || e->kicked > 361) return;
    m_kickedAt = now;
    return OnKicked(rt::Quat::Euler(0, float(e->kicked - 1), 0) * rt::kForward);
  }
  if (auto item = IsSafeFileName(e->itemID) ? gameitem::GameItemManager::CreateGameItem(e->itemID) : nullptr)
    ShowSocial(item->LoadIcon());
  if (IsSafeFileName(e->emoji)) ShowSocial(LoadIcon("Icons/SocialGestures/" + e->emoji));
  Gesture(e->gesture);
}

void HeroSocial::ShowSocial(rt::Sprite* icon) {
  m_socialSign.ShowSign(m_hero, icon, SOCIAL_DURATION);
}

void HeroSocial::OnKicked(rt::Vec3 direction) {
  bool blocked = m_parts.combat.isBlocking() &&
                 game::GameUtils::IsDamageBlocked(m_hero.transform(), game::Position(position() - direction));
  if (blocked) {
    m_parts.life.ShowBlockedHit();
  } else {
    m_parts.look.Flash(m_hero._DamageHighlightColor);
    AutoEffect::Create(m_hero._KickedEffect, &m_hero.transform());
  }
  Vibration::PlayVibration(blocked ? Vibrations::FriendlyKickBlocked : Vibrations::FriendlyKick, loid());
  if (!m_parts.isOwned || onUI()) return;

  float strength = blocked ? 0.1f : 1;
  m_parts.body.AddImpulse(2 * strength, 20 * strength, direction);
  if (m_parts.IsIn(State::PushPull, State::Action, State::Dig, State::Gesture)) m_parts.idling.Idle();
}

// --- Gesture

void HeroSocial::Gesture(std::string_view gesture) {
  rt::NameHash hash = rt::HashName(gesture);
  bool known = m_parts.animation.IsGesture(hash) || hash == AnimationType::kick;
  if (!known || !m_hero.alive()) return;
  m_parts.hands.DropCarriedItem();
  if (!m_parts.isOwned) return;  // a hero of another peer follows the animator there
  m_parts.inputBuffer.BeginGesture();
  m_parts.states.SetState(State::Gesture, GestureParams{hash});
}

void HeroSocial::Gesture_Enter(GestureParams& p) {
  m_parts.look.ShowWeapon(false);
  m_parts.animation.PlayAnim(p.gestureHash);
}

void HeroSocial::Gesture_Update(float, GestureParams& p) {
  if (!m_parts.animation.IsInAnimState(p.gestureHash)) m_parts.idling.Idle();
}

void HeroSocial::Gesture_Leave(GestureParams&) {
  m_parts.look.ShowWeapon(true);
}

// --- Sign

void HeroSocial::Sign::ShowSign(Hero& hero, rt::Sprite* icon, float duration) {
  if (!icon) return;
  if (!m_sign) {
    m_sign = ObjectCreator::CreateHeroSocialSign<ui::HeroSocialSign>();
    if (!m_sign) return;
    MoveToWorldCanvas(hero, *m_sign);
  }
  m_sign->SetIcon(icon);
  m_time = duration;
  SetVisible(true);
  Update(0, hero.transform().position());
}

void HeroSocial::Sign::SetVisible(bool visible) const {
  if (m_sign) m_sign->object().SetActive(visible && m_time > 0);
}

void HeroSocial::Sign::Hide() {
  m_time = 0;
  SetVisible(false);
}

void HeroSocial::Sign::Update(float dt, rt::Vec3 heroPosition) {
  if (!m_sign || m_time <= 0) return;
  m_sign->transform().SetPosition(heroPosition + SOCIAL_SHIFT);
  m_time -= dt;
  if (m_time <= 0) Hide();
}

void HeroSocial::Sign::Destroy() {
  ObjectHelper::Destroy(std::exchange(m_sign, nullptr));
}

}  // namespace rpg::gameobject
