// The rate limits and conditions for events from other peers, one row for each event. An event without a row is
// refused.
//
//   GATE_GAME(event, most per second, condition when it is handled)          `e` is the event
//   GATE_COOP(event, most per second, most kilobytes)                        the co-op game's own: coop_events.h
//
// The limits are several times what four players need in a wild fight, or a busy place. When a connection has stalled,
// ten seconds' worth may arrive at once.
#ifndef GATE_GAME
#define GATE_GAME(...)
#endif
#ifndef GATE_COOP
#define GATE_COOP(...)
#endif

// clang-format off
GATE_GAME(A2A_Hit, 100, attackReaches(e->target))
GATE_GAME(A2A_Die, 30, IsDeathPlausible(e.receiver()) || attackReaches(e.receiver()))
GATE_GAME(A2A_Freeze, 30, attackReaches(e->target))
GATE_GAME(A2A_Heal, 100)
GATE_GAME(M2A_Exploded, 30)
GATE_GAME(M2A_Resurrected, 10)
GATE_GAME(M2A_EnemySetImmune, 30)
GATE_GAME(M2O_EnemyPlaySound, 100)
GATE_GAME(A2A_PowerUpArea, 30)

GATE_GAME(A2A_Dig, 3, handsReachTo(e.data()))
GATE_GAME(A2A_HeroSkillUsed, 3)
GATE_GAME(A2A_Social, 2)
GATE_GAME(M2A_AddExperience, 30)
GATE_GAME(M2A_UpdateHeroHead, 10)

GATE_GAME(A2A_ItemUpgraded, 3)
GATE_GAME(A2A_ItemLoosed, 10)
GATE_GAME(A2M_PickItem, 30, handsReach(e.data()))
GATE_GAME(A2O_ItemEquipped, 5)
GATE_GAME(A2O_ItemDropped, 30, handsReachTo(e->position) && handsReachTo(e->downPos) && (App::isMaster() || HasRoom()))
GATE_GAME(M2A_ItemPicked, 100)
GATE_GAME(M2P_PickItemFailed, 100)
GATE_GAME(M2P_ItemPicked, 30)
GATE_GAME(M2P_PutToBackpack, 10)
GATE_GAME(M2P_TakeFromBackpack, 10)

GATE_GAME(A2M_NextDialog, 5)
GATE_GAME(M2A_TaskSetPointer, 10)
GATE_GAME(M2A_TaskGot, 10)
GATE_GAME(M2A_TaskComplete, 10)
GATE_GAME(M2A_CloseTasks, 10)
GATE_GAME(M2A_DecorationEvent, 10)
GATE_GAME(M2A_OnSecretFound, 10)
GATE_GAME(M2A_CompleteAchievement, 10)
GATE_GAME(M2A_OpenLocation, 10, App::IsSceneNameValid(e.data()))
GATE_GAME(M2A_OnLocationEnter, 10)
GATE_GAME(M2A_OnLocationExit, 10)
GATE_GAME(M2A_LocationCompleted, 10, App::IsSceneNameValid(e.data()))
GATE_GAME(M2A_AddQuestItem, 10)
GATE_GAME(M2A_GiveQuestItem, 10)
GATE_GAME(M2A_TakeQuestItem, 10)
GATE_GAME(M2A_DialogStart, 10)
GATE_GAME(M2A_DialogSetSpeech, 30)
GATE_GAME(M2A_DialogNext, 10)
GATE_GAME(M2A_DialogEnd, 10)
GATE_GAME(M2A_DialogAvailable, 10)
GATE_GAME(M2A_DialogNeedTalk, 30)
GATE_GAME(M2A_DialogSetGiveItem, 10)
GATE_GAME(M2A_PlayMusic, 10)
GATE_GAME(M2A_PlayCutscene, 10)

GATE_GAME(A2M_Interact, 5, handsReach(e.data()))
GATE_GAME(A2M_StopInteraction, 5)
GATE_GAME(A2M_TakeToHand, 5, handsReach(e.data()))
GATE_GAME(A2M_TakeToHandFromBackpack, 3)
GATE_GAME(A2M_DropFromHand, 10)
GATE_GAME(A2M_PlaceFromHand, 3, handsReachTo(e->pos))
GATE_GAME(M2A_GameItemAdded, 30, HasRoom() && !IsOvercrowded(e->position))
GATE_GAME(M2A_GameItemDeleted, 100)
GATE_GAME(M2A_Transform, 30)
GATE_GAME(M2A_OnInteraction, 10)
GATE_GAME(M2A_InteractionFailed, 10)
GATE_GAME(M2A_InteractionProgress, 1000)
GATE_GAME(M2A_AvailableForInteraction, 30)
GATE_GAME(M2A_Interacted, 10)
GATE_GAME(M2A_InteractionStopped, 10)
GATE_GAME(M2A_Activate, 30)
GATE_GAME(M2A_SMStateSet, 100)
GATE_GAME(M2A_OnTriggerEnter, 30)
GATE_GAME(M2A_OnTriggerExit, 30)
GATE_GAME(M2A_TakenToHand, 10)
GATE_GAME(M2A_DroppedFromHand, 10)
GATE_GAME(M2P_InHand, 10)
GATE_GAME(M2P_Freed, 10)

GATE_GAME(A2A_CustomEvent, 30)  // every peer sends this when it sees somebody step into a trap
GATE_GAME(M2A_CustomEvent, 100)
GATE_GAME(M2O_CustomEvent, 100)

GATE_COOP(Connect, 1, 64)  // several times the size of a hero with full bags
GATE_COOP(LoadGame, 1, 1024)
GATE_COOP(SetGameVariables, 3, 1024)
GATE_COOP(LoadLevel, 1, 8192)
GATE_COOP(LoadScene, 1, 1)
GATE_COOP(AddHero, 3, 100)
GATE_COOP(SetNetViewIDs, 30, 1024)
GATE_COOP(ReadyToPlay, 3, 1)
GATE_COOP(AgreeToExit, 10, 1)
GATE_COOP(PlayerParams, 100, 64)
GATE_COOP(CreateGameObject, 100, 1)
GATE_COOP(DestroyGameObject, 100, 1)
GATE_COOP(GameObjectMessage, 100, 1)
GATE_COOP(Map_GetHeroPos, 10, 1)
GATE_COOP(Map_SetHeroPos, 10, 1)
GATE_COOP(Map_SetFocusedLevel, 10, 1)
GATE_COOP(Map_OpenTreasure, 10, 1)
GATE_COOP(Map_LoadEncounter, 1, 1)
GATE_COOP(AnimatorState, 300, 1)
GATE_COOP(OnUI, 10, 1)
GATE_COOP(PlayerPlatform, 3, 1)
GATE_COOP(Restart, 1, 1)
GATE_COOP(Tasks, 100, 64)
GATE_COOP(Pass, 1, 1)
GATE_COOP(ComeBack, 1, 1)
GATE_COOP(SeenMap, 1, 1024)
GATE_COOP(HeroInUse, 1, 1)
GATE_COOP(Difficulty, 1, 1)
GATE_COOP(Wounds, 3, 64)
GATE_COOP(DropReceived, 30, 1)
GATE_COOP(DropSettled, 30, 1)
// clang-format on

#undef GATE_GAME
#undef GATE_COOP
