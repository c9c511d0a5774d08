#include "characters/hero/parts/hero_pickups.h"

#include "characters/hero/parts/hero_parts.h"
#include "data/localization.h"
#include "engine/components/trigger_actions.h"
#include "engine/space/layers.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "net/coop.h"
#include "runtime/physics/collider.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "ui/framework/text_format.h"
#include "world/drops/drop_object.h"

namespace rpg::gameobject {

namespace TQEvents = game::TQEvents;

void HeroPickups::Init() {
  m_hero._PickTriggerActions->object().SetActive(m_parts.isOwned);
  m_hero._PickTriggerActions->onEnterActions.Add(&m_hero, [this](rt::Collider& other) { OnPickTriggerEnter(other); });
  m_hero._PickTriggerActions->onExitActions.Add(&m_hero, [this](rt::Collider& other) {
    std::erase_if(m_dropsInReach, [&](const DropInReach& one) { return one.object == other.Get<DropObject>(); });
  });
}

void HeroPickups::OnPickTriggerEnter(rt::Collider& other) {
  auto* object = other.object().layer() == Layers::drop() ? other.Get<DropObject>() : nullptr;
  auto* drop = object && object->pickable() ? dynamic_cast<location::Drop*>(object->behavior()) : nullptr;
  if (!drop || !drop->dropItem || !m_hero.alive()) return;
  const Coop::IPlayer* owner = App::coop() ? App::coop()->GetPlayer(drop->meantFor) : nullptr;
  if (owner && drop->meantFor != loid())
    return ClientEvents::SendEvent("answer", ui::FormatText(Localization::GetUIText("notif_not_yours"), owner->name));
  if (!drop->meantFor.empty() && !owner && !App::isMaster())
    return ClientEvents::SendEvent("answer", Localization::GetUIText("notif_left_behind"));
  m_dropsInReach.push_back({object});
}

// Picks up the nearest drops first: there may not be room for all. What the hero has thrown out himself stays on the
// ground until he walks up to it and stops, is sent there by a click, or has been away (DropObject::WatchThrower). If
// he has picked up something else on that walk, he came for that, and his own item stays.
void HeroPickups::Update(float dt) {
  constexpr float kBeside = 0.7f, kPause = 0.4f;  // metres, seconds
  const bool isWalking = m_parts.IsIn(State::Move);
  if (isWalking && m_standsFor >= kPause) m_hasPickedOnWalk = false;
  const float stoodFor = std::exchange(m_standsFor, isWalking ? 0 : m_standsFor + dt);
  const bool hasStopped = stoodFor < kPause && m_standsFor >= kPause && !m_hasPickedOnWalk;
  std::ranges::sort(m_dropsInReach, {}, [&](const DropInReach& one) {
    return one.object ? OffsetTo(one.object->transform().position()).Length() : 0;
  });
  std::erase_if(m_dropsInReach, [&](DropInReach& one) {
    const auto* drop = one.object && one.object->pickable() ? one.object->behavior()->asDrop() : nullptr;
    if (!drop) return true;
    const bool stopsAtIt = hasStopped && OffsetTo(one.object->transform().position()).Length() < kBeside;
    if (!m_hero.alive() || (drop->thrownBy == loid() && !stopsAtIt)) return false;
    if (game::Game::IsQuestItem(drop->dropItem) || WillFit(*drop)) return PickUp(*one.object, *drop), true;
    if (!m_hero.backpack().CanPut(drop->dropItem, drop->dropAmount) && !std::exchange(one.reported, true))
      TQEvents::SendS2S_BackpackFull(loid());
    return false;
  });
}

void HeroPickups::PickUp(const DropObject& object, const location::Drop& drop) {
  const bool isShownAsPicked =
      !App::isMaster() && WillFit(drop) && std::ranges::count(m_refusedPicks, object.loid()) == 0;
  m_hasPickedOnWalk = true;
  m_optimisticPicks.push_back(object.loid());
  TQEvents::SendA2M_PickItem(loid(), object.loid());
  if (isShownAsPicked) TQEvents::SendS2S_ItemPicked(loid(), object.loid());
}

// Whether there is room even if every drop that was requested before needs a slot.
bool HeroPickups::WillFit(const location::Drop& drop) const {
  const game::Backpack& backpack = m_hero.backpack();
  return backpack.CanPut(drop.dropItem, drop.dropAmount) &&
         (backpack.HasItem(drop.dropItem) || std::ssize(m_optimisticPicks) < backpack.GetEmptySlotCount());
}

void HeroPickups::OnPickGranted(const ev::M2A_ItemPicked& e) {
  std::erase(m_optimisticPicks, e.data());
}

void HeroPickups::OnPickFailed(const ev::M2P_PickItemFailed& e) {
  location::Location* location = App::game()->location();
  std::erase(m_optimisticPicks, e.data());
  if (!location || !location->Exist(e.data()) || GameItemObject::GetByLOID(e.data())) return;
  m_refusedPicks.push_back(e.data());
  game::Game::SendS2S_GameItemAdded(location->GetObject(e.data()));
}

void HeroPickups::OnItemPicked(const ev::S2S_ItemPicked&) {
  m_parts.look.Flash({1, 235 / 255.0f, 4 / 255.0f, 1});
}

}  // namespace rpg::gameobject
