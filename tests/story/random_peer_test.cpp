// A dishonest player, dealt by dice: it sends whatever the tables of events allow, with values that make sense in the
// running game. The honest one beside it can act or leave, has what was his, and can save, load and finish the place.
//
//   RANDOM_SECONDS=600 SEED=7 PLACE=level_c3_labyrinth build/release/test_story --gtest_filter='RandomPeer.*'
//
// TAPE=file keeps its messages, a line each.

#include <filesystem>
#include <fstream>
#include <random>

#include "data/game_item_manager.h"
#include "engine/space/nav_mesh_areas.h"
#include "foundation/record_json.h"
#include "game/events/all_events.h"
#include "game/events/event_sender.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "net/coop_trust.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "runtime/nav/navigation.h"
#include "shell/saves/saves.h"
#include "visit.h"

namespace story {
namespace {

using namespace rpg;
using game::PackedRecord, game::TQEventType, gameitem::GameItemManager, rt::Kind;
using Bag = gameitem::Hero::BackpackType;

class RandomPeer : public Party {
 protected:
  static std::string Setting(const char* name, const char* usual) {
    const char* text = std::getenv(name);
    return text ? text : usual;
  }

  // --- The dice
  int Dice(int sides) { return int(m_chance() % unsigned(sides)); }
  auto& Any(const auto& all) { return *std::next(std::begin(all), Dice(int(std::size(all)))); }
  template <class T>
  T Any(std::initializer_list<T> all) {
    return all.begin()[Dice(int(all.size()))];
  }

  // Half of them are the same for a second, so that what it does hangs together: take it, carry it, drop it.
  std::string AnyText(std::string_view member = {}) {
    const bool isItem = member.find("tem") != member.npos || member.find("nti") != member.npos;
    return Dice(2) ? m_focus : Any(Dice(8) ? m_words[isItem] : Any(m_words));
  }
  rt::Vec3 AnyPlace() {
    const rt::Vec3 off[] = {{}, {1, 0, 0}, {0, 0, -2}, {0, 3, 0}, {0, -1.5f, 0}, {0, -40, 0}, {500, 0, 0}, {8, 0, 8}};
    return Any({m_honestAt, m_ownPlace, m_somewhere}) + Any(off);
  }
  void Fill(const rt::Type& type, void* at, std::string_view name) {
    static constexpr int kNumbers[] = {0, 1, 1, 1, 2, 3, 5, 10, 50, 99, 255, 1000, 100'000, -1};
    static constexpr float kReals[] = {0, 0.1f, 1, 1, 5, 20, 100, 1000, 1e6f, 1e30f, -1, -100};
    if (&type == &rt::TypeOf<game::Position>()) *static_cast<game::Position*>(at) = game::Position(AnyPlace());
    else if (&type == &rt::TypeOf<game::Rotation>()) *static_cast<game::Rotation*>(at) = game::Rotation::ZERO;
    else if (type.kind == Kind::Bool) *static_cast<bool*>(at) = Dice(2);
    else if (type.kind == Kind::UInt8) *static_cast<std::uint8_t*>(at) = std::uint8_t(Any(kNumbers));
    else if (type.kind == Kind::Int32) *static_cast<int*>(at) = Any(kNumbers);
    else if (type.kind == Kind::Float) *static_cast<float*>(at) = Any(kReals);
    else if (type.kind == Kind::Text) *static_cast<std::string*>(at) = AnyText(name);
    else if (type.kind == Kind::Enum) rt::WriteEnum(type, at, Any(type.enumerators).second);
    else if (type.kind == Kind::Shared && Dice(2))
      type.pointer->set(at, GameItemManager::CreateGameItem(Any(m_words[1])));
    else if (type.kind == Kind::Struct)
      for (const rt::Member& member : type.members)
        Fill(*member.type, static_cast<char*>(at) + member.offset, member.name);
  }
  rt::Value AnyRecord(const rt::Type& type, std::string_view eventName = {}) {
    auto packed = PackedRecord::Make(type);
    Fill(type, packed->fields(), "");
    if (!eventName.empty()) *static_cast<std::string*>(packed->fields()) = eventName;  // a custom event's comes first
    return packed;
  }
  rt::Value AnyData(TQEventType type) {
    auto make = [&]<class Data>(rt::Tag<Data>) -> rt::Value {
      if constexpr (std::is_same_v<Data, std::nullptr_t>) return {};
      else if constexpr (std::is_same_v<Data, std::string_view>) return AnyText();
      else if constexpr (rt::IsSharedPtr<Data>::value)
        return std::make_shared<game::Transformation>(game::Position(AnyPlace()), game::Rotation::ZERO);
      else if constexpr (std::is_same_v<Data, game::TQEvents::CustomEventParams>) {
        const std::pair<const char*, const rt::Type*> rows[] = {
#define TQ_CUSTOM(Name, name, Record, ...) {name, &game::TQEvents::Record::StaticType()},
#include "game/events/custom_event_table.h"
        };
        auto& [name, record] = Any(rows);
        return AnyRecord(*record, name);
      } else if constexpr (game::ParameterRecord<Data>) return AnyRecord(Data::StaticType());
      else {
        Data data{};
        Fill(rt::TypeOf<Data>(), &data, "");
        return data;
      }
    };
#define TQ_EVENT(number, name, ...) \
  if (type == TQEventType::name) return make(rt::Tag<ev::name::Data>());
#include "game/events/tq_event_table.h"
    return {};
  }

  // --- What it sends
  void Send(int code, vald::ByteView bytes, std::string_view meaning) {
    m_tape << fmt::format("{} {}", m_frame, meaning) << std::endl;
    rogue().Do([&] { App::server().relay().RaiseEvent(std::uint8_t(code), bytes, rt::net::Group::Others); });
  }
  void SendAnything() {
    const int kind = Dice(10);
    if (kind < 7) SendAnyGameEvent();
    else if (kind < 9) SendAnyCoopEvent();
    else SendAnyView();
  }

  // What nobody may say, or not in that name, has tests of its own.
  void SendAnyGameEvent() {
    for (int tries = 0; tries < 300; ++tries) {
      const auto type = TQEventType(Dice(132));
      const game::Route route = game::RouteOf(type);
      const game::Sender sender = game::SenderOf(type);
      if (sender == game::Sender::ThisPeerOnly || route == game::Route::M2M || route == game::Route::None) continue;
      if (m_isHost ? route == game::Route::A2M : sender == game::Sender::MasterOnly) continue;
      game::IEvent e(Dice(2) ? rogue().heroID() : AnyText(), type, AnyData(type));
      if (type == TQEventType::A2M_Interact && !m_usesThings) continue;
      e.SetSenderID(m_actor);
      const auto& actorOfHero = honest().Do([]() -> auto& { return App::server().actorOfHero; });
      if (!honest().Do([&] {
            return game::TQEvents::FitsFromPeer(e) && MaySend(e, *App::game(), App::server().masterID(), actorOfHero);
          }))
        continue;
      ByteStreamBuffer item(1 << 16);
      NetServer::SerializeGameEvent(e, item);
      return Send(1, item.data(), e.ToString());
    }
  }
  void SendAnyCoopEvent() {
    using enum CoopEvents;
    constexpr const char* kEffects[] = {"explosion", "fireball", "poison_cloud", "shockwave"};
    constexpr const char* kScenes[] = {"level_camp", "level_woods", "level_map", "level_c3_labyrinth"};
    const int effect = Dice(60) * 4 + !m_isHost;
    ByteStreamBuffer out(1 << 12), item(1 << 13);
    CoopEvents code = Any({ReadyToPlay, AgreeToExit, OnUI, PlayerParams, CreateGameObject, DestroyGameObject});
    if (m_isHost && Dice(20) == 0) code = Any({LoadLevel, LoadScene, Restart, Difficulty, Map_SetFocusedLevel});
    rt::Value data;
    switch (code) {
      case ReadyToPlay: data = m_actor; break;
      case AgreeToExit: data = Dice(2) == 1; break;
      case OnUI: data = Dice(8); break;
      case DestroyGameObject: data = effect; break;
      case Difficulty: data = Dice(5); break;
      case LoadScene: data = "final1"; break;
      case Map_SetFocusedLevel: data = AnyText(); break;
      case LoadLevel: out.WriteString(Any(kScenes)), out.WriteString({}), out.WriteString({}); break;
      case PlayerParams: out.WriteInt(m_actor), out.WriteString(AnyText("item")), out.WriteInt(Dice(2) * 99); break;
      case CreateGameObject:
        out.WriteString(fmt::format("Effects/{}", Any(kEffects))), out.WriteInt(effect);
        out.WritePosition(game::Position(AnyPlace())), out.WriteRotation(game::Rotation::ZERO);
        break;
      default: break;
    }
    item.WriteByte(std::uint8_t(code)), item.WriteObject(out.empty() ? data : rt::Value::Box(out.CloneData()));
    Send(1, item.data(), fmt::format("{}", code));
  }
  void SendAnyView() {  // a place, or a wish to own it
    vald::Bytes bytes;
    auto put = [&](auto value) {
      bytes.resize(bytes.size() + sizeof value);
      std::memcpy(&bytes[bytes.size() - sizeof value], &value, sizeof value);
    };
    const int id = 1 + Dice(60), code = 200 + Dice(2);
    const double now = rogue().Do([] { return rt::Clock::current().unscaledTime; });
    if (code == 200) put(std::uint32_t(now * 1000 + 50));
    put(std::uint16_t(id));
    if (code == 200) put(std::uint8_t(0)), put(AnyPlace()), put(std::int16_t(0)), put(std::int16_t(32767));
    Send(code, bytes, fmt::format("view {}", id));
  }

  void LookAround() {
    m_words = {{""}, {"item_sc"}, {"", "hero", "level_camp", rogue().heroID(), honest().heroID()}};
    if (App::game()->onLocation())
      for (auto* object : App::game()->location()->GetAllLocationObjects()) m_words[0].push_back(object->loid());
    for (auto& item : GameItemManager::GetAllGameItems()) m_words[1].push_back(item->itemID());
    m_focus = Any(m_words[Dice(4) == 0]);
    if (rogue().playing()) m_ownPlace = rogue().position();
    const std::string thing = Any(m_words[0]);
    if (const game::ITransformation* place = App::game()->GetHeroTransform(thing))
      m_somewhere = place->position.asVector();
  }

  // --- What the honest player counts on
  void Report(const std::string& kind, const std::string& detail) {
    if (m_found.insert(kind).second) ADD_FAILURE() << fmt::format("FOUND {} at frame {}: {}", kind, m_frame, detail);
  }
  void Report(const std::string& kind) {
    try {
      honest().GiveUp(kind);
    } catch (const std::exception& e) {
      Report(kind, e.what());
    }
  }
  void Expect(const std::string& kind, bool isWell, int seconds) {
    if ((m_badSeconds[kind] = isWell ? 0 : m_badSeconds[kind] + 1) == seconds) Report(kind);
  }

  // What it has, how strong it is and how it looks.
  static std::map<std::string, int> Belongings(gameitem::Hero& hero) {
    std::map<std::string, int> all{{"level", hero.level()}, {"look " + vald::ToJSON(hero.customisation), 1}};
    for (Bag bag : {Bag::Backpack, Bag::CampChest})
      if (auto* backpack = hero.GetBackpack(bag))
        for (auto& slot : backpack->slots()) all[slot.empty() ? "" : slot.item()->itemID()] += slot.amount();
    for (const gameitem::GameItem* worn :
         std::initializer_list<const gameitem::GameItem*>{hero.weapon().get(), hero.hat().get(), hero.shield().get()})
      if (worn) ++all["worn " + worn->itemID()];
    return all;
  }
  void CompareBelongings(const std::string& when, gameitem::Hero& hero) {
    auto now = Belongings(hero);
    for (auto& [what, amount] : m_belongings)
      if (now[what] < amount) Report("loses " + when, fmt::format("{}: {} of {}", what, now[what], amount));
  }

  // A guest whose host plays tricks may be stuck, as long as it can leave.
  void CheckHost() {
    Player& player = honest();
    Expect("is in the game", player.Do([] { return App::server().inGame(); }), 1);
    Expect("is somewhere", player.playing() || player.onMap(), 70);
    if (!player.playing()) return;
    const rt::Vec3 before = std::exchange(m_honestAt, player.position());
    rt::NavHit hit;
    auto stands = [&] { return rt::Navigation::Sample(m_honestAt, 3, NavMeshAreas::heroWalkableMask(), hit); };
    Expect("lives", player.hero().alive(), 30);
    const bool acts = rt::Distance(m_honestAt, before) > 0.2f || player.Sees("WorldCanvas/ActionSign/Point") ||
                      player.Sees("_ExitWindow");
    Expect("can act", !player.hero().alive() || acts, 12);
    Expect("stands in the world", player.Do(stands), 10);
  }
  void Check() {
    if (!m_isHost) CheckHost();
    else if (honest().playing()) m_honestAt = honest().position();
    if (honest().playing())
      honest().Do(
          [&] { CompareBelongings(honest().hero().alive() ? "while it plays" : "by its death", honest().hero()); });

    constexpr int kGrowth = 300'000, kPages = 75'000, kStart = 150;  // bytes; 300 MB; frames
    std::size_t saves = 0, pages = 0;
    for (auto& file : std::filesystem::recursive_directory_iterator(honest().machine().folder()))
      if (file.is_regular_file()) saves += file.file_size();
    std::ifstream("/proc/self/statm") >> pages >> pages;
    const double work = double(std::clock() - std::exchange(m_clock, std::clock())) / CLOCKS_PER_SEC;
    if (m_frame <= kStart) {
      m_usual = {saves, pages};
      return;
    }
    Expect("has small saves", saves < m_usual.first + kGrowth, 1);
    Expect("has memory", pages < m_usual.second + kPages, 1);
    Expect("has quick frames", work < 2, 3);
  }

  // As a person tries who wants to go, whatever the screen shows.
  void Leave(Player& player) {
    player.Rest();
    for (int tries = 0; tries < 80 && !player.Do(&App::isInMainMenu); ++tries) {  // a host is waited for
      const char* const waysOut[] = {"_DialogExitWindow/Leave", "_PauseWindow/Exit", "_DisconnectedWindow/Ok",
                                     "Page/_SkipButton"};
      auto way = std::ranges::find_if(waysOut, [&](const char* path) { return player.Sees(path); });
      if (way != std::end(waysOut)) player.Press(*way);
      else player.Tap(tries % 2 ? ControlType::Cancel : ControlType::Pause);
      Wait(1);
    }
    if (!player.Do(&App::isInMainMenu)) Report("can leave");
  }

  // As a person does, who needn't bend for each of hundreds.
  void TidyUp() {
    gameitem::Hero& hero = leader().hero();
    std::vector<std::string> lying;
    for (auto* object : App::game()->location()->GetAllLocationObjects()) {
      auto* drop = object->active() ? object->behaviorAs<location::Drop>() : nullptr;
      if (drop && drop->dropItem && !game::Game::IsQuestItem(drop->dropItem)) {
        if (IsNeeded(*drop->dropItem)) hero.PutToBackpack(Bag::Backpack, drop->dropItem, drop->dropAmount);
        lying.push_back(object->loid());
      }
      if (IsInTheWay(*object)) lying.push_back(object->loid());
    }
    for (const std::string& loid : lying) App::game()->RemoveFromLocation(loid);
  }
  static bool IsInTheWay(const location::LocationObject& object) {  // logs and kegs are carried off, towers smashed
    const std::string& itemID = object.gameItem()->itemID();
    return object.runtime() &&
           (itemID == "inter_firewood" || itemID == "inter_powder_keg" || itemID.starts_with("hp_defense_"));
  }
  static bool IsNeeded(const gameitem::GameItem& item) {
    return item.itemID() == "item_wood" || item.itemID() == "item_sc";
  }

  // --- The evening
  void Begin(const Visit& visit);
  void Meddle(int seconds);
  void ComeAgain();  // under a new number, to which the others owe a fresh start
  void GoOnFromTheSave(const Visit& visit);
  void Play(bool isHost);

  Player& rogue() {
    return *players[m_isHost ? 0 : 1];
  }
  Player& honest() {
    return *players[m_isHost ? 1 : 0];
  }

  std::mt19937 m_chance{seed};
  bool m_isHost = false;
  const bool m_usesThings = seed % 2 == 0;  // which takes the story further
  int m_frame = 0, m_actor = 0;
  std::string m_focus;
  std::vector<std::vector<std::string>> m_words;  // what stands here, items, others
  rt::Vec3 m_honestAt, m_ownPlace, m_somewhere;
  std::ofstream m_tape{Setting("TAPE", "/dev/null")};
  std::set<std::string> m_found;
  std::map<std::string, int> m_badSeconds, m_belongings;
  std::map<std::string, game::Position> m_start;  // where the host stood, and all that he can carry
  std::pair<std::size_t, std::size_t> m_usual;
  std::clock_t m_clock = 0;
};

void RandomPeer::Begin(const Visit& visit) {
  players = PlayOnline(visit.place, 2);
  for (Player* player : players) {
    Equip(*player, visit.outfit);
    player->Do([] { App::SaveCurrentLocationState(); });  // who falls loses only what he has found since
  }
  m_actor = rogue().Do([] { return App::server().netPlayerID(); });
  m_belongings = honest().Do([&] { return Belongings(honest().hero()); });
  for (auto* object : App::game()->location()->GetAllLocationObjects())
    if (object->behaviorType() == location::BehaviorType::iTransportable || object->loid() == leader().heroID())
      m_start[object->loid()] = object->transform().position;
  rogue().Follow(honest());
}

void RandomPeer::ComeAgain() {
  honest().Steer({});
  rogue().Do(&App::LoadMainMenu);
  Rejoin(rogue());
  for (int i = 0; i < 900 && !rogue().playing(); ++i) Frames();
  m_actor = rogue().Do([] { return App::server().netPlayerID(); });
}

void RandomPeer::Meddle(int seconds) {
  constexpr rt::Vec2 kSteps[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};
  for (m_frame = 1; m_frame <= seconds * 30; ++m_frame) {
    if (m_frame % 30 == 1) LookAround();
    for (int i = 0; i < 3; ++i) SendAnything();
    if (m_frame % 900 == 0 && !m_isHost) ComeAgain();
    honest().Steer(m_frame % 30 > 20 ? kSteps[m_frame / 30 % 4] : rt::Vec2());
    Frames();
    if (m_frame % 30 == 0) Check();
  }
}

void RandomPeer::GoOnFromTheSave(const Visit& visit) {
  players = {players[0]};
  for (auto& [loid, place] : m_start) game::TQEvents::SendM2A_Transform(loid, game::Transformation(place).Clone());
  Wait(1);
  App::SaveUnasked();
  Continue();
  CompareBelongings("by the load", leader().hero());
  if (visit.place == kWoods.place) {  // the block may be out of reach, but not at the next visit
    App::LoadMap();
    UntilShown();
    App::LoadLevel(std::string(visit.place));
    UntilShown();
  }
  TidyUp();
  int frames = 0;
  afterFrame = [&] {
    if (++frames > 30 * 900) leader().GiveUp("the end of the place");
  };
  leader().alert = true;
  PlayThrough(visit);
}

void RandomPeer::Play(bool isHost) {
  m_isHost = isHost;
  const Visit* const visits[] = {
      &kCampWithTheHammer, &kWoods,     &kArchive, &kTollYard, &kInnYard,   &kInnRoom, &kBridge,
      &kGraveyard,         &kMill,      &kMire,    &kStilts,   &kLabyrinth, &kReeds,   &kCellar,
      &kVillageBesieged,   &kStoneRing, &kSpring};
  const std::string place = Setting("PLACE", "level_camp");
  const bool onMap = place == game::Game::mapLocationID;
  auto found = std::ranges::find(visits, place, &Visit::place);
  const Visit& visit = found == std::end(visits) ? kCampWithTheHammer : **found;

  Begin(visit);
  if (onMap) App::LoadMap();
  Meddle(std::stoi(Setting("RANDOM_SECONDS", "15")));
  if (isHost) Leave(honest());
  else rogue().Do(&App::LoadMainMenu);
  TakeErrors();
  if (isHost) honest().Do([&] { CompareBelongings("on the way home", *App::LoadHeroFromSave(0)); });
  else if (!onMap) GoOnFromTheSave(visit);
}

TEST_F(RandomPeer, AsAGuestSpoilsNothing) {
  Play(false);
}

TEST_F(RandomPeer, AsAHostKeepsNobody) {
  Play(true);
}

}  // namespace
}  // namespace story
