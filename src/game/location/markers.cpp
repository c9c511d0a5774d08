#include "game/location/markers.h"

#include "data/game_item_manager.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/things.h"

RT_DESCRIBE(rpg::location::Drop) {
  type.stored("dgi", &Drop::m_storedItem)
      .stored("dgid", &Drop::m_storedItemID)
      .stored("da", &Drop::m_storedAmount)
      .stored("spi", &Drop::showPickedItem)
      .stored("guest", &Drop::formerGuest)
      .stored("for", &Drop::meantFor)
      .stored("by", &Drop::thrownBy)
      .beforeWrite(&Drop::BeforeWrite)
      .afterRead(&Drop::AfterRead);
}
RT_DESCRIBE(rpg::location::Dummy) {}
RT_DESCRIBE(rpg::location::Spawn) {
  type.stored("st", &Spawn::spawnID)
      .stored("s", &Spawn::spawned)
      .stored("sl", &Spawn::spawnedLOID)
      .stored("stt", &Spawn::spawnType);
}

namespace rpg::location {

// --- Drop

void Drop::SetDrop(std::shared_ptr<gameitem::GameItem> item, int amount, bool showPicked) {
  dropItem = std::move(item);
  dropAmount = amount;
  showPickedItem = showPicked;
}

void Drop::BeforeWrite() {
  m_storedItem = dropItem && dropItem->needSave() ? dropItem : nullptr;
  m_storedItemID = dropItem && !m_storedItem ? dropItem->itemID() : "";
  m_storedAmount = dropAmount - 1;
}

void Drop::AfterRead() {
  dropItem = m_storedItem ? m_storedItem : gameitem::GameItemManager::CreateGameItem(m_storedItemID);
  dropAmount = std::min(m_storedAmount, std::numeric_limits<int>::max() - 1) + 1;
}

// --- Spawn

void Spawn::OnInit(ILocationObjectParams*) {
  if (spawnID.empty()) return;
  game::GameEvents::SubscribeForReceiver<&Spawn::OnSpawned>(loid(), this);
  game::GameEvents::Subscribe<&Spawn::OnDead>(this);
}

void Spawn::OnSpawned(const ev::M2M_Spawned& e) {
  spawnedLOID = e.data();
}

void Spawn::OnDead(const ev::S2S_Dead& e) {
  OnObjectGone(e.receiver());
}

void Spawn::OnObjectGone(std::string_view loid) {
  if (spawnedLOID.empty() || loid != spawnedLOID) return;
  spawnedLOID.clear();
  spawned = false;
}

void Spawn::DoSpawn(int heroLevel, game::Position position) {
  SendSpawn(spawnID, heroLevel, position);
  spawned = true;
}

}  // namespace rpg::location
