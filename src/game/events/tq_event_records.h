#pragma once

#include "data/geometry.h"
#include "data/kinds.h"

namespace rpg::gameitem {
class GameItem;
}

// Like RT_STRUCT, for a record with a base.
#define TQ_RECORD_FROM(C, BASE)          \
  using RtSelf = C;                      \
  using RtBase = BASE;                   \
  static const ::rt::Type& StaticType(); \
  static void Describe(::rt::ClassBuilder<C>& type);

namespace rpg::game {

// The structured data of events. Every field is sent over the network, in the order of the names: a new record or
// field, or a changed name, needs a new network version.
namespace TQEvents {

using BackpackType = gameitem::HeroKinds::BackpackType;
using BackpackSortingType = gameitem::HeroKinds::BackpackSortingType;
using PointType = gameitem::HeroKinds::PointType;
using SkillType = gameitem::HeroKinds::SkillType;
using SharedItem = std::shared_ptr<gameitem::GameItem>;

// A record holds an item in one of two fields: the whole item if it has a state of its own, otherwise only its item id.
void SetGameItemParameter(const SharedItem& gi, SharedItem& pgi, std::string& pitemID);

// --- Backpack, equipment, quick panel and shop. An `entityID` is an instance id, or the item id where there is none.

struct PutToBackpackParams {
  RT_STRUCT(PutToBackpackParams)
  BackpackType type{};
  SharedItem gameItem;
  std::string itemID;
  int amount = 0;
  bool byInteraction = false;

  static PutToBackpackParams Create(BackpackType type, const SharedItem& gameItem, int amount, bool byInteraction);
};
struct TakeFromBackpackParams {
  RT_STRUCT(TakeFromBackpackParams)
  BackpackType type{};
  std::string entityID;
  int amount = 0;
};
struct SwapBackpackSlotsParams {
  RT_STRUCT(SwapBackpackSlotsParams)
  BackpackType type1{};
  int slot1 = 0;
  BackpackType type2{};
  int slot2 = 0;
};
struct SortBackpackSlotsParams {
  RT_STRUCT(SortBackpackSlotsParams)
  BackpackType backpackType{};
  BackpackSortingType sortingType{};
};
struct DromFromBackpackParams {
  RT_STRUCT(DromFromBackpackParams)
  BackpackType type{};
  int slot = 0;
  int amount = 0;  // below 1: the whole slot
};
struct EquipFromBackpack {
  RT_STRUCT(EquipFromBackpack)
  int slot = 0;
  std::string equipped;  // the weapon, hat or shield that it replaces
};
struct UseItemParams {
  RT_STRUCT(UseItemParams)
  int slot = 0;
  BackpackType backpack{};  // None for a slot of the quick panel
  bool quickPanel = false;
};
struct TakeToHandFromBackpackParams {
  RT_STRUCT(TakeToHandFromBackpackParams)
  BackpackType type{};
  std::string entityID;
};
struct SetQuickPanelItemParams {
  RT_STRUCT(SetQuickPanelItemParams)
  int slot = 0;
  std::string enityID;  // empty: clears the slot
};
struct SetQuickPanelSkillParams {
  RT_STRUCT(SetQuickPanelSkillParams)
  int slot = 0;
  SkillType skillType{};  // None clears the slot
};
struct SendBuyItemParams {
  RT_STRUCT(SendBuyItemParams)
  std::string entityID;
  int amount = 0;
};
struct ItemBoughtParams {
  RT_STRUCT(ItemBoughtParams)
  std::string entityID;  // the item id
  SharedItem gameItem;
  int amount = 0;

  static ItemBoughtParams Create(const SharedItem& gi, int amount);
};
struct SendSellItemParams {
  RT_STRUCT(SendSellItemParams)
  std::string entityID;
  std::string shopName;
  int amount = 0;
};
struct SendItemSoldParams {
  RT_STRUCT(SendItemSoldParams)
  std::string entityID;
  int amount = 0;
};
struct SendUpgradeItemParams {
  RT_STRUCT(SendUpgradeItemParams)
  std::string entityID;
  std::string parameterID;  // the parameter that is upgraded
};

// --- Combat, freezing and power-up areas

struct HitParams {  // the attacker is the event's receiver
  RT_STRUCT(HitParams)
  std::string target;
  DamageType damageType{};
  float damage = 0;  // before the target's defence
  Position pushBackImpulse;
  std::string targetPointID;  // empty: the body
};
struct DamageParams {
  RT_STRUCT(DamageParams)
  std::string attacker;
  float receivedDamage = 0;
  float blockedDamage = 0;
  DamageType damageType{};
  Position pushBackImpulse;
  std::string targetPointID;
};
struct FreezeParams {
  RT_STRUCT(FreezeParams)
  std::string target;
  float duration = 0;  // seconds
};
struct PowerUpAreaParams {
  RT_STRUCT(PowerUpAreaParams)
  PowerUpType type{};
  std::string id;   // the area's id
  float value = 0;  // 0 on leaving
  bool enter = false;
};
struct HealParam {
  RT_STRUCT(HealParam)
  float value = 0;
  std::string healer;  // an object, a potion or a hero; empty for the steady healing of a power-up
};

// --- Interaction, carrying and objects

struct InteractionProgressParams {
  RT_STRUCT(InteractionProgressParams)
  std::string actorID;
  std::uint8_t progress = 0;  // percent
};
struct PlaceFromHandParams {
  RT_STRUCT(PlaceFromHandParams)
  Position pos;
  Rotation rot;
};
struct OnTriggerParam {  // the object that entered or left
  RT_STRUCT(OnTriggerParam)
  std::string loid;
  std::string itemID;
};
struct GameItemAddedParams {
  RT_STRUCT(GameItemAddedParams)
  std::string itemID;
  bool hero = false;  // a hero was added; itemID is empty
  SharedItem gameItem;
  std::string loid;
  Position position;
  float angle = 0;  // about the vertical axis, 0 to 360 degrees: a new object always stands upright

  static GameItemAddedParams Create(const SharedItem& gi, std::string_view loid, ITransformation& t);
  Rotation rotation() const;
};

// --- Drops, picks and lost items

struct ItemPickedParams {
  RT_STRUCT(ItemPickedParams)
  std::string itemID;
  SharedItem gameItem;
  int amount = 0;
  bool showPickedItem = false;

  static ItemPickedParams Create(const SharedItem& gi, int amount, bool showPickedItem);
};
struct DropParams {
  RT_STRUCT(DropParams)
  std::string dropID;
  Position position;
};
struct DropItemParams {
  RT_STRUCT(DropItemParams)
  enum class DropType { HeroDrop, Chest, Other };
  RT_NESTED_ENUM(DropType, HeroDrop, Chest, Other)

  Position position;
  Position dropDir;
  Position downPos;                    // where the item lands
  std::uint8_t dropSequenceIndex = 0;  // each step delays the throw by 0.1 s
  bool playSound = false;
  DropType dropType{};
  bool sendOther = false;  // created on this peer, so the others must be notified
};
struct ItemDroppedParams {
  RT_STRUCT(ItemDroppedParams)
  enum Flags : std::uint8_t { PlaySound = 1, Chest = 2, Gift = 4 };  // Gift: only the sender's hero may take it

  std::string itemID;
  SharedItem gameItem;
  int amount = 0;
  Position position;
  Position downPos;
  std::uint8_t dropSequenceIndex = 0;
  std::uint8_t flags = 0;
};
struct ItemLoosedParams {  // items that a dying hero loses
  RT_STRUCT(ItemLoosedParams)
  std::string itemID;
  int amount = 0;
  std::uint8_t sequenceIndex = 0;
  bool playSound = false;
};

// --- Spawning, social actions and exits

struct SpawnParams {
  RT_STRUCT(SpawnParams)
  std::string spawnID;
  int heroLevel = 0;  // -1 when none applies
  Position position;
  Rotation rotation;
};
struct SocialParam {
  RT_STRUCT(SocialParam)
  std::string itemID;  // the item that the player asks for
  std::string gesture;
  std::string emoji;
  int kicked = 0;  // the direction in whole degrees, plus 1; 0: no kick
  std::string kicker;
};
struct ExitLocationParam {
  RT_STRUCT(ExitLocationParam)
  std::string locationID;
  std::string enterID;
  bool locationComplete = false;
};

// --- Dialogues and quests. A `senderID` is a dialogue node.

struct StartDialogParams {
  RT_STRUCT(StartDialogParams)
  std::string heroID;
  std::string npcID;
  std::string npcIcon;  // a resource path
  std::string senderID;
};
struct DialogAvailableParams {
  RT_STRUCT(DialogAvailableParams)
  std::string nodeID;
  bool available = false;
};
struct DialogSpeechParams {  // also made as DialogSpeechParams(actorID, text, senderID, branch)
  RT_STRUCT(DialogSpeechParams)
  static constexpr char HERO_ID[] = "hero";

  std::string actorID;
  std::string text;  // a text id
  std::string senderID;
  bool branch = false;       // one of the choices of a branching node
  std::string experienceID;  // a reward that is announced with it

  bool actorHero() const { return actorID == HERO_ID; }
};
struct DialogSetGiveItemParams {  // what the character is about to give
  RT_STRUCT(DialogSetGiveItemParams)
  std::string itemID;
  int amount = 0;
};
struct DialogGiveItemParams {
  RT_STRUCT(DialogGiveItemParams)
  std::string itemID;
  int amount = 0;
};
struct DialogTakeItemParams {
  RT_STRUCT(DialogTakeItemParams)
  std::string itemID;
  int amount = 0;
};
struct SetQuestVariableParams {
  RT_STRUCT(SetQuestVariableParams)
  std::string variable;
  std::string value;
};

// --- Custom events. The name comes first, in braces of its own: CustomEventIntParams{{"state"}, 3}

struct CustomEventParams {
  RT_STRUCT(CustomEventParams)
  std::string eventName;
};
struct CustomEventIntParams : CustomEventParams {
  TQ_RECORD_FROM(CustomEventIntParams, CustomEventParams)
  int param = 0;
};
struct CustomEventStringParams : CustomEventParams {
  TQ_RECORD_FROM(CustomEventStringParams, CustomEventParams)
  std::string param;
};
struct ObjectSpawnerDropEvent : CustomEventParams {
  TQ_RECORD_FROM(ObjectSpawnerDropEvent, CustomEventParams)
  std::string loid;  // the loid of the dropped object
};
struct ParticlesPlayParams : CustomEventParams {
  TQ_RECORD_FROM(ParticlesPlayParams, CustomEventParams)
  std::string name;  // the name of the particle object
  bool play = false;
};
struct PetOwnerParams : CustomEventParams {
  TQ_RECORD_FROM(PetOwnerParams, CustomEventParams)
  std::string owner;
};

}  // namespace TQEvents
}  // namespace rpg::game

#undef TQ_RECORD_FROM
