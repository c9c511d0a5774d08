#include "game/events/tq_event_records.h"

#include "game/events/tq_events.h"

// clang-format off
#define WIRE(first, ...) .wire(#first, &RtSelf::first) __VA_OPT__(WIRE_AGAIN RT_PARENS (__VA_ARGS__))
#define WIRE_AGAIN() WIRE
#define RECORD(C, ...) RT_DESCRIBE_NESTED(rpg::game::TQEvents, C) { type RT_EXPAND(WIRE(__VA_ARGS__)); }

// Each record with its own fields. Tokens and the order on the wire are made from this table.
RECORD(PutToBackpackParams, type, itemID, amount, byInteraction)
RECORD(TakeFromBackpackParams, type, entityID, amount)
RECORD(SwapBackpackSlotsParams, type1, slot1, type2, slot2)
RECORD(SortBackpackSlotsParams, backpackType, sortingType)
RECORD(DromFromBackpackParams, type, slot, amount)
RECORD(EquipFromBackpack, slot, equipped)
RECORD(UseItemParams, slot, backpack, quickPanel)
RECORD(TakeToHandFromBackpackParams, type, entityID)
RECORD(SetQuickPanelItemParams, slot, enityID)
RECORD(SetQuickPanelSkillParams, slot, skillType)
RECORD(SendBuyItemParams, entityID, amount)
RECORD(ItemBoughtParams, entityID, amount)
RECORD(SendSellItemParams, entityID, shopName, amount)
RECORD(SendItemSoldParams, entityID, amount)
RECORD(SendUpgradeItemParams, entityID, parameterID)
RECORD(HitParams, target, damageType, damage, pushBackImpulse, targetPointID)
RECORD(DamageParams, attacker, receivedDamage, blockedDamage, damageType, pushBackImpulse, targetPointID)
RECORD(FreezeParams, target, duration)
RECORD(PowerUpAreaParams, type, id, value, enter)
RECORD(HealParam, value, healer)
RECORD(InteractionProgressParams, actorID, progress)
RECORD(PlaceFromHandParams, pos, rot)
RECORD(OnTriggerParam, loid, itemID)
RECORD(GameItemAddedParams, itemID, hero, loid, position, angle)
RECORD(ItemPickedParams, itemID, amount, showPickedItem)
RECORD(DropParams, dropID, position)
RECORD(DropItemParams, position, dropDir, downPos, dropSequenceIndex, playSound, dropType, sendOther)
RECORD(ItemDroppedParams, itemID, amount, position, downPos, dropSequenceIndex, flags)
RECORD(ItemLoosedParams, itemID, amount, sequenceIndex, playSound)
RECORD(SpawnParams, spawnID, heroLevel, position, rotation)
RECORD(SocialParam, itemID, gesture, emoji, kicked, kicker)
RECORD(ExitLocationParam, locationID, enterID, locationComplete)
RECORD(StartDialogParams, heroID, npcID, npcIcon, senderID)
RECORD(DialogAvailableParams, nodeID, available)
RECORD(DialogSpeechParams, actorID, text, senderID, branch, experienceID)
RECORD(DialogSetGiveItemParams, itemID, amount)
RECORD(DialogGiveItemParams, itemID, amount)
RECORD(DialogTakeItemParams, itemID, amount)
RECORD(SetQuestVariableParams, variable, value)
RECORD(CustomEventParams, eventName)
RECORD(CustomEventIntParams, param)
RECORD(CustomEventStringParams, param)
RECORD(ObjectSpawnerDropEvent, loid)
RECORD(ParticlesPlayParams, name, play)
RECORD(PetOwnerParams, owner)
// clang-format on

namespace rpg::game {

Rotation TQEventRecords::GameItemAddedParams::rotation() const {
  return Rotation::FromEuler(0, angle * rt::kToRadians, 0);
}

}  // namespace rpg::game
