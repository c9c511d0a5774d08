#include "ui/hud/players/player.h"
#include "ui/hud/items/quick_panel.h"

#include "data/localization.h"
#include "engine/showing.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/triggers.h"
#include "input/game_input.h"
#include "net/coop.h"
#include "runtime/render/texture.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "stage/game_item_object.h"
#include "stage/object_creator.h"
#include "ui/menus/hero_customisation_textures.h"

RT_DESCRIBE_NESTED(rpg::ui::HUD, Player) {
  RT_EDITOR(_Icon, _Health, _HealthBar, _XPBar, _CoopIndicator, _Name, _HeroLevel, _Score, _DefenceBuff, _AttackBuff,
            _HealthBuff, _SpeedBuff, _NewLevelObject, _BetterItemObject, _DigObject, _DeadObject,
            _ResurrectOnTorchObject, _ScoreObject, _QuickPanel, _ItemFlyPoint);
}

namespace rpg::ui {

using game::PowerUpType;

namespace {

// Whether the value has changed. Stores the new one.
template <class T>
bool UpdateShown(T& shown, const std::type_identity_t<T>& now) {
  return std::exchange(shown, now) != now;
}

void ShowNumber(const rt::Ref<rt::Text>& text, int number) {
  if (text) text->SetText(std::to_string(number));
}

// The text that says how dead heroes are revived on a couch.
std::string_view RevivalHintID(const game::Game& game) {
  if (game.currentLocationSurvival()) return "hud_wake_after_wave";
  if (game.currentLocationCitadel()) return "hud_wake_at_dawn";
  const bool brazier = std::ranges::any_of(
      game.location()->GetAllLocationObjects(),
      [](const location::ILocationObject* object) { return object->behaviorType() == location::BehaviorType::iTorch; });
  return brazier ? "hud_wake_at_torch" : "hud_wake_elsewhere";
}

auto* CoopPlayerOf(const gameitem::Hero& hero) {
  return App::coop() ? App::coop()->GetPlayer(hero.instanceID()) : nullptr;
}

}  // namespace

void HUD::Player::Setup(int index, std::shared_ptr<gameitem::Hero> shown,
                        std::span<const Ref<rt::Sprite>> coopIndicators) {
  game::Game& game = *App::game();
  if (shown != hero) {
    m_currentTreasure = nullptr;
    Show(_DigObject, false);
  }
  hero = std::move(shown);
  local = game.IsLocalHero(hero->instanceID());
  auto* player = CoopPlayerOf(*hero);
  playerIndex = player ? player->coopID : index;
  UpdateIcon();
  for (const auto& panel : {_QuickPanel, gamepadQuickPanel})
    if (panel) panel->SetHero(hero);

  bool badge = player && std::size_t(playerIndex) < coopIndicators.size();
  Show(_Name, player != nullptr);
  Show(_CoopIndicator, badge);
  if (player && _Name) _Name->SetText(player->name);
  if (badge && _CoopIndicator) _CoopIndicator->_Sprite = coopIndicators[playerIndex];

  m_shown = {.level = hero->level(),
             .newLevel = hero->newLevel,
             .betterItem = hero->betterItem,
             .newSkillUpgrade = hero->newSkillUpgrade};
  ShowNumber(_HeroLevel, hero->level());
  ShowNumber(_Score, 0);
  Show(_NewLevelObject, local && (hero->newLevel || hero->newSkillUpgrade));
  Show(_BetterItemObject, local && hero->betterItem);
  Show(_ScoreObject, game.currentLocationSurvival());
  if (_ResurrectOnTorchObject && game.onLocation())
    _ResurrectOnTorchObject->Get<rt::Text>()->SetText(Localization::GetUIText(RevivalHintID(game)));
  ShowDead(false);
  Refresh();
  object().SetActive(true);
}

void HUD::Player::Clear() {
  hero = nullptr;
  object().SetActive(false);
}

void HUD::Player::UpdateIcon() {
  if (hero) _Icon->_Sprite = HeroCustomisationTextures::GetFullSprite(hero->instanceID());
}

bool HUD::Player::Refresh() {
  bool healthChanged = RefreshHealth();
  if (App::game()->currentLocationSurvival() &&
      UpdateShown(m_shown.score, App::game()->GetHeroScore(hero->instanceID())))
    ShowNumber(_Score, m_shown.score);
  if (UpdateShown(m_shown.level, hero->level())) ShowNumber(_HeroLevel, m_shown.level);
  int needed = hero->GetNextLevelExperience();
  if (_XPBar) _XPBar->_Amount = needed > 0 ? std::min(float(hero->levelExperience()) / float(needed), 1.0f) : 1;

  Show(_DefenceBuff, hero->HasPowerUp(PowerUpType::Armor));
  Show(_AttackBuff, hero->HasPowerUp(PowerUpType::Damage));
  Show(_HealthBuff, hero->HasPowerUp(PowerUpType::Heal));
  Show(_SpeedBuff, hero->HasPowerUp(PowerUpType::Speed));
  RefreshBadges();
  if (App::isCouch()) ShowLostGamepad();

  if (m_currentTreasure && m_currentTreasure->digged()) {
    m_currentTreasure = nullptr;
    Show(_DigObject, false);
  }
  return healthChanged;
}

bool HUD::Player::RefreshHealth() {
  auto* remote = local ? nullptr : CoopPlayerOf(*hero);
  auto maxHealth = float(remote ? remote->maxHealth() : hero->maxHealth());
  int health = std::max(remote ? remote->health() : hero->uiHealth(), 0);
  if (_HealthBar->max() != maxHealth) _HealthBar->SetRange(0, maxHealth);
  _HealthBar->SetValue(float(health));
  if (!UpdateShown(m_shown.health, health)) return false;
  ShowNumber(_Health, health);
  if (App::isCouch()) ShowDead(!hero->alive());
  return true;
}

void HUD::Player::RefreshBadges() {
  bool level = UpdateShown(m_shown.newLevel, hero->newLevel),
       skill = UpdateShown(m_shown.newSkillUpgrade, hero->newSkillUpgrade);
  if (level || skill) Show(_NewLevelObject, local && (hero->newLevel || hero->newSkillUpgrade));
  if (UpdateShown(m_shown.betterItem, hero->betterItem)) Show(_BetterItemObject, local && hero->betterItem);
  if (!level || !hero->newLevel) return;
  // Drops the flag of a hero who isn't played here: nobody opens his skills, and his next level wouldn't be noticed.
  if (!local) hero->DropNewLevelFlag();
  if (auto* figure = gameobject::GameItemObject::GetByLOID(hero->instanceID()))
    ObjectCreator::CreateEffect_HeroNewLevel(figure->transform());
}

// Tells a couch player whose gamepad is unplugged, or has run out of power, how to go on (GameInput::Update).
void HUD::Player::ShowLostGamepad() {
  const IInputActions* input = GameInput::GetPlayerInput(playerIndex);
  const bool lost = input && !input->hasKeyboard() && !input->hasJoystick();
  if (!_Name || !UpdateShown(m_shown.gamepadLost, lost)) return;
  _Name->SetText(Localization::GetUIText("hud_press_gamepad"));
  Show(_Name, lost);
}

void HUD::Player::HideBadges() {
  Show(_NewLevelObject, false);
  Show(_BetterItemObject, false);
}

void HUD::Player::ShowDead(bool dead) {
  if (dead) {
    HideBadges();
    Show(_DigObject, false);
  }
  Show(_Health, !dead);
  Show(_DeadObject, dead);
}

void HUD::Player::OnTrigger(Text triggerID, bool inside) {
  if (!local || !App::game()->onLocation()) return;
  auto* treasure = App::game()->location()->GetBehavior<location::Interactable_Treasure>(triggerID);
  if (!treasure || treasure->digged()) return;
  Show(_DigObject, inside);
  m_currentTreasure = inside ? treasure : nullptr;
}

}  // namespace rpg::ui
