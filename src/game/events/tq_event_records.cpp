/*
 * Describes the fields of each event record to the reflection system and builds the records that
 * can carry an item. Each RECORD row expands to one named entry per field, and the network form
 * works from these names, types and offsets. The Create functions fill the plain fields first,
 * then let SetGameItemParameter choose between the whole item and its id. Only a newly added hero
 * skips that choice.
 */
#include "game/events/tq_event_records.h"

#include "data/game_item.h"

// clang-format off
#define WIRE(first, ...) .wire(#first, &RtSelf::first) __VA_OPT__(WIRE_AGAIN RT_PARENS (__VA_ARGS__))
// WIRE can't expand itself directly, because the preprocessor blocks a macro inside its own
// expansion. WIRE_AGAIN stays apart from its parentheses until the next scan, and RT_EXPAND
// supplies the scans. Thus RECORD(HealParam, value, healer) yields .wire("value",
// &RtSelf::value).wire("healer", &RtSelf::healer).
#define WIRE_AGAIN() WIRE
#define RECORD(C, ...) RT_DESCRIBE_NESTED(rpg::game::TQEvents, C) { type RT_EXPAND(WIRE(__VA_ARGS__)); }

// Each record with its own fields. The classes' tokens and the order on the wire are derived from these names.
RECORD(PutToBackpackParams, type, gameItem, itemID, amount, byInteraction)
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
RECORD(ItemBoughtParams, entityID, gameItem, amount)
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
RECORD(GameItemAddedParams, itemID, hero, gameItem, loid, position, angle)
RECORD(ItemPickedParams, itemID, gameItem, amount, showPickedItem)
RECORD(DropParams, dropID, position)
RECORD(DropItemParams, position, dropDir, downPos, dropSequenceIndex, playSound, dropType, sendOther)
RECORD(ItemDroppedParams, itemID, gameItem, amount, position, downPos, dropSequenceIndex, flags)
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

// Overwrites both outputs, so nothing is left from an earlier item. An item "apple" without
// needSave() gives pitemID "apple" and a null pgi; one with needSave() gives an empty id and the
// item itself; a null item leaves both empty.
void TQEvents::SetGameItemParameter(const SharedItem& gi, SharedItem& pgi, std::string& pitemID) {
  bool whole = gi && gi->needSave();
  pitemID = gi && !whole ? gi->itemID() : "";
  // Shares the caller's item; no copy is made here.
  pgi = whole ? gi : nullptr;
}

auto TQEvents::PutToBackpackParams::Create(BackpackType type, const SharedItem& gameItem, int amount,
                                           bool byInteraction) -> PutToBackpackParams {
  // The initializers skip gameItem and itemID, which keep their empty defaults until the next line
  // sets one of them.
  PutToBackpackParams p{.type = type, .amount = amount, .byInteraction = byInteraction};
  SetGameItemParameter(gameItem, p.gameItem, p.itemID);
  return p;
}

auto TQEvents::ItemPickedParams::Create(const SharedItem& gi, int amount, bool showPickedItem) -> ItemPickedParams {
  ItemPickedParams p{.amount = amount, .showPickedItem = showPickedItem};
  SetGameItemParameter(gi, p.gameItem, p.itemID);
  return p;
}

auto TQEvents::ItemBoughtParams::Create(const SharedItem& gi, int amount) -> ItemBoughtParams {
  ItemBoughtParams p{.amount = amount};
  // This record has no itemID field: entityID takes the id, and stays empty when the whole item is
  // carried.
  SetGameItemParameter(gi, p.gameItem, p.entityID);
  return p;
}

auto TQEvents::GameItemAddedParams::Create(const SharedItem& gi, std::string_view loid, ITransformation& t)
    -> GameItemAddedParams {
  // Only the rotation's y angle is kept; any tilt about the other two axes is lost.
  GameItemAddedParams p{
      .loid = std::string(loid), .position = t.position, .angle = t.rotation.asQuaternion().EulerAngles().y};
  // A hero for which needSave() is false doesn't count here and is sent by its item id.
  p.hero = gi && gi->needSave() && gi->gameItemType() == gameitem::GameItem::Type::Hero;
  // For a hero, both item fields stay empty and the flag alone tells the receiver. ReadItem throws
  // on a hero in an item field.
  if (!p.hero) SetGameItemParameter(gi, p.gameItem, p.itemID);
  return p;
}

Rotation TQEvents::GameItemAddedParams::rotation() const {
  // The angle is stored in degrees but FromEuler is given radians: 90 becomes about 1.571.
  return Rotation::FromEuler(0, angle * rt::kToRadians, 0);
}

}  // namespace rpg::game
