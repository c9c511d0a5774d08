/*
 * Runs the prompt over an object, and a progress bar. Each update puts the prompt at its owner's
 * point, raised to keep local heroes in view, and during an interaction switches on the action
 * part, the timer and the needed item's icon. Updates never switch these parts off again:
 * OnFinishInteraction does, and enabling the sign calls it too.
 */
#include "stage/signs.h"

#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "engine/showing.h"
#include "game/game.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "stage/game_item_object.h"

RT_DESCRIBE(rpg::ui::ActionSign) {
  RT_EDITOR(_OnActionObject, _ActionTimer, _ItemObject, _ItemIcon);
  RT_CALL(DoAction);
}

RT_DESCRIBE(rpg::ui::ProgressBar) {
  RT_EDITOR(_Slider, _Image);
}

namespace rpg::ui {

void ActionSign::OnFinishInteraction() {
  Show(_OnActionObject, false);
  Show(_ItemObject, false);
  Show(_ItemIcon, false);
}

void ActionSign::DoAction() {
  // IOwner isn't an rt::Object itself, so the cast goes across to the owner's other base.
  ClientEvents::SendEvent("doAction", rt::Ref(dynamic_cast<rt::Object*>(m_hio.get())));
}

void ActionSign::OnEnable() {
  OnFinishInteraction();
  if (_ActionTimer) _ActionTimer->_Amount = 0;
}

// How much higher a sign must hang so that it hides none of this device's heroes. On the screen, a hero who stands
// behind a thing appears above it.
static float HeightAboveHeroes(rt::Vec3 sign) {
  constexpr float kHeadHeight = 1.9f, kMaxDistanceAside = 0.9f, kMaxDistanceBehind = 2.2f;  // metres
  constexpr float kRisePerMetre = 1.1f;  // how much higher a hero appears for each metre that he stands behind the sign
  float rise = 0;
  for (const auto& hero : App::game()->localHeroes())
    if (const auto* place = App::game()->GetHeroTransform(hero->instanceID())) {
      const rt::Vec3 at = place->position.asVector();
      // Fades the rise out sideways, so that the sign doesn't jump: it is full up to about 0.57 m,
      // 0.6 at 0.7 m, and 0 from 0.9 m.
      const float aside = std::clamp((kMaxDistanceAside - std::abs(at.x - sign.x)) * 3, 0.0f, 1.0f);
      // For a sign at height 1.5 and a hero at height 0 who stands 1 m behind it, the rise is 0 +
      // 1.9 + 1.1 - 1.5 = 1.5. Negative results lose to the initial 0, so a sign is never lowered.
      if (at.z - sign.z < kMaxDistanceBehind)
        rise = std::max(rise, aside * (at.y + kHeadHeight + (at.z - sign.z) * kRisePerMetre - sign.y));
    }
  return rise;
}

void ActionSign::OnUpdate() {
  // Made transparent but left active, so that updates go on and can show it again after the
  // dialogue.
  if (auto* group = Get<rt::Group>()) group->_Alpha = App::game() && App::game()->onDialog() ? 0 : 1;
  auto* owner = dynamic_cast<gameobject::GameItemObject*>(m_hio.get());
  if (!owner || !owner->initialized() || !App::game()) return;
  const rt::Vec3 point = m_hio->promptPoint();
  transform().SetPosition(point + rt::kUp * HeightAboveHeroes(point));
  if (!m_hio->onInteraction()) return;
  Show(_OnActionObject, true);
  if (_ActionTimer) _ActionTimer->_Amount = m_hio->interactionProgress();

  auto* definition = owner->gameItem() ? owner->gameItem()->asInteractable() : nullptr;
  // An active icon means that an earlier frame has done the rest, so this runs once per
  // interaction.
  if (!_ItemIcon || _ItemIcon->object().activeSelf() || !definition || definition->neededItem().empty()) return;
  Show(_ItemObject, true);
  _ItemIcon->object().SetActive(true);
  // The sprite outlasts the interaction, so a later one doesn't load it again.
  if (_ItemIcon->_Sprite) return;
  if (auto item = gameitem::GameItemManager::CreateGameItem(definition->neededItem()))
    _ItemIcon->_Sprite = item->LoadIcon();
}

void ProgressBar::SetProgress(float progress) {
  float shown = progress > 0 ? std::min(progress, 1.0f) : 0;  // also for 0 / 0, which is no number
  if (_Slider) _Slider->SetValue(shown);
  if (_Image) _Image->_Amount = shown;
}

rt::Rect* ProgressBar::GetUI() const {
  return Get<rt::Rect>();
}

}  // namespace rpg::ui
