#include "stage/auto_banner.h"

#include "data/localization.h"
#include "engine/object_helper.h"
#include "game/game.h"
#include "game/location/behavior.h"
#include "runtime/physics/collider.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "stage/game_item_object.h"
#include "stage/gameplay_base.h"
#include "stage/margin_note.h"

RT_DESCRIBE(rpg::AutoBanner) {
  RT_EDITOR(_UI, _UIPoint);
}

namespace rpg {

using gameobject::GameItemObject;

namespace {

// The hero whose collider this is, or who wears or carries the collider's object; else null.
GameItemObject* HeroOf(const rt::Collider& collider) {
  for (rt::SceneObject* object = &collider.object(); object; object = object->parent()) {
    auto* gio = object->Get<GameItemObject>();
    if (gio && gio->behavior() && gio->behavior()->behaviorType() == location::BehaviorType::Hero) return gio;
  }
  return nullptr;
}

}  // namespace

void AutoBanner::OnStart() {
  if (!_UI || !_UIPoint) return;
  Localization::LocalizeUI(&_UI->object());
  _UI->transform().SetPosition(_UIPoint->position());
  InitWorldUI(*_UI);
}

void AutoBanner::InitWorldUI(rt::Rect& ui) {
  ui.transform().SetForward(rt::kForward);
  GameplayBase::PerformGameAction(this, [this, ui = rt::Ref(&ui)](GameplayBase& gameplay) {
    // Shows the sign at once if a hero is in the trigger already.
    if (gameplay.InitWorldUI(ui.get(), 1)) ui->object().SetActive(m_uiShown && isRunning());
  });
}

void AutoBanner::ShowUI(bool show) {
  m_uiShown = show;
  if (_UI) _UI->object().SetActive(show);
}

void AutoBanner::OnEnable() {
  if (m_uiShown) ShowUI(true);
}

void AutoBanner::OnDisable() {
  if (_UI) _UI->object().SetActive(false);
}

void AutoBanner::OnDestroy() {
  vald::engine::ObjectHelper::Destroy(_UI);
}

// A sign in the world shows to everybody. A note takes room on the screen, so it is only for heroes who are played
// here.
void AutoBanner::OnReadersChanged() {
  auto readers = m_heroes;
  auto* note = _UI ? _UI->Get<MarginNote>() : nullptr;
  if (note) std::erase_if(readers, [](const auto& hero) { return !hero || !App::game()->IsLocalHero(hero->loid()); });
  ShowUI(!readers.empty());
  if (note) note->SetReaders(readers);
}

void AutoBanner::OnTriggerEnter(rt::Collider& other) {
  GameItemObject* hero = HeroOf(other);
  if (!hero) return;
  if (std::ranges::count(m_heroes, hero, &rt::Ref<GameItemObject>::get) == 0) m_heroes.emplace_back(hero);
  OnReadersChanged();
}

void AutoBanner::OnTriggerExit(rt::Collider& other) {
  GameItemObject* hero = HeroOf(other);
  if (!hero) return;
  std::erase(m_heroes, hero);
  OnReadersChanged();
}

// Drops heroes who were destroyed or deactivated inside the trigger: they cause no OnTriggerExit.
void AutoBanner::OnUpdate() {
  auto gone = [](const rt::Ref<GameItemObject>& hero) { return !hero || !hero->object().activeInHierarchy(); };
  if (std::erase_if(m_heroes, gone) > 0) OnReadersChanged();
}

}  // namespace rpg
