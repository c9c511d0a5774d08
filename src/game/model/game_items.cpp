// Drops and backpacks. The master decides who gets a drop; a backpack is changed only on the peer that plays its hero.

#include "data/game_item_manager.h"
#include "game/drop_manager.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/game_utils.h"
#include "game/hero/promised_item.h"
#include "game/location/bosses.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "game/location/object_makers.h"

namespace rpg::game {

using gameitem::GameItem;
using gameitem::GameItemManager;
using gameitem::Hero;
using location::ILocationObject;

namespace {

constexpr std::string_view kTutorialShieldLoid = "shield";

// An event's record has either the whole item or its id.
std::shared_ptr<GameItem> GetOrCreateItem(const auto& record) {
  return record.gameItem ? record.gameItem : GameItemManager::CreateGameItem(record.itemID);
}

// Gives a new id to an item that another player has owned: he may have given it the id of something that belongs to its
// new owner.
void GiveNewID(const std::shared_ptr<GameItem>& item) {
  if (auto* instance = dynamic_cast<gameitem::GameItemInstance*>(item.get()))
    instance->ReplaseInstanceID(GameItemManager::GenerateInstanceID());
}

// A slot, with a copy of what it held at that time.
struct Stack {
  Hero& hero;
  Hero::BackpackType type;
  int slot;
  Backpack::Slot held;

  bool TakeFrom(const Stack& place) const {
    return held.empty() || hero.TakeFromBackpack(place.type, held.item()->instanceID(), held.amount(), place.slot);
  }
  bool PutInto(const Stack& place) const {
    return held.empty() || hero.PutToBackpack(place.type, held.item(), held.amount(), place.slot);
  }
};

std::optional<Stack> StackAt(Hero& hero, Hero::BackpackType type, int slot) {
  IBackpack* backpack = hero.GetBackpack(type);
  IBackpackSlot* held = backpack ? backpack->GetSlot(slot) : nullptr;
  return held ? std::optional(Stack{hero, type, slot, *held}) : std::nullopt;
}

// Swaps two slots. Taking something out may be refused: a trap or bomb that the hero has requested into his hands stays
// in its slot.
void Exchange(const Stack& first, const Stack& second) {
  if (!first.TakeFrom(first)) return;
  if (!second.TakeFrom(second)) return void(first.PutInto(first));
  if (first.PutInto(second)) {
    if (second.PutInto(first)) return;
    first.TakeFrom(second);
  }
  // If there is no room for one of them, both go back.
  first.PutInto(first);
  second.PutInto(second);
}

}  // namespace

// --- Onto the ground

location::Drop* Game::DropGameItem(const SharedItem& gi, int amount, Position position, DropType dropType,
                                   bool playSound, int dropIndex, Text loid, Position downPos, Position dropDir) {
  if (!onLocation() || !gi) return nullptr;
  const bool isNew = loid.empty();
  const std::string name = isNew && !master() ? location::NewLoidMadeBy(firstHeroID()) : std::string(loid);
  SharedItem marker = GameItemManager::CreateGameItem("locobj_drop");
  // Stores the drop at the place where it will land: a player who joins before it flies loads it from here, and never
  // hears of that place.
  const Position place = downPos.isZero() ? position : downPos;
  ILocationObject* object = m_currentLocation->AddRuntimeObject(marker, place, Rotation::ZERO, nullptr, name);
  if (!object) return nullptr;
  SendS2S_GameItemAdded(object);
  auto* drop = object->behaviorAs<location::Drop>();
  drop->SetDrop(gi, amount, false);
  if (isNew && !master()) m_unconfirmedDrops[object->loid()] = {gi, amount};
  TQEvents::SendS2S_ItemDropped(object->loid(), {.position = position,
                                                 .dropDir = dropDir,
                                                 .downPos = downPos,
                                                 .dropSequenceIndex = std::uint8_t(dropIndex),
                                                 .playSound = playSound,
                                                 .dropType = dropType,
                                                 .sendOther = isNew});
  return drop;
}

// Lets the items of a big drop fly out one after the other, the rarest first. The last one comes after 1.5 seconds, so
// that nobody has left by then.
void Game::OnM2M_Drop(const ev::M2M_Drop& e) {
  // A drop of kMinSortedAmount units or more is sorted; kMaxLaunchSteps: tenths of a second until the last one flies.
  constexpr int kMinSortedAmount = 6, kMaxLaunchSteps = 15;
  if (!hasLocationAuthority()) return;
  std::vector<std::pair<std::string, int>> dropped;
  int total = 0;
  for (auto& [itemID, amount] : m_dropManager->Drop(e->dropID)) {
    dropped.emplace_back(itemID, amount);
    total += amount;
  }
  if (total >= kMinSortedAmount) std::ranges::stable_sort(dropped, {}, &std::pair<std::string, int>::second);
  SharedItem source = m_currentLocation->GetGameItem<GameItem>(e.receiver());
  DropType type = source && source->isChest() ? DropType::Chest : DropType::Other;

  int index = 0;
  for (auto& [itemID, amount] : dropped)
    for (int unit = 0; unit < amount; ++unit)
      DropGameItem(GameItemManager::CreateGameItem(itemID), 1, e->position, type, total > 2,
                   index++ * kMaxLaunchSteps / std::max(total, kMaxLaunchSteps));
}

void Game::OnA2O_ItemDropped(const ev::A2O_ItemDropped& e) {
  if (master() && !onLocation()) return ReturnDropToGuest(e);  // the party is leaving
  SharedItem gi = onLocation() ? GetOrCreateItem(e.data()) : nullptr;
  if (!gi) return;
  using enum TQEvents::ItemDroppedParams::Flags;
  const std::string& loid = e.receiver();
  const DropType type = e->flags & Chest ? DropType::Chest : DropType::Other;
  // Sends the event for a drop that is here already: a late joiner has loaded it, but doesn't know where it lands.
  if (!hasLocationAuthority() && m_currentLocation->GetBehavior<location::Drop>(loid))
    return TQEvents::SendS2S_ItemDropped(loid, {.position = e->position, .downPos = e->downPos, .dropType = type});
  if (loid.empty() || m_currentLocation->Exist(loid) || m_currentLocation->IsDeleted(loid))
    return LogRefusedEvent(e, "not a new loid");
  if (hasLocationAuthority() && !HasRoomForDrop()) return ReturnDropToGuest(e);
  auto* drop =
      DropGameItem(gi, e->amount, e->position, type, e->flags & PlaySound, e->dropSequenceIndex, loid, e->downPos);
  auto isSenders = [&](const SharedHero& hero) { return m_initData.actorOfHero(hero->instanceID()) == e.senderID(); };
  if (drop && e->flags & Gift && m_initData.actorOfHero)
    if (auto dropper = std::ranges::find_if(m_heroes, isSenders); dropper != m_heroes.end())
      drop->meantFor = (*dropper)->instanceID();
}

// Limits how many drops of guests lie about: they are saved, and a location with too many couldn't be. Removes none for
// a new one: under many names, a stranger's litter could push out what friends have left here.
bool Game::HasRoomForDrop() const {
  constexpr std::ptrdiff_t kMaxGuestDrops = 200;
  auto isOfGuest = [](const ILocationObject* object) {
    return object->behaviorAs<location::Drop>() && !location::MakerOf(object->loid()).empty();
  };
  return std::ranges::count_if(m_currentLocation->GetAllLocationObjects(), isOfGuest) < kMaxGuestDrops;
}

void Game::ReturnDropToGuest(const ev::A2O_ItemDropped& e) {
  TQEvents::SendM2P_PutToBackpack(location::MakerOf(e.receiver()),
                                  {Hero::BackpackType::CampChest, e->gameItem, e->itemID, e->amount, true});
  // Also for the other guests: they may have accepted a drop that the master refuses.
  TQEvents::SendM2A_GameItemDeleted(e.receiver());
}

void Game::OnDropSent(Text loid) {
  if (UnconfirmedDrop* drop = m_unconfirmedDrops.Get(loid)) drop->isSent = true;
}

// Call it after leaving a location: what hasn't been sent by then never will be.
void Game::TakeBackUnsentDrops() {
  for (const auto& [loid, drop] : m_unconfirmedDrops)
    if (!drop.isSent) PutToBackpack(firstHeroID(), drop.item, drop.amount);
  m_unconfirmedDrops.EraseIf([](const auto& entry) { return !entry.second.isSent; });
}

void Game::OnS2S_DropFromBackpack(const ev::S2S_DropFromBackpack& e) {
  HeroData* data = FindLocalReceiver(e);
  ITransformation* place = GetHeroTransform(e.receiver());
  if (!data || !place) return;
  std::optional<Stack> stack = StackAt(*data->hero, e->type, e->slot);
  if (!stack || stack->held.empty()) return LogRefusedEvent(e, "nothing in that slot");
  const SharedItem& item = stack->held.item();
  int amount = e->amount < 1 ? stack->held.amount() : e->amount;
  if (!data->hero->TakeFromBackpack(e->type, item->instanceID(), amount, e->slot))
    return LogRefusedEvent(e, "not that many");
  if (auto* drop = DropGameItem(item, amount, place->position, place->rotation.forward(), DropType::HeroDrop))
    drop->thrownBy = e.receiver();
}

// --- Picking up

void Game::OnA2M_PickItem(const ev::A2M_PickItem& e) {
  const std::string &heroID = e.receiver(), &loid = e.data();
  if (!hasLocationAuthority()) return;
  auto* drop = m_currentLocation->GetBehavior<location::Drop>(loid);
  // While its owner is away, only the host can take it: a friend who has lost the connection comes back for it.
  const bool isAnothers = multiplayer() && drop && !drop->meantFor.empty() && drop->meantFor != heroID &&
                          (GetHero(drop->meantFor) || !IsLocalHero(heroID));
  if (!m_currentLocation->GetGameItem<Hero>(heroID) || !drop || !drop->dropItem || drop->dropAmount < 1 || isAnothers)
    return TQEvents::SendM2P_PickItemFailed(heroID, loid);

  SharedItem item = drop->dropItem;
  if (const Text maker = location::MakerOf(loid); !maker.empty() && maker != heroID) GiveNewID(item);
  bool quest = IsQuestItem(item);
  TQEvents::SendM2P_ItemPicked(
      heroID, TQEvents::ItemPickedParams::Create(item, drop->dropAmount, quest || drop->showPickedItem));
  if (quest) {
    if (!AddQuestItem(item->itemID())) return TQEvents::SendM2P_PickItemFailed(heroID, loid);
    TQEvents::SendM2A_AddQuestItem({}, item->itemID());
  }
  TQEvents::SendM2A_ItemPicked(heroID, loid);
  RemoveFromLocation(loid);
  if (m_currentLocationID == tutorialLocationID && loid == kTutorialShieldLoid && IsLocalHero(heroID))
    TQEvents::SendS2S_EquipItem(heroID, item->instanceID());
}

void Game::OnM2P_ItemPicked(const ev::M2P_ItemPicked& e) {
  HeroData* data = FindLocalReceiver(e);
  if (!data) return;
  PutToBackpack(data->heroID, GetOrCreateItem(e.data()), e->amount);
  if (m_currentLocationID == tutorialLocationID && e->gameItem && e->gameItem->asShield())
    data->hero->DropBetterItemFlag();
}

// --- The backpacks

bool Game::PutToBackpack(Text heroID, const SharedItem& gi, int amount, int slotIndex, bool byInteraction) {
  SharedHero hero = GetLocalHero(heroID);
  if (!hero || !gi || amount < 1 || IsQuestItem(gi)) return false;
  if (gi->instance() && hero->Owns(*gi)) GiveNewID(gi);
  if (hero->PutToBackpack(Hero::BackpackType::Backpack, gi, amount, slotIndex, byInteraction)) {
    GameUtils::AddToQuickPanelIfUsable(*hero, *gi);
    return true;
  }
  ITransformation* place = GetHeroTransform(heroID);
  if (!place) {
    hero->PutToCampChest(gi, amount);
    return false;
  }
  auto* drop = DropGameItem(gi, amount, place->position, DropType::HeroDrop);
  if (drop) drop->meantFor = heroID;
  return false;
}

void Game::RecordPotionUsedAtBoss(Text heroID, Text itemID) {
  constexpr float kFightRadius = 18;  // metres
  ITransformation* place = GetHeroTransform(heroID);
  if (place && location::FindLivingBoss(*m_currentLocation, place->position.asVector(), kFightRadius))
    ++m_potionsUsedAtBoss[heroID][itemID];
}

// Every attempt at a boss begins with the same potions: otherwise a player who has to learn the fight would have fewer
// each time. Potions that don't fit go into the camp chest, not onto the ground: the location is saved already, and
// about to be unloaded.
void Game::ReturnPotionsUsedAtBoss() {
  const bool bossStands = onLocation() && location::FindLivingBoss(*m_currentLocation, {}, INFINITY);
  for (const auto& [heroID, potions] : std::exchange(m_potionsUsedAtBoss, {})) {
    const SharedHero hero = GetLocalHero(heroID);
    if (!bossStands || !hero || hero->alive()) continue;
    for (const auto& [itemID, amount] : potions) {
      const SharedItem potion = GameItemManager::CreateGameItem(itemID);
      if (!potion) continue;
      if (hero->PutToBackpack(Hero::BackpackType::Backpack, potion, amount))
        GameUtils::AddToQuickPanelIfUsable(*hero, *potion);
      else hero->PutToBackpack(Hero::BackpackType::CampChest, potion, amount);
    }
  }
}

void Game::OnM2P_PutToBackpack(const ev::M2P_PutToBackpack& e) {
  HeroData* data = FindLocalReceiver(e);
  if (!data) return;
  const SharedItem item = GetOrCreateItem(e.data());
  // From ReturnDropToGuest and ReturnToOwner: what doesn't fit into the backpack must not be dropped again, since it
  // would only come back.
  if (e->type == Hero::BackpackType::CampChest && !data->hero->backpack().CanPut(item, e->amount) &&
      data->hero->PutToCampChest(item, e->amount))
    return;
  PutToBackpack(e.receiver(), item, e->amount, Hero::kAnySlot, e->byInteraction);
}

void Game::OnM2P_TakeFromBackpack(const ev::M2P_TakeFromBackpack& e) {
  HeroData* data = FindLocalReceiver(e);
  if (!data) return;
  const bool offered =
      gameitem::PromisedItem::Take(data->heroID, e->entityID, e->amount) && e->type == Hero::BackpackType::Backpack;
  if (!offered && e.senderID() != 0) return LogRefusedEvent(e, "the player hasn't offered that");
  data->hero->TakeFromBackpack(e->type, e->entityID, e->amount);
}

void Game::OnS2S_UseItem(const ev::S2S_UseItem& e) {
  HeroData* data = FindLocalReceiver(e);
  if (!data || !data->hero->alive()) return;
  if (e->quickPanel) data->hero->UseQuickPanelItem(e->slot);
  else data->hero->UseBackpackItem(e->backpack, e->slot);
}

void Game::OnS2S_SwapBackpackSlots(const ev::S2S_SwapBackpackSlots& e) {
  HeroData* data = FindLocalReceiver(e);
  if (!data) return;
  std::optional<Stack> first = StackAt(*data->hero, e->type1, e->slot1);
  std::optional<Stack> second = StackAt(*data->hero, e->type2, e->slot2);
  if (!first || !second) return LogRefusedEvent(e, "no such slot");

  if (e->type1 == e->type2) return void(data->hero->SwapBackpackSlots(e->type1, e->slot1, e->slot2));

  const IBackpack& backpack = data->hero->backpack();
  HeroData::ItemAmounts before;
  for (const Stack& stack : {*first, *second})
    if (!stack.held.empty()) before[stack.held.item()->instanceID()] = backpack.GetAmount(stack.held.item());
  if (!GameItem::Same(first->held.item(), second->held.item())) Exchange(*first, *second);
  else if (first->TakeFrom(*first) && !first->PutInto(*second)) first->PutInto(*first);
  for (const auto& [entityID, amount] : before) {
    const int moved = backpack.GetAmount(entityID) - amount;
    ExcludeFromLoot(*data, entityID, moved);
    if (moved > 0) GameUtils::AddToQuickPanelIfUsable(*data->hero, *backpack.GetSlot(entityID)->item());
  }
}

void Game::OnS2S_SortBackpackSlots(const ev::S2S_SortBackpackSlots& e) {
  if (HeroData* data = FindLocalReceiver(e)) data->hero->SortBackpack(e->backpackType, e->sortingType);
}

void Game::OnS2S_SetQuickPanelSlot(const ev::S2S_SetQuickPanelItem& e) {
  HeroData* data = FindLocalReceiver(e);
  if (data && !data->hero->SetQuickPanelItem(e->slot, e->enityID)) LogRefusedEvent(e, "no such slot or item");
}

void Game::OnS2S_SetQuickPanelSkill(const ev::S2S_SetQuickPanelSkill& e) {
  HeroData* data = FindLocalReceiver(e);
  if (data && !data->hero->SetQuickSkill(e->skillType, e->slot)) LogRefusedEvent(e, "no such slot or skill");
}

}  // namespace rpg::game
