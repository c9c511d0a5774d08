/*
 * Fixes the bytes in which event records cross the network. A record is written as a token, its
 * place in a table of types, followed by its fields, with a type byte before each value. The tests
 * build records, compare their bytes as hex text and read them back. Game items follow a rule of
 * their own: plain ones travel as an ID, others as JSON. Bytes that match no record are refused,
 * while a bad item inside a good record only reads as null.
 */
#include <cstring>

#include "data/game_item_manager.h"
#include "game/events/byte_stream_buffer.h"
#include "game/events/tq_event_names.h"
#include "game/events/tq_events.h"
#include "kit/game_data.h"
#include "kit/hex.h"
#include "kit/kit.h"

namespace {

using namespace rpg::game;
using kit::FromHex, kit::Hex, rpg::ByteStreamBuffer;
using NetworkFormTest = kit::PeerTest;

// Goes through the same two steps as sending: find the token of the record, then write the token
// and the fields.
std::string OnTheWire(const rt::Value& record) {
  ByteStreamBuffer buffer(1000);
  TQEvents::SerializeParameter(TQEvents::GetSerializationToken(record), record, buffer);
  return Hex(buffer.data());
}

IEvent Read(const vald::Bytes& bytes) {
  ByteStreamBuffer buffer(bytes);
  IEvent e("", TQEventType::Invalid, TQEvents::DeserializeParameter(buffer));
  // A reader that took too few bytes would leave the next value in the stream starting at the
  // wrong place.
  EXPECT_TRUE(buffer.end());
  return e;
}

// The type byte 02, the length in one byte and then the characters: "ab" gives 02 02 61 62. Fits
// texts of up to 255 bytes, since a greater length would need more than two digits.
std::string ShortText(std::string_view text) {
  return fmt::format("02 {:02X} {}", text.size(), Hex(vald::utils::String::AsciiStringToBytes(text)));
}

// Every record in the order of the tokens, its fields in the order of the wire. Peers of one network version agree on
// this: when it has to change, so does that version.
// Int, Enumeration, Float, bYte, String, Bool, Game item, Position, Rotation
const char* const kTokens[] = {
    "CustomEventIntParams S:eventName I:param",
    "CustomEventParams S:eventName",
    "CustomEventStringParams S:eventName S:param",
    "DamageParams S:attacker F:blockedDamage E:damageType P:pushBackImpulse F:receivedDamage S:targetPointID",
    "DialogAvailableParams B:available S:nodeID",
    "DialogGiveItemParams I:amount S:itemID",
    "DialogSetGiveItemParams I:amount S:itemID",
    "DialogSpeechParams S:actorID B:branch S:experienceID S:senderID S:text",
    "DialogTakeItemParams I:amount S:itemID",
    "DromFromBackpackParams I:amount I:slot E:type",
    "DropItemParams P:downPos P:dropDir Y:dropSequenceIndex E:dropType B:playSound P:position B:sendOther",
    "DropParams S:dropID P:position",
    "EquipFromBackpack S:equipped I:slot",
    "ExitLocationParam S:enterID B:locationComplete S:locationID",
    "FreezeParams F:duration S:target",
    "GameItemAddedParams F:angle G:gameItem B:hero S:itemID S:loid P:position",
    "HealParam S:healer F:value",
    "HitParams F:damage E:damageType P:pushBackImpulse S:target S:targetPointID",
    "InteractionProgressParams S:actorID Y:progress",
    "ItemBoughtParams I:amount S:entityID G:gameItem",
    "ItemDroppedParams I:amount P:downPos Y:dropSequenceIndex Y:flags G:gameItem S:itemID P:position",
    "ItemLoosedParams I:amount S:itemID B:playSound Y:sequenceIndex",
    "ItemPickedParams I:amount G:gameItem S:itemID B:showPickedItem",
    "ObjectSpawnerDropEvent S:eventName S:loid",
    "OnTriggerParam S:itemID S:loid",
    "ParticlesPlayParams S:eventName S:name B:play",
    "PetOwnerParams S:eventName S:owner",
    "PlaceFromHandParams P:pos R:rot",
    "PowerUpAreaParams B:enter S:id E:type F:value",
    "PutToBackpackParams I:amount B:byInteraction G:gameItem S:itemID E:type",
    "SendBuyItemParams I:amount S:entityID",
    "SendItemSoldParams I:amount S:entityID",
    "SendSellItemParams I:amount S:entityID S:shopName",
    "SendUpgradeItemParams S:entityID S:parameterID",
    "SetQuestVariableParams S:value S:variable",
    "SetQuickPanelItemParams S:enityID I:slot",
    "SetQuickPanelSkillParams E:skillType I:slot",
    "SocialParam S:emoji S:gesture S:itemID I:kicked S:kicker",
    "SortBackpackSlotsParams E:backpackType E:sortingType",
    "SpawnParams I:heroLevel P:position R:rotation S:spawnID",
    "StartDialogParams S:heroID S:npcIcon S:npcID S:senderID",
    "SwapBackpackSlotsParams I:slot1 I:slot2 E:type1 E:type2",
    "TakeFromBackpackParams I:amount S:entityID E:type",
    "TakeToHandFromBackpackParams S:entityID E:type",
    "UseItemParams E:backpack B:quickPanel I:slot",
};

// For one kind of field: its bytes when it is zero, and when `set` has been at it.
struct Sample {
  // Both are hex text, including the type byte. The pointer given to the function must lead to a
  // field of the matching kind.
  std::string zero, changed;
  std::function<void(void* field)> set;
};

// The bytes of the value are copied over the field, so T must have exactly the size of the field.
// This is why the byte sample is a uint8_t: an int would overwrite the three bytes after it.
// Strings cannot be copied like this and get a function of their own.
template <class T>
Sample SampleOf(std::string zero, T value, std::string changed) {
  // The value is captured by copy, because the function runs long after this call has returned.
  return {zero, changed, [value](void* field) { std::memcpy(field, &value, sizeof value); }};
}

// Changes one field at a time and leaves the others zero, so two fields of the same kind in the
// wrong order are noticed. For FreezeParams, token 14, a changed duration must give 07 0E 0B 40 20
// 00 00 01, where the last byte is the empty target.
TEST_F(NetworkFormTest, WireFormatOfEveryFieldNeverChanges) {
  // Numbers travel with the high byte first: 1.0 is 3F 80 00 00.
  const std::string zero = " 00 00 00 00", one = " 3F 80 00 00", two = " 40 00 00 00";
  // A game item has the same bytes in both states, as its field stays null here; items are covered
  // by a later test.
  const std::map<char, Sample> samples = {
      {'I', SampleOf("09" + zero, 0x01020304, "09 01 02 03 04")},
      {'E', SampleOf("09" + zero, 2, "09 00 00 00 02")},
      {'F', SampleOf("0B" + zero, 2.5f, "0B 40 20 00 00")},
      {'Y', SampleOf("07 00", std::uint8_t(200), "07 C8")},
      {'B', SampleOf("06 00", true, "06 01")},
      {'P', SampleOf("0D 00 00 00 0C" + zero + zero + zero, Position(1, 0, 2), "0D 00 00 00 0C" + one + zero + two)},
      {'R', SampleOf("0E 00 00 00 10" + zero + zero + zero + zero, Rotation(0, 1, 0, 2),
                     "0E 00 00 00 10" + zero + one + zero + two)},
      {'S', {"01", "02 02 61 62", [](void* field) { *static_cast<std::string*>(field) = "ab"; }}},
      {'G', {"01", "01", [](void*) {}}},
  };
  // Tokens are places in the table, so a record added or removed in the middle would shift all
  // that follow.
  ASSERT_EQ(std::size(kTokens), 45u);
  for (int token = 0; token < 45; ++token) {
    // The first word of a row is the name of the record, the rest are its fields.
    std::istringstream row(kTokens[token]);
    std::string name;
    row >> name;
    const std::vector<std::string> fields(std::istream_iterator<std::string>(row), {});
    const rt::Type* type = rt::FindType("rpg.game.TQEvents+" + name);
    ASSERT_TRUE(type) << name;
    for (const std::string& changed : fields) {
      SCOPED_TRACE(name + " " + changed);
      std::shared_ptr<PackedRecord> record = PackedRecord::Make(*type);
      // Skips the letter and the colon: "F:duration" names the member duration.
      const rt::Member* member = type->FindMember(changed.substr(2));
      ASSERT_TRUE(member);
      samples.at(changed[0]).set(static_cast<char*>(record->fields()) + member->offset);

      // The token is sent as a byte value, 07 being the type of a byte; the last one, 44, gives 07
      // 2C.
      std::string hex = fmt::format("07 {:02X}", token);
      for (const std::string& field : fields)
        hex += " " + (field == changed ? samples.at(field[0]).changed : samples.at(field[0]).zero);
      EXPECT_EQ(OnTheWire(record), hex);
      IEvent read = Read(FromHex(hex));
      // Compares addresses, as the type found by name and that of the record must be the same
      // description.
      ASSERT_EQ(&PackedRecord::FindIn(read.data())->recordType(), type);
      EXPECT_TRUE(rt::Equal(*type, PackedRecord::FindIn(read.data())->fields(), record->fields()));
    }
  }
}

TEST_F(NetworkFormTest, WireFormatOfWholeRecordsNeverChanges) {
  // The target is set first but the duration is sent first: the order on the wire is not that of
  // the members.
  EXPECT_EQ(OnTheWire(PackedRecord::Pack(TQEvents::FreezeParams{.target = "ox", .duration = 2.5f})),
            "07 0E 0B 40 20 00 00 02 02 6F 78");
  // The letters arrive as a, c, b, d, since the icon is sent before the ID of the character.
  EXPECT_EQ(OnTheWire(PackedRecord::Pack(TQEvents::StartDialogParams{"a", "b", "c", "d"})),
            "07 28 02 01 61 02 01 63 02 01 62 02 01 64");
  const std::string state = "07 00 02 05 73 74 61 74 65 09 00 00 00 03";
  // The inner braces fill the base class with the event's name. A receiver can therefore read the
  // record as the base, as below, when it needs only the name.
  EXPECT_EQ(OnTheWire(PackedRecord::Pack(TQEvents::CustomEventIntParams{{"state"}, 3})), state);
  IEvent e = Read(FromHex(state));
  EXPECT_EQ(e.As<TQEvents::CustomEventParams>()->eventName, "state");
  EXPECT_EQ(e.As<TQEvents::CustomEventIntParams>()->param, 3);
}

TEST_F(NetworkFormTest, PlainItemIsSentAsIdAndWeaponAsWholeRecord) {
  kit::SetTable("weapons", "id, upgrade\nweapon_stick, 1");
  kit::SetTable("items", "id\nitem_sc");
  kit::StartGameData();
  auto stick = rpg::gameitem::GameItemManager::CreateGameItem("weapon_stick");
  auto coin = rpg::gameitem::GameItemManager::CreateGameItem("item_sc");
  // Creates the same event around different items, with an amount of 3 and the interaction flag
  // set.
  auto put = [](const TQEvents::SharedItem& item) {
    return OnTheWire(
        PackedRecord::Pack(TQEvents::PutToBackpackParams::Create(TQEvents::BackpackType::CampChest, item, 3, true)));
  };
  // The front holds the token, the amount 3 and the flag; the back holds the chest's number 2.
  // Between them stand the item and its ID, of which at most one is filled.
  const std::string front = "07 1D 09 00 00 00 03 06 01 ", back = " 09 00 00 00 02";
  EXPECT_EQ(put(nullptr), front + "01 01" + back);
  EXPECT_EQ(put(coin), front + "01 02 07 69 74 65 6D 5F 73 63" + back);
  EXPECT_EQ(put(stick), front +
                            ShortText(R"({"$type":"rpg.gameitem.Weapon, thornquill","ii":"weapon_stick",)"
                                      R"("iid":"iid1","m_upgradeIndices":{}})") +
                            " 01" + back);
  IEvent e = Read(FromHex(put(stick)));
  auto& arrived = e.As<TQEvents::PutToBackpackParams>()->gameItem;
  // The weapon that arrives is a new object equal to the one sent, not the same pointer.
  EXPECT_TRUE(arrived && arrived != stick && arrived->asWeapon() && *arrived == *stick);

  // Here the ID is sent before the item, so the single 01 for the missing item follows the text;
  // in the next record it comes first.
  EXPECT_EQ(OnTheWire(PackedRecord::Pack(TQEvents::ItemBoughtParams::Create(coin, 3))),
            "07 13 09 00 00 00 03 " + ShortText("item_sc") + " 01");
  EXPECT_EQ(OnTheWire(PackedRecord::Pack(TQEvents::ItemPickedParams::Create(coin, 3, true))),
            "07 16 09 00 00 00 03 01 " + ShortText("item_sc") + " 06 01");
}

TEST_F(NetworkFormTest, InvalidItemInReceivedEventReadsAsNull) {
  kit::StartGameData();
  // Known classes that are no game items, a weapon with an unknown ID, an object without a class,
  // and brackets nested 255 deep, the longest text that a one-byte length allows.
  for (std::string json : {std::string(R"({"$type":"rpg.game.Transformation, thornquill"})"),
                           std::string(R"({"$type":"rpg.NetServer, thornquill"})"),
                           std::string(R"({"$type":"rpg.gameitem.Weapon, thornquill","ii":"weapon_of_a_cheat"})"),
                           std::string("{}"), std::string(255, '[')}) {
    log.Clear();
    IEvent e = Read(FromHex("07 16 09 00 00 00 03" + ShortText(json) + "01 06 01"));
    EXPECT_FALSE(e.As<TQEvents::ItemPickedParams>()->gameItem) << json;
    // The bad item must still use up exactly its own bytes, or the flag after it would be read
    // wrongly.
    EXPECT_TRUE(e.As<TQEvents::ItemPickedParams>()->showPickedItem);
    EXPECT_EQ(log.errors().size(), 1u) << json;
  }
}

TEST_F(NetworkFormTest, InvalidEventRecordBytesAreRejected) {
  // Plain values, and objects that are not packed records from the table, have no token.
  for (rt::Value data :
       std::initializer_list<rt::Value>{nullptr, "text", true, DamageType::Hit, Position(),
                                        std::make_shared<Transformation>(), std::make_shared<EventParams>()})
    EXPECT_EQ(TQEvents::GetSerializationToken(data), -1);
  // 2D is 45, one past the last token.
  EXPECT_THROW(Read(FromHex("07 2D")), std::runtime_error);
  EXPECT_THROW(Read(FromHex("07 0E 09 00000001 01")), std::runtime_error);  // a whole number for the duration
}

}  // namespace
