/*
 * Checks that subscribing a game object routes event types 1 to 131 to the right handler, once,
 * and that types without a handler stay silent. RecordingGame takes the place of the game and
 * appends the name of whichever handler ran to calls. The test sends one event per type number and
 * compares calls with a table built from the same PLAIN_HANDLERS list that generated the handlers.
 */
#include "game/game_subscriptions.h"

#include "kit/kit.h"

namespace {

using namespace rpg::game;

// The handlers that take the event alone, each with the number of the type that has to reach it.
// clang-format off
#define PLAIN_HANDLERS(X) \
  X(1, OnA2A_Hit) X(2, OnA2A_Dig) X(4, OnA2A_Die) X(5, OnA2AFreeze) X(6, OnA2A_Heal) X(8, OnA2A_ItemUpgraded) \
  X(11, OnA2M_PickItem) X(13, OnA2M_StopInteraction) X(14, OnA2M_NextDialog) X(15, OnA2M_TakeToHand) \
  X(16, OnA2M_TakeToHandFromBackpack) X(18, OnA2M_PlaceFromHand) X(19, OnA2O_ItemEquipped) X(20, OnA2O_ItemDropped) \
  X(21, OnM2A_GameItemAdded) X(22, OnM2A_GameItemDeleted) X(23, OnM2ATransform) X(28, OnM2A_Interacted) \
  X(30, OnM2A_Activate) X(31, OnM2A_Exploded) X(32, OnM2A_Resurrected) X(35, M2A_TaskGot) X(36, M2A_TaskComplete) \
  X(37, M2A_CloseTasks) X(41, M2A_OnSecretFound) X(47, OnM2A_AddQuestItem) X(48, OnM2A_GiveQuestItem) \
  X(49, OnM2A_TakeQuestItem) X(50, OnM2A_AddExperience) X(54, OnM2A_DialogEnd) X(61, M2A_EnemySetImmune) \
  X(68, OnM2M_SetQuestVariable) X(69, OnM2M_QuestAddExperience) X(71, OnM2M_Drop) X(72, OnM2M_Spawn) \
  X(74, OnM2M_StartDialog) X(75, OnM2M_DialogGiveItem) X(76, OnM2M_DialogTakeItem) X(79, OnM2P_ItemPicked) \
  X(80, OnM2P_PutToBackpack) X(81, OnM2P_TakeFromBackpack) X(87, OnM2A_UpdateHeroHead) X(88, OnA2APowerUpArea) \
  X(91, OnS2S_DropFromBackpack) X(92, OnS2S_DropEquipped) X(93, OnS2S_UseHeroPoint) X(94, OnS2S_EquipItem) \
  X(95, OnS2S_EquipFromBackpack) X(96, OnS2S_UnequipItem) X(97, OnS2S_UseItem) X(100, OnS2S_SellItem) \
  X(101, OnS2S_UpgradeItem) X(102, OnS2S_UpgradeHeroSkill) X(103, OnS2S_SetQuickPanelSlot) \
  X(104, OnS2S_SetQuickPanelSkill) X(108, OnS2S_DeathShown) X(116, OnS2S_BuyItem) X(118, OnS2S_SwapBackpackSlots) \
  X(120, OnS2S_SortBackpackSlots)
// clang-format on

class RecordingGame : public rt::Object {
 public:
  std::string calls;

 private:
  // The handlers are private, so this specialisation of SubscribeGame has to be a friend to bind
  // them.
  friend void rpg::game::SubscribeGame<>(RecordingGame&);

#define X(number, name)      \
  void name(const IEvent&) { \
    calls += #name;          \
  }
  PLAIN_HANDLERS(X)
#undef X
  void OnA2M_DropFromHand(std::string actorID, std::string itemLoid) {
    calls += actorID + " drops " + itemLoid;
  }
  void OnA2M_Interact(const IEvent&, bool quest) {
    calls += quest ? "quest interacts" : "hero interacts";
  }
  void OpenLevel(std::string levelID) {
    calls += "open " + levelID;
  }
  void CompleteLevel(std::string levelID) {
    calls += "complete " + levelID;
  }
  // Points back at the object itself, so OpenLevel and CompleteLevel write to the same calls
  // string when reached through it.
  RecordingGame* gameVariables = this;
};

using GameSubscriptionsTest = kit::PeerTest;

TEST_F(GameSubscriptionsTest, EachTypeReachesItsOperationOnceInEveryScene) {
  std::map<int, std::string> expected = {
      {12, "hero interacts"}, {17, "hero drops it"}, {43, "open it"}, {46, "complete it"}, {65, "quest interacts"}};
// 59 plain handlers and the five entries above make the 64 asserted below; a number listed twice
// would leave fewer. The count has to come before the loop, where operator[] adds empty entries
// for types without a handler.
#define X(number, name) expected[number] = #name;
  PLAIN_HANDLERS(X)
#undef X
  ASSERT_EQ(expected.size(), 64u);

  auto game = std::make_shared<RecordingGame>();
  for (int scene = 0; scene < 2; ++scene) {
    // If subscriptions of the first round survived this, type 1 would record OnA2A_HitOnA2A_Hit in
    // the second.
    GameEvents::Clear();
    SubscribeGame(*game);
    for (int number = 1; number < 132; ++number) {
      GameEvents::SendEvent("hero", TQEventType(number), "it");
      GameEvents::SendAllEvents();
      EXPECT_EQ(std::exchange(game->calls, ""), expected[number]) << number;
    }
  }
  EXPECT_TRUE(log.lines().empty());
}

}  // namespace
