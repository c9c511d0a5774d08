#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#endif

#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "kit/game_data.h"
#include "kit/kit.h"
#include "kit/party.h"
#include "runtime/core/clock.h"

#include "data/game_item_manager.h"

namespace {

using namespace rpg::game;
namespace ev = rpg::ev;
using Notes = std::vector<std::string>;

struct Door : rt::Object, std::enable_shared_from_this<Door> {
  void OnActivate(const ev::M2A_Activate& e) { notes.push_back(fmt::format("{} {}", e.receiver(), e.data())); }
  void OnHit(const ev::A2A_Hit& e) { notes.push_back(fmt::format("{} from {}", e->target, e.senderID())); }
  void OnDie(const ev::A2A_Die& e) { notes.push_back(fmt::format("{}", e.data())); }
  void OnPotion(const ev::PotionUsed& e) { notes.push_back(e->param); }
  void OnTrap(const ev::TrapOn&) { notes.push_back("snap"); }
  void OnAnything(const IEvent& e) { notes.push_back("other " + e.ToString()); }
  void OnDeleted(const ev::M2A_GameItemDeleted&) {
    std::weak_ptr<Door> me = weak_from_this();
    owner->reset();
    EXPECT_FALSE(me.expired());
  }

  Notes notes;
  std::shared_ptr<Door>* owner = nullptr;
};

class EventHandlersTest : public kit::PeerTest {
 protected:
  kit::Party party{2};
  kit::Party::Member &master = party[0], &joiner = party[1];
  Door door;
};

TEST_F(EventHandlersTest, HandlerReceivesOnlyEventsOfItsParameterType) {
  master.Do([&] { GameEvents::Subscribe<&Door::OnHit, &Door::OnDie, &Door::OnPotion, &Door::OnTrap>(&door); });
  Door gate;
  joiner.Do([&] { GameEvents::SubscribeForReceiver<&Door::OnActivate, &Door::OnAnything>("gate", &gate); });
  master.Do([] {
    TQEvents::SendM2A_Activate("gate", true);
    TQEvents::SendM2A_Activate("elsewhere", true);
    TQEvents::SendM2A_Resurrected("gate", 2.5f);
    TQEvents::SendM2A_CustomEvent("trap", "trap_on");
  });
  joiner.Do([] {
    TQEvents::SendA2A_Hit("hero", {.target = "wolf", .damage = 5});
    TQEvents::SendA2A_Die("hero", DamageType::Fire);
    TQEvents::SendA2A_CustomEvent("hero", TQEvents::CustomEventStringParams{{"potionUsed"}, "item_tea"});
  });
  party.Settle();
  EXPECT_EQ(door.notes, (Notes{"snap", "wolf from 2", "Fire", "item_tea"}));
  EXPECT_EQ(gate.notes, (Notes{"gate true", "other M2A_Resurrected gate 2.5"}));
  EXPECT_EQ(master.TakeEvents().at(4), "< A2A_Hit hero {target=wolf damage=5}");
  EXPECT_EQ(log.errors(), Notes{});
}

TEST_F(EventHandlersTest, HandlerMayDestroyItsSubscriber) {
  auto owned = std::make_shared<Door>();
  owned->owner = &owned;
  master.Do([&] {
    GameEvents::Subscribe<&Door::OnDeleted>(owned.get());
    for (int i = 0; i < 2; ++i) TQEvents::SendM2A_GameItemDeleted("door");
  });
  party.Settle();
  EXPECT_FALSE(owned);
}

TEST_F(EventHandlersTest, MismatchedDataIsRejectedOnArrival) {
  using enum TQEventType;
  for (auto& member : party) member.Do(kit::StartGameData);
  auto hero = joiner.Do([] { return rpg::gameitem::GameItemManager::CreateGameItem("hero_incognito"); });
  ASSERT_TRUE(hero);
  auto pack = [&](auto record) { return PackedRecord::Pack(std::move(record)); };
  const std::pair<TQEventType, rt::Value> kForged[] = {
      {A2A_Dig, "here"},
      {A2M_PickItem, 5},
      {A2A_Die, 2130706432},
      {A2A_Hit, pack(TQEvents::HitParams{.damageType = DamageType(2130706432)})},
      {A2A_PowerUpArea, pack(TQEvents::PowerUpAreaParams{.type = PowerUpType(16)})},
      {A2O_ItemDropped, pack(TQEvents::ItemDroppedParams{.itemID = "item_sc", .amount = -5})},
      {A2O_ItemDropped, pack(TQEvents::ItemDroppedParams{.itemID = "item_sc", .amount = 2'000'000'000})},
      {A2O_ItemDropped, pack(TQEvents::ItemDroppedParams{.itemID = "enemy_wolf", .amount = 1})},
      {A2O_ItemDropped, pack(TQEvents::ItemDroppedParams{.gameItem = hero, .amount = 1})},
      {A2O_ItemDropped, pack(TQEvents::ItemDroppedParams{.itemID = "hero_incognito", .amount = 1})},
      {A2A_CustomEvent, pack(TQEvents::CustomEventParams{"unknown"})},
      {A2A_CustomEvent, pack(TQEvents::CustomEventParams{"potionUsed"})},
      {A2A_CustomEvent, pack(TQEvents::PetOwnerParams{{"owner"}, "me"})},  // only the master says that
  };
  for (auto [type, data] : kForged) {
    // A whole hero isn't even read: the array and its packet fail, with a line each.
    IEvent forged("hero", type, rt::Value(data));
    auto* dropped = forged.GetIf<TQEvents::ItemDroppedParams>();
    std::size_t lines = dropped && dropped->gameItem ? 2 : 1;
    log.Clear();
    master.Do([] { rt::Clock::current().Advance(1); });  // each second, only some refusals are logged
    joiner.Do([&] { joiner.server->SendGameEvent("hero", type, std::move(data)); });
    party.Settle();
    EXPECT_EQ(master.TakeEvents(), Notes{});
    EXPECT_EQ(log.errors().size(), lines) << forged.ToString();
  }
}

TEST_F(EventHandlersTest, EventsThatOthersWouldRejectAreNotSent) {
  joiner.Do([] {
    TQEvents::SendA2A_Hit("hero", {.target = "wolf", .pushBackImpulse = Position().normalized()});
    TQEvents::SendA2A_Dig("hero", {0, INFINITY, 0});
    TQEvents::SendA2A_CustomEvent("hero", "potionUsed");
    TQEvents::SendA2A_CustomEvent("hero", "unknown");
  });
  EXPECT_EQ(joiner.TakeEvents(), Notes{});
  EXPECT_EQ(log.errors().size(), 4u);
  EXPECT_TRUE(log.Has("not sent, a number is not finite: A2A_Dig hero (0 inf 0)"));
}

TEST_F(EventHandlersTest, TraceShowsSentAndDroppedEvents) {
  joiner.Do([] {
    GameEvents::SetTracing(true);
    TQEvents::SendM2A_Activate("gate", true);
    TQEvents::SendS2S_BackpackFull("hero");
  });
  party.Settle();
  for (const char* line : {"M2A_Activate gate true: sent", "M2A_Activate gate true: dropped, only the master sends it",
                           "step=1 S2S_BackpackFull hero: handled by nobody"})
    EXPECT_TRUE(log.Has(line)) << line;
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(EventHandlersTest, AddressSanitizerDetectsEventDataUsedAfterDelivery) {
  static const TQEvents::HealParam* kept;
  GameEvents::SubscribeForReceiver("hero", &door, [](Door&, const IEvent& e) { kept = e.As<TQEvents::HealParam>(); });
  GameEvents::SendEvent("hero", TQEventType::A2A_Heal, PackedRecord::Pack(TQEvents::HealParam{5}));
  GameEvents::SendAllEvents();
  rt::Value next = PackedRecord::Pack(TQEvents::HealParam{7});
  EXPECT_TRUE(__asan_address_is_poisoned(kept));
}
#endif

}  // namespace
