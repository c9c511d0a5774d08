
#include "data/game_item.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "kit/kit.h"
#include "kit/sent_events.h"

namespace {

using namespace rpg::game;
using enum TQEventType;

class TQEventsTest : public kit::PeerTest {
 protected:
  kit::SentEvents sent;
};

TEST_F(TQEventsTest, EventNumbersAndRoutesNeverChange) {
  struct Range {
    int first;
    Route route;
    std::string names;
  };
  const Range ranges[] = {
      {0, Route::None, "Invalid"},
      {1, Route::A2A, "Hit Dig HeroSkillUsed Die Freeze Heal Social ItemUpgraded ItemLoosed CustomEvent"},
      {11, Route::A2M,
       "PickItem Interact StopInteraction NextDialog TakeToHand TakeToHandFromBackpack DropFromHand PlaceFromHand"},
      {19, Route::A2O, "ItemEquipped ItemDropped"},
      {21, Route::M2A,
       "GameItemAdded GameItemDeleted Transform OnInteraction InteractionFailed InteractionProgress "
       "AvailableForInteraction Interacted InteractionStopped Activate Exploded Resurrected SMStateSet TaskSetPointer "
       "TaskGot TaskComplete CloseTasks DecorationEvent OnTriggerEnter OnTriggerExit OnSecretFound CompleteAchievement "
       "OpenLocation OnLocationEnter OnLocationExit LocationCompleted AddQuestItem GiveQuestItem TakeQuestItem "
       "AddExperience DialogStart DialogSetSpeech DialogNext DialogEnd DialogAvailable DialogNeedTalk "
       "DialogSetGiveItem TakenToHand DroppedFromHand ItemPicked EnemySetImmune PlayMusic PlayCutscene CustomEvent"},
      {65, Route::M2M,
       "InteractQuest Explode SMSetState SetQuestVariable QuestAddExperience QuestEvent Drop Spawn Spawned StartDialog "
       "DialogGiveItem DialogTakeItem LoadScene"},
      {78, Route::M2P, "PickItemFailed ItemPicked PutToBackpack TakeFromBackpack InHand Freed"},
      {84, Route::M2O, "EnemyPlaySound CustomEvent"},
      {86, Route::None, "LocalServerEvent"},
      {87, Route::M2A, "UpdateHeroHead"},
      {88, Route::A2A, "PowerUpArea"},
      {89, Route::None, "_Last_"},
      {90, Route::S2S,
       "Healed DropFromBackpack DropEquipped UseHeroPoint EquipItem EquipFromBackpack UnequipItem UseItem UsePotion "
       "ItemBought SellItem UpgradeItem UpgradeHeroSkill SetQuickPanelItem SetQuickPanelSkill GameItemAdded "
       "ItemDropped Dead DeathShown Damaged SetTarget BackpackFull ItemPicked ItemEquipped HeroSkillUsed ItemUsed "
       "BuyItem ItemSold SwapBackpackSlots BackpackSlotsSwapped SortBackpackSlots BackpackSlotsSorted OnPutToBackpack "
       "TakenFromBackpack QuickPanelItemSet QuickPanelSkillSet HeroSkillUpgraded HeroPointUsed ExperienceAdded Frozen "
       "ExitLocation CustomEvent"}};
  int number = 0;
  for (const Range& range : ranges) {
    ASSERT_EQ(number, range.first);
    std::istringstream names(range.names);
    for (std::string name; names >> name; ++number) {
      EXPECT_EQ(rt::EnumName(TQEventType(number)).substr(range.route == Route::None ? 0 : 4), name);
      EXPECT_EQ(RouteOf(TQEventType(number)), range.route) << name;
    }
  }
  for (; number < 256; ++number)
    EXPECT_EQ(RouteOf(TQEventType(number)), Route::None)
        << "enter " << rt::EnumName(TQEventType(number)) << " at the end of `ranges`";
}

TEST_F(TQEventsTest, SendFunctionsFillReceiverAndData) {
  enum class Sound { None, Roar = 3 };
  auto place = std::make_shared<Transformation>(Position(1, 2, 3));
  TQEvents::SendA2M_PickItem("hero", "drop");
  TQEvents::SendA2M_PickItem("", "drop");
  TQEvents::SendM2A_DecorationEvent("quake");
  TQEvents::SendM2A_Exploded("bomb");
  TQEvents::SendM2A_OnSecretFound();
  TQEvents::SendM2A_Activate("door", false);
  TQEvents::SendM2A_Resurrected("hero", 5);
  TQEvents::SendM2A_AddExperience("hero", 5);
  TQEvents::SendA2A_Die("wolf", DamageType::Fall);
  TQEvents::SendA2A_Dig("hero", {1, 2, 3});
  TQEvents::SendM2A_Transform("wolf", place);
  TQEvents::SendM2A_Transform("wolf", nullptr);
  TQEvents::SendM2A_DialogEnd("node", "smith");
  TQEvents::SendM2O_EnemyPlaySound("wolf", Sound::Roar, true);
  TQEvents::SendM2O_EnemyPlaySound("wolf", Sound::Roar, false);
  TQEvents::S2S_SendFrozen("wolf", 2);
  const std::tuple<TQEventType, std::string, rt::Value> expected[] = {
      {A2M_PickItem, "hero", "drop"},      {A2M_PickItem, "", "drop"},
      {M2A_DecorationEvent, "", "quake"},  {M2A_Exploded, "bomb", nullptr},
      {M2A_OnSecretFound, "", nullptr},    {M2A_Activate, "door", false},
      {M2A_Resurrected, "hero", 5.0f},     {M2A_AddExperience, "hero", 5},
      {A2A_Die, "wolf", DamageType::Fall}, {A2A_Dig, "hero", Position(1, 2, 3)},
      {M2A_Transform, "wolf", place},      {M2A_Transform, "wolf", nullptr},
      {M2A_DialogEnd, "smith", "node"},    {M2O_EnemyPlaySound, "wolf", -3},
      {M2O_EnemyPlaySound, "wolf", 3},     {S2S_Frozen, "wolf", 2.0f}};
  ASSERT_EQ(sent.size(), std::size(expected));
  for (std::size_t i = 0; i < sent.size(); ++i)
    EXPECT_TRUE(std::tuple(sent[i].eventType(), sent[i].receiver(), sent[i].data()) == expected[i]) << i;

  TQEvents::SendM2A_Transform("wolf", *place);
  place->position = {};
  EXPECT_EQ(sent.back().As<Transformation>()->position, Position(1, 2, 3));
}

TEST_F(TQEventsTest, SubscribersShareOneCopyOfEventData) {
  kit::SentEvents second;
  TQEvents::SendA2A_Heal("hero", {.value = 5});
  ASSERT_EQ(second.types(), std::vector{A2A_Heal});
  EXPECT_EQ(second[0].As<TQEvents::HealParam>()->value, 5);
  EXPECT_EQ(second[0].As<TQEvents::HealParam>(), sent.at(0).As<TQEvents::HealParam>());
}

TEST_F(TQEventsTest, CustomEventDataCanBeReadAsItsBaseClass) {
  TQEvents::SendM2A_CustomEvent("trap", "trap_on");
  TQEvents::SendM2O_CustomEvent("train", TQEvents::CustomEventIntParams{{"state"}, 3});
  EXPECT_EQ(sent.at(0).As<TQEvents::CustomEventParams>()->eventName, "trap_on");
  EXPECT_FALSE(sent.at(0).GetIf<TQEvents::CustomEventIntParams>());
  EXPECT_EQ(sent.at(1).As<TQEvents::CustomEventParams>()->eventName, "state");
  EXPECT_EQ(sent.at(1).As<TQEvents::CustomEventIntParams>()->param, 3);
  EXPECT_FALSE(sent.at(1).GetIf<TQEvents::CustomEventStringParams>());
}

TEST_F(TQEventsTest, NewObjectWithoutSavedStateIsSentById) {
  using Kind = rpg::gameitem::GameItem::Type;
  struct Thing : rpg::gameitem::GameItem {
    Thing(Kind kind, bool hasState) : GameItem("thing"), kind(kind), hasState(hasState) {}
    Kind gameItemType() const override { return kind; }
    bool needSave() const override { return hasState; }
    Kind kind;
    bool hasState;
  };
  const Transformation place(rt::Vec3{1, 2, 3}, rt::Quat::Euler(20, -90, 10));
  for (auto [kind, hasState, itemID, hero, whole] : {std::tuple(Kind::Enemy, false, "thing", false, false),
                                                     {Kind::Hero, false, "thing", false, false},
                                                     {Kind::Hero, true, "", true, false},
                                                     {Kind::Weapon, true, "", false, true}}) {
    auto thing = std::make_shared<Thing>(kind, hasState);
    auto p = TQEvents::GameItemAddedParams::Create(thing, "loid", place);
    EXPECT_EQ(std::tuple(p.itemID, p.hero, p.gameItem == thing), std::tuple(itemID, hero, whole));
    EXPECT_EQ(std::tie(p.loid, p.position), std::tuple("loid", Position(1, 2, 3)));
    EXPECT_NEAR(p.angle, 270, 0.001);
    Rotation r = p.rotation();
    EXPECT_EQ(std::pair(r.x, r.z), std::pair(0.0f, 0.0f));
    EXPECT_NEAR(r.y, 0.70711, 0.0001);
    EXPECT_NEAR(r.w, -0.70711, 0.0001);
  }
}

TEST_F(TQEventsTest, SpeechTellsWhetherHeroSpeaks) {
  TQEvents::DialogSpeechParams speech("hero", "hello", "node", true);
  EXPECT_EQ(std::tie(speech.text, speech.senderID, speech.branch, speech.experienceID),
            std::tuple("hello", "node", true, ""));
  EXPECT_TRUE(speech.actorHero());
  EXPECT_FALSE(TQEvents::DialogSpeechParams().actorHero());
}

}  // namespace
