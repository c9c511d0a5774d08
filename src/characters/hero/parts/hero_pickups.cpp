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
    if (m_dropWithoutRoom == &other) m_dropWithoutRoom = nullptr;
  });
}

void HeroPickups::OnPickTriggerEnter(rt::Collider& other) {
  auto* object = other.object().layer() == Layers::drop() ? other.Get<DropObject>() : nullptr;
  auto* drop = object && object->pickable() ? dynamic_cast<location::Drop*>(object->behavior()) : nullptr;
  if (!drop || !drop->dropItem || !m_hero.alive()) return;
  const Coop::IPlayer* owner = App::coop() ? App::coop()->GetPlayer(drop->meantFor) : nullptr;
  if (owner && drop->meantFor != loid())
    return ClientEvents::SendEvent("notification",
                                   ui::FormatText(Localization::GetUIText("notif_not_yours"), owner->name));
  if (!drop->meantFor.empty() && !owner && !App::isMaster())
    return ClientEvents::SendEvent("notification", Localization::GetUIText("notif_left_behind"));
  if (!game::Game::IsQuestItem(drop->dropItem) && !m_hero.backpack().CanPut(drop->dropItem, drop->dropAmount)) {
    m_dropWithoutRoom = &other;
    return TQEvents::SendS2S_BackpackFull(loid());
  }

  TQEvents::SendA2M_PickItem(loid(), object->loid());
  if (App::isMaster() || !WillFit(*drop->dropItem) || std::ranges::count(m_refusedPicks, object->loid()) > 0) return;
  m_optimisticPicks.push_back(object->loid());
  TQEvents::SendS2S_ItemPicked(loid(), object->loid());
}

// Whether there is room even if every drop that was requested before needs a slot.
bool HeroPickups::WillFit(const gameitem::GameItem& item) const {
  bool stacks = !item.instance() && m_hero.backpack().HasItem(item.itemID());
  return stacks || std::ssize(m_optimisticPicks) < m_hero.backpack().GetEmptySlotCount();
}

void HeroPickups::OnPickGranted(const ev::M2A_ItemPicked& e) {
  std::erase(m_optimisticPicks, e.data());
}

void HeroPickups::OnPickFailed(const ev::M2P_PickItemFailed& e) {
  location::Location* location = App::game()->location();
  if (std::erase(m_optimisticPicks, e.data()) == 0 || !location || !location->Exist(e.data())) return;
  m_refusedPicks.push_back(e.data());
  game::Game::SendS2S_GameItemAdded(location->GetObject(e.data()));
}

void HeroPickups::OnTakenFromBackpack(const ev::S2S_TakenFromBackpack&) {
  if (m_dropWithoutRoom && m_hero.backpack().HasEmptySlot())
    OnPickTriggerEnter(*std::exchange(m_dropWithoutRoom, nullptr));
}

void HeroPickups::OnItemPicked(const ev::S2S_ItemPicked&) {
  m_parts.look.Flash({1, 235 / 255.0f, 4 / 255.0f, 1});
}

}  // namespace rpg::gameobject
