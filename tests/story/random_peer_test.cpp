// A dishonest player, dealt by dice: it sends whatever the tables of events allow, with values that make sense in the
// running game. The honest one beside it can act or leave, has what was his, and can save, load and finish the place.
//
//   RANDOM_SECONDS=600 SEED=7 PLACE=level_c3_labyrinth build/release/test_story --gtest_filter='RandomPeer.*'
//
// TAPE=file keeps its messages, a line each.

#include <fstream>

#include "data/game_item_manager.h"
#include "engine/space/nav_mesh_areas.h"
#include "foundation/record_json.h"
#include "game/events/all_events.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "kit/random_messages.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "runtime/nav/navigation.h"
#include "shell/saves/saves.h"
#include "visit.h"

namespace story {
namespace {

using namespace rpg;
using game::TQEventType;
using Bag = gameitem::Hero::BackpackType;

class RandomPeer : public Party {
 protected:
  static std::string Setting(const char* name, const char* usual) {
    const char* text = std::getenv(name);
    return text ? text : usual;
  }

  void SendAnything(int number) {
    const auto message = honest().Do([&] { return m_messages.Next(number); });
    if (message.code == 0) return;
    m_tape << fmt::format("{} {}", m_frame, message.meaning) << std::endl;
    rogue().Do(
        [&] { App::server().relay().RaiseEvent(std::uint8_t(message.code), message.bytes, rt::net::Group::Others); });
  }
  void LookAround() {
    m_messages.ids = {{"nothing", ""}, {"hero", "hero"}, {"rogue", rogue().heroID()}, {"honest", honest().heroID()}};
    m_messages.places = {m_honestAt};
    if (rogue().isPlaying()) m_messages.places.push_back(rogue().position());
    m_messages.LookAround();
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
    Expect("is somewhere", player.isPlaying() || player.onMap(), 70);
    if (!player.isPlaying()) return;
    const rt::Vec3 before = std::exchange(m_honestAt, player.position());
    rt::NavHit hit;
    auto stands = [&] { return rt::Navigation::FindGround(m_honestAt, 3, NavMeshAreas::heroWalkableMask(), hit); };
    Expect("lives", player.hero().alive(), 30);
    const bool acts = rt::Distance(m_honestAt, before) > 0.2f || player.Sees("WorldCanvas/ActionSign/Point") ||
                      player.Sees("_ExitWindow");
    Expect("can act", !player.hero().alive() || acts, 12);
    Expect("stands in the world", player.Do(stands), 10);
  }
  void Check() {
    if (!m_isHost) CheckHost();
    else if (honest().isPlaying()) m_honestAt = honest().position();
    if (honest().isPlaying())
      honest().Do(
          [&] { CompareBelongings(honest().hero().alive() ? "while it plays" : "by its death", honest().hero()); });

    constexpr int kGrowth = 300, kStart = 150;  // kB of saves, and MB of memory; frames
    const double saves = honest().machine().SavesInKB(), memory = kit::MemoryInMB();
    const double work = double(std::clock() - std::exchange(m_clock, std::clock())) / CLOCKS_PER_SEC;
    if (m_frame <= kStart) {
      m_usual = {saves, memory};
      return;
    }
    Expect("has small saves", saves < m_usual.first + kGrowth, 1);
    Expect("has memory", memory < m_usual.second + kGrowth, 1);
    Expect("has quick frames", work < 2, 3);
  }

  void Leave() {
    try {
      honest().LeaveGame();
    } catch (const std::exception& e) {
      Report("can leave", e.what());
    }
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
  void ActAtRandom(int seconds);
  void ComeAgain();  // under a new number, to which the others owe a fresh start
  void GoOnFromTheSave(const Visit& visit);
  void Play(bool isHost);

  Player& rogue() { return *players[m_isHost ? 0 : 1]; }
  Player& honest() { return *players[m_isHost ? 1 : 0]; }

  bool m_isHost = false;
  int m_frame = 0;
  kit::RandomMessages m_messages;
  rt::Vec3 m_honestAt;
  std::ofstream m_tape{Setting("TAPE", "/dev/null")};
  std::set<std::string> m_found;
  std::map<std::string, int> m_badSeconds, m_belongings;
  std::map<std::string, game::Position> m_start;  // where the host stood, and all that he can carry
  std::pair<double, double> m_usual;
  std::clock_t m_clock = 0;
};

void RandomPeer::Begin(const Visit& visit) {
  players = PlayOnline(visit.place, 2);
  for (Player* player : players) {
    Equip(*player, visit.outfit);
    player->Do([] { App::SaveCurrentLocationState(); });  // who falls loses only what he has found since
  }
  m_messages.seed = seed;
  m_messages.isMaster = m_isHost;
  m_messages.heroID = rogue().heroID();
  m_messages.actorID = rogue().Do([] { return App::server().netPlayerID(); });
  m_messages.spares =
      [this](const game::IEvent& e) {  // using things takes the story further: only with every second seed
        return seed % 2 && e.eventType() == TQEventType::A2M_Interact;
      };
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
  for (int i = 0; i < 900 && !rogue().isPlaying(); ++i) Frames();
  m_messages.actorID = rogue().Do([] { return App::server().netPlayerID(); });
}

void RandomPeer::ActAtRandom(int seconds) {
  constexpr rt::Vec2 kSteps[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};
  for (m_frame = 1; m_frame <= seconds * 30; ++m_frame) {
    if (m_frame % 30 == 1) LookAround();
    for (int i = 0; i < 3; ++i) SendAnything(3 * m_frame + i);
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
  App::Autosave();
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
  ActAtRandom(std::stoi(Setting("RANDOM_SECONDS", "15")));
  if (isHost) Leave();
  else rogue().Do(&App::LoadMainMenu);
  Wait(1);  // what was refused is tried again for a moment
  TakeErrors();
  if (isHost) honest().Do([&] { CompareBelongings("on the way home", *App::LoadHeroFromSave(0)); });
  else if (!onMap) GoOnFromTheSave(visit);
}

TEST_F(RandomPeer, AsGuestCannotHarmHostsGame) {
  Play(false);
}

TEST_F(RandomPeer, AsHostCannotTrapGuest) {
  Play(true);
}

}  // namespace
}  // namespace story
