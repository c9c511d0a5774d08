/*
 * Routes events to the game model through a table that pairs an event type with a small function
 * calling one operation of the model. The loop at the end registers each row together with the
 * model's address. When an event arrives, its function receives the model and the event, and
 * passes on the whole event or just the values that the operation takes. Each event type has one
 * row, so the order of the rows carries no meaning.
 */
#pragma once

#include "game/events/game_events.h"

namespace rpg::game {

// What the game model listens to, and the operation that each event reaches. It subscribes anew for every scene. A
// model whose handlers are private names this function as its friend.
template <class Game>
void SubscribeGame(Game& game) {
// The call is pasted after "me.", so a row can name a member function or reach through a member,
// as the gameVariables rows do. Such a member is looked up when the event arrives, not when
// subscribing. Commas in a call must stay inside its parentheses, or the macro would see a third
// argument. The lambda captures nothing, and being written inside this function it shares the
// function's access to private handlers.
#define ROW(type, call)                                           \
  {                                                               \
    TQEventType::type, [](Game& me, const IEvent& e) { me.call; } \
  }
  // Built at compile time, once for each type of model, and holds no reference to a model. Two
  // event types may share an operation: A2M_Interact and M2M_InteractQuest differ only in the
  // quest flag.
  static constexpr std::pair<TQEventType, GameEvents::EventHandler<Game>> kRows[] = {
      ROW(M2M_Drop, OnM2M_Drop(e)),
      ROW(S2S_DropFromBackpack, OnS2S_DropFromBackpack(e)),
      ROW(S2S_DropEquipped, OnS2S_DropEquipped(e)),
      ROW(M2M_Spawn, OnM2M_Spawn(e)),
      ROW(A2A_Die, OnA2A_Die(e)),
      ROW(S2S_DeathShown, OnS2S_DeathShown(e)),
      ROW(A2M_PickItem, OnA2M_PickItem(e)),
      ROW(M2P_ItemPicked, OnM2P_ItemPicked(e)),
      ROW(S2S_EquipItem, OnS2S_EquipItem(e)),
      ROW(S2S_EquipFromBackpack, OnS2S_EquipFromBackpack(e)),
      ROW(S2S_UnequipItem, OnS2S_UnequipItem(e)),
      ROW(A2O_ItemEquipped, OnA2O_ItemEquipped(e)),
      ROW(S2S_UseItem, OnS2S_UseItem(e)),
      ROW(S2S_BuyItem, OnS2S_BuyItem(e)),
      ROW(S2S_SellItem, OnS2S_SellItem(e)),
      ROW(M2P_PutToBackpack, OnM2P_PutToBackpack(e)),
      ROW(M2P_TakeFromBackpack, OnM2P_TakeFromBackpack(e)),
      ROW(M2A_Resurrected, OnM2A_Resurrected(e)),
      ROW(S2S_UpgradeItem, OnS2S_UpgradeItem(e)),
      ROW(A2A_ItemUpgraded, OnA2A_ItemUpgraded(e)),
      ROW(S2S_SwapBackpackSlots, OnS2S_SwapBackpackSlots(e)),
      ROW(S2S_SortBackpackSlots, OnS2S_SortBackpackSlots(e)),
      ROW(S2S_SetQuickPanelItem, OnS2S_SetQuickPanelSlot(e)),
      ROW(S2S_SetQuickPanelSkill, OnS2S_SetQuickPanelSkill(e)),
      ROW(A2M_TakeToHand, OnA2M_TakeToHand(e)),
      ROW(A2M_TakeToHandFromBackpack, OnA2M_TakeToHandFromBackpack(e)),
      ROW(A2M_DropFromHand, OnA2M_DropFromHand(e.receiver(), e.asString())),
      ROW(A2O_ItemDropped, OnA2O_ItemDropped(e)),
      ROW(A2M_PlaceFromHand, OnA2M_PlaceFromHand(e)),
      ROW(M2A_GameItemAdded, OnM2A_GameItemAdded(e)),
      ROW(M2A_GameItemDeleted, OnM2A_GameItemDeleted(e)),
      ROW(M2A_OpenLocation, gameVariables->OpenLevel(e.asString())),
      ROW(M2A_LocationCompleted, gameVariables->CompleteLevel(e.asString())),
      ROW(M2A_AddExperience, OnM2A_AddExperience(e)),
      ROW(M2M_QuestAddExperience, OnM2M_QuestAddExperience(e)),
      ROW(M2A_UpdateHeroHead, OnM2A_UpdateHeroHead(e)),
      ROW(M2A_AddQuestItem, OnM2A_AddQuestItem(e)),
      ROW(M2A_GiveQuestItem, OnM2A_GiveQuestItem(e)),
      ROW(M2A_TakeQuestItem, OnM2A_TakeQuestItem(e)),
      ROW(M2A_OnSecretFound, M2A_OnSecretFound(e)),
      ROW(M2A_EnemySetImmune, M2A_EnemySetImmune(e)),
      ROW(M2M_StartDialog, OnM2M_StartDialog(e)),
      ROW(A2M_NextDialog, OnA2M_NextDialog(e)),
      ROW(M2A_DialogEnd, OnM2A_DialogEnd(e)),
      ROW(M2M_DialogGiveItem, OnM2M_DialogGiveItem(e)),
      ROW(M2M_DialogTakeItem, OnM2M_DialogTakeItem(e)),
      ROW(M2A_TaskGot, M2A_TaskGot(e)),
      ROW(M2A_TaskComplete, M2A_TaskComplete(e)),
      ROW(M2A_CloseTasks, M2A_CloseTasks(e)),
      ROW(M2M_SetQuestVariable, OnM2M_SetQuestVariable(e)),
      ROW(M2A_Transform, OnM2ATransform(e)),
      ROW(M2A_Activate, OnM2A_Activate(e)),
      ROW(A2A_Heal, OnA2A_Heal(e)),
      ROW(A2A_Hit, OnA2A_Hit(e)),
      ROW(M2A_Exploded, OnM2A_Exploded(e)),
      ROW(A2A_Freeze, OnA2AFreeze(e)),
      ROW(A2A_PowerUpArea, OnA2APowerUpArea(e)),
      ROW(A2M_Interact, OnA2M_Interact(e, /*quest=*/false)),
      ROW(M2M_InteractQuest, OnA2M_Interact(e, /*quest=*/true)),
      ROW(A2M_StopInteraction, OnA2M_StopInteraction(e)),
      ROW(M2A_Interacted, OnM2A_Interacted(e)),
      ROW(S2S_UpgradeHeroSkill, OnS2S_UpgradeHeroSkill(e)),
      ROW(S2S_UseHeroPoint, OnS2S_UseHeroPoint(e)),
      ROW(A2A_Dig, OnA2A_Dig(e)),
  };
#undef ROW
  // The model goes in by address and is not copied, so the handlers act on the caller's own
  // object.
  for (auto [type, handler] : kRows) GameEvents::SubscribeForEvent(type, &game, handler);
}

}  // namespace rpg::game
