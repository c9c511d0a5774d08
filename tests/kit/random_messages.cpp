#include "kit/random_messages.h"

#include <cstring>

#include "data/game_item_manager.h"
#include "foundation/record_json.h"
#include "game/events/all_events.h"
#include "game/events/event_sender.h"
#include "game/game.h"
#include "game/identifiers.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "net/coop_trust.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "shell/app.h"

namespace kit {

using namespace rpg;
using game::TQEventType, gameitem::GameItemManager, rt::Kind;
namespace TQEvents = game::TQEvents;

namespace {

std::uint32_t Mix(std::uint32_t number, std::string_view name = {}) {
  for (char letter : name) number = (number ^ std::uint8_t(letter)) * 16777619u;
  number = (number ^ (number >> 15)) * 2246822519u;
  number = (number ^ (number >> 13)) * 3266489917u;
  return number ^ (number >> 16);
}

}  // namespace

// --- The dice

void RandomMessages::Begin(int number) {
  m_chance.seed(Mix(seed * 7919u + std::uint32_t(number)));
  constexpr int kShort = 60, kLong = 500;  // messages that have to do with one thing: take it, carry it, drop it
  m_focus = Mix(seed * 104729u + std::uint32_t(number / (Dice(2) ? kShort : kLong)));
}

// Chooses by name, since ids differ from run to run.
std::string RandomMessages::AnyWord(const std::vector<Word>& words) {
  const std::uint32_t draw = Dice(2) ? m_chance() : m_focus;
  const auto found = std::ranges::min_element(words, {}, [&](const Word& word) { return Mix(draw, word.name); });
  return found == words.end() ? "" : found->text;
}

std::string RandomMessages::WithNames(std::string text) const {
  for (const Word& word : ids)
    if (const std::size_t at = text.find(word.text); at != text.npos && game::UniqueIDGenerator::IsID(word.text))
      text.replace(at, word.text.size(), "<" + word.name + ">");
  return text;
}

void RandomMessages::LookAround() {
  if (!App::game()->onLocation()) return;
  constexpr int kMostOfAKind = 5;  // else his own litter would crowd out the rest
  std::map<std::string, int> count;
  for (auto* object : App::game()->location()->GetAllLocationObjects()) {
    auto* drop = object->behaviorAs<location::Drop>();
    const gameitem::GameItem& item = drop && drop->dropItem ? *drop->dropItem : *object->gameItem();
    const bool isNew = game::UniqueIDGenerator::IsID(object->loid());
    const int number = isNew ? count[sparesItem && sparesItem(item.itemID()) ? item.itemID() : "litter"]++ : 0;
    if (number > kMostOfAKind) continue;
    const std::string name = isNew ? fmt::format("{} {}", item.itemID(), number) : object->loid();
    ids.push_back({name, object->loid()});
    if (drop && item.instance()) ids.push_back({name + " inside its drop", item.instanceID()});
    if (number < 2) places.push_back(object->transform().position.asVector());
  }
}

std::string RandomMessages::AnyText(std::string_view member) {
  const bool isItem = member.find("tem") != member.npos || member.find("nti") != member.npos;
  return AnyWord((isItem && Dice(2)) || Dice(12) == 0 ? m_itemIDs : ids);
}

rt::Vec3 RandomMessages::AnyPlace() {
  constexpr rt::Vec3 kNear[] = {{}, {}, {1, 0, 0}, {0, 0, -2}};
  constexpr rt::Vec3 kFar[] = {{0, 3, 0}, {0, -1.5f, 0}, {0, -40, 0}, {8, 0, 8}, {500, 0, 0}};
  return (Dice(3) ? places.front() : Any(places)) + (Dice(6) ? Any(kNear) : Any(kFar));
}

std::shared_ptr<gameitem::GameItem> RandomMessages::AnyItem() {
  auto item = GameItemManager::CreateGameItem(AnyWord(m_itemIDs));
  auto* own = dynamic_cast<gameitem::GameItemInstance*>(item.get());
  if (const std::string id = AnyWord(ids); own && game::UniqueIDGenerator::IsID(id)) own->ReplaseInstanceID(id);
  return item;
}

void RandomMessages::Fill(const rt::Type& type, void* at, std::string_view member) {
  static constexpr int kNumbers[] = {0, 1, 1, 1, 2, 3, 5, 10, 50, 99, 255, 1000, 100'000, -1};
  static constexpr float kReals[] = {0, 0.1f, 1, 1, 5, 20, 100, 1000, 1e6f, 1e30f, -1, -100};
  if (&type == &rt::TypeOf<game::Position>()) *static_cast<game::Position*>(at) = game::Position(AnyPlace());
  else if (&type == &rt::TypeOf<game::Rotation>()) *static_cast<game::Rotation*>(at) = game::Rotation::ZERO;
  else if (type.kind == Kind::Bool) *static_cast<bool*>(at) = Dice(2);
  else if (type.kind == Kind::UInt8) *static_cast<std::uint8_t*>(at) = std::uint8_t(Any(kNumbers));
  else if (type.kind == Kind::Int32) *static_cast<int*>(at) = Any(kNumbers);
  else if (type.kind == Kind::Float) *static_cast<float*>(at) = Any(kReals);
  else if (type.kind == Kind::Text) *static_cast<std::string*>(at) = AnyText(member);
  else if (type.kind == Kind::Enum) rt::WriteEnum(type, at, Any(type.enumerators).second);
  else if (type.kind == Kind::Shared && Dice(2)) type.pointer->set(at, AnyItem());
  else if (type.kind == Kind::Struct)
    for (const rt::Member& part : type.members) Fill(*part.type, static_cast<char*>(at) + part.offset, part.name);
}

// --- Game events

rt::Value RandomMessages::AnyData(TQEventType type) {
  auto record = [&](const rt::Type& kind) {
    auto packed = game::PackedRecord::Make(kind);
    Fill(kind, packed->fields(), {});
    return packed;
  };
  auto make = [&]<class Data>(rt::Tag<Data>) -> rt::Value {
    if constexpr (std::is_same_v<Data, std::nullptr_t>) return {};
    else if constexpr (std::is_same_v<Data, std::string_view>) return AnyText();
    else if constexpr (rt::IsSharedPtr<Data>::value)
      return std::make_shared<game::Transformation>(game::Position(AnyPlace()), game::Rotation::ZERO);
    else if constexpr (std::is_same_v<Data, TQEvents::CustomEventParams>) {
      static const std::pair<const char*, const rt::Type*> kRows[] = {
#define TQ_CUSTOM(Name, name, Record, ...) {name, &TQEvents::Record::StaticType()},
#include "game/events/custom_event_table.h"
      };
      const auto& [name, kind] = Any(kRows);
      auto packed = record(*kind);
      *static_cast<std::string*>(packed->fields()) = name;  // the first member of each
      return packed;
    } else if constexpr (game::ParameterRecord<Data>) return record(Data::StaticType());
    else {
      Data data{};
      Fill(rt::TypeOf<Data>(), &data, {});
      return data;
    }
  };
#define TQ_EVENT(number, name, ...) \
  if (type == TQEventType::name) return make(rt::Tag<ev::name::Data>());
#include "game/events/tq_event_table.h"
  return {};
}

// Messages that are refused from every sender have tests of their own, so only one in twenty of them is sent.
RandomMessages::Message RandomMessages::GameEvent() {
  static constexpr TQEventType kTypes[] = {
#define GATE_GAME(name, ...) TQEventType::name,
#include "net/gate_table.h"
  };
  auto maySend = [this](TQEventType type) {
    return isMaster ? game::RouteOf(type) != game::Route::A2M
                    : game::AllowedSenderOf(type) != game::AllowedSender::MasterOnly;
  };
  TQEventType type{};
  for (int tries = 0; tries < 300; ++tries) {
    constexpr int kTriesOfOne =
        60;  // so that an event comes as often as the others, however rarely its data make sense
    if (tries % kTriesOfOne == 0) do
        type = Any(kTypes);
      while (!maySend(type));
    std::string receiver = Dice(2) ? heroID : AnyText();
    if (type == TQEventType::A2O_ItemDropped && !isMaster) receiver = heroID + '+' + AnyWord(ids);  // object_makers.h
    game::IEvent e(std::move(receiver), type, AnyData(type));
    e.SetSenderID(actorID);
    if (!TQEvents::IsValidFromPeer(e) || (spares && spares(e))) continue;
    if (Dice(20) && !MaySend(e, App::server().masterID(), App::server().actorOfHero)) continue;
    ByteStreamBuffer item(1 << 16);
    NetServer::SerializeGameEvent(e, item);
    return {1, item.CloneData(), e.ToString()};
  }
  return {};
}

// --- The other events

RandomMessages::Message RandomMessages::CoopEvent() {
  using enum CoopEvents;
  // The data of an event. One letter is the value itself, several are a record.
  //   a  the sender    b  a bool    e  an effect's id    h  a hero    i  a number    l  a location    m  a template
  //   n  two numbers   p  a place   r  a rotation         s  a text        t  a place with a rotation
  struct Row {
    CoopEvents code;
    const char* data;
  };
  static constexpr Row kAll[] = {{ReadyToPlay, "a"},    {AgreeToExit, "b"},         {OnUI, "i"},
                                 {PlayerParams, "asi"}, {CreateGameObject, "mepr"}, {DestroyGameObject, "e"},
                                 {AnimatorState, "n"},  {PlayerPlatform, "asi"}};
  static constexpr Row kGuests[] = {{Map_GetHeroPos, ""}, {ComeBack, "ss"}, {DropSettled, "s"}};
  static constexpr Row kMasters[] = {
      {Difficulty, "i"}, {Map_SetFocusedLevel, "s"}, {AddHero, "hiiti"}, {Wounds, "sff"}, {Pass, "s"},
      {Tasks, "ss"},     {DropReceived, "s"}};
  static constexpr Row kLeadOn[] = {{LoadLevel, "lss"}, {LoadScene, "l"}, {Restart, ""}, {HeroInUse, ""}};
  static constexpr const char* kTemplates[] = {"Hero/still", "HeroSkill_Heal", "explosion", "fireball", "shockwave"};
  static constexpr const char* kLocations[] = {"level_camp", "level_woods", "level_map", "level_cave", "final1"};

  const Row row = Dice(3) ? Any(kAll) : !isMaster ? Any(kGuests) : Dice(20) == 0 ? Any(kLeadOn) : Any(kMasters);
  const int effect = Dice(60) * 4 + (isMaster ? 0 : 3);
  auto value = [&](char kind) -> rt::Value {
    switch (kind) {
      case 'a': return actorID;
      case 'b': return Dice(2) == 1;
      case 'e': return effect;
      case 'f': return float(Dice(5)) / 2;
      case 'h': return vald::ToJSON(*App::game()->firstHero());
      case 'i': return Dice(9);
      case 'l': return Any(kLocations);
      case 'm': return fmt::format("Effects/{}", Any(kTemplates));
      case 'n': return rt::Value::Box(std::vector<std::int32_t>{Dice(60), Dice(9)});
      case 'p': return game::Position(AnyPlace());
      case 'r': return game::Rotation::ZERO;
      case 's': return AnyText("item");
      case 't': return std::make_shared<game::Transformation>(game::Position(AnyPlace()), game::Rotation::ZERO);
    }
    return {};
  };
  const std::string_view data = row.data;
  ByteStreamBuffer record(1 << 18), item(1 << 18);
  if (data.size() > 1)
    for (char kind : data) record.WriteObject(value(kind));
  item.WriteByte(std::uint8_t(row.code));
  item.WriteObject(data.empty() ? rt::Value() : data.size() == 1 ? value(data[0]) : rt::Value::Box(record.CloneData()));
  return {1, item.CloneData(), fmt::format("{}", row.code)};
}

static vald::Bytes Pack(auto... values) {
  vald::Bytes bytes;
  auto put = [&](auto value) {
    bytes.resize(bytes.size() + sizeof value);
    std::memcpy(&bytes[bytes.size() - sizeof value], &value, sizeof value);
  };
  (put(values), ...);
  return bytes;
}

RandomMessages::Message RandomMessages::Pose(int viewID, rt::Vec3 place) {
  const auto sentAt = std::uint32_t(rt::Clock::current().unscaledTime * 1000 + 50);
  return {200, Pack(sentAt, std::uint16_t(viewID), std::uint8_t(0), place, std::int16_t(0), std::int16_t(32767)),
          fmt::format("view {} stands elsewhere", viewID)};
}

RandomMessages::Message RandomMessages::ViewEvent() {
  const int viewID = 1 + Dice(60);
  if (Dice(2)) return Pose(viewID, AnyPlace());
  return {201, Pack(std::uint16_t(viewID)), fmt::format("wants view {}", viewID)};
}

RandomMessages::Message RandomMessages::Next(int number) {
  if (!App::game()) return {};
  if (m_itemIDs.empty()) {
    m_itemIDs = {{"wolf", "enemy_wolf"},
                 {"spikes", "enemy_trap_spikes"},
                 {"keg", "inter_powder_keg"},
                 {"torch", "inter_torch"},
                 {"crate", "hp_crate"}};
    for (auto& item : GameItemManager::GetAllGameItems())
      if (!sparesItem || !sparesItem(item->itemID())) m_itemIDs.push_back({item->itemID(), item->itemID()});
  }
  Begin(number);
  const int kind = Dice(20);
  Message message = kind < 16 ? GameEvent() : kind < 19 ? CoopEvent() : ViewEvent();
  message.meaning = WithNames(message.meaning);
  return message;
}

}  // namespace kit
