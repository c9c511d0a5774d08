// The effects that send a single text, one row each (an X macro). Define QUEST_EFFECT before you include this file.
//
//   QUEST_EFFECT(class, kind, its member, is it sent when the member is empty?, TQEvents::Send...)

// clang-format off
QUEST_EFFECT(CloseTasksNode,          "closeTasksNode",          npcID,         true,  M2A_CloseTasks(nodeID, npcID))
QUEST_EFFECT(CompleteAchievementNode, "completeAchievementNode", achievementID, false, M2A_CompleteAchievement(achievementID))
QUEST_EFFECT(GiveQuestItemNode,       "giveQuestItemNode",       itemID,        false, M2A_GiveQuestItem(nodeID, itemID))
QUEST_EFFECT(TakeQuestItemNode,       "takeQuestItemNode",       itemID,        false, M2A_TakeQuestItem(nodeID, itemID))
QUEST_EFFECT(InteractionNode,         "interactionNode",         objectID,      false, M2M_InteractQuest(nodeID, objectID))
QUEST_EFFECT(LoadSceneNode,           "loadSceneNode",           sceneName,     false, M2M_LoadScene(nodeID, sceneName))
QUEST_EFFECT(OpenLevelNode,           "openLevelNode",           levelID,       false, M2A_OpenLocation(nodeID, levelID))
QUEST_EFFECT(PlayCutsceneNode,        "playCutsceneNode",        cutscene,      false, M2A_PlayCutscene(nodeID, cutscene))
QUEST_EFFECT(PlayMusicNode,           "playMusicNode",           music,         false, M2A_PlayMusic(nodeID, music))
QUEST_EFFECT(PointerNode,             "pointerNode",             objectID,      true,  M2A_TaskSetPointer(objectID))
QUEST_EFFECT(SendDecorationEventNode, "sendDecorationEventNode", eventName,     false, M2A_DecorationEvent(eventName))
// clang-format on

#undef QUEST_EFFECT
