// Players who don't care for the story: they go from thing to thing, and press whatever comes to mind. Whatever they
// do, nothing may break, and all that one could do before can still be done. A long run, and one finding again:
//
//   RANDOM_SECONDS=900 SEED=7 build/release/test_story --gtest_filter='*RandomPlayers*/level_woods_Online'
//
// The seed also decides how the evening is: see Evening. Each run ends with a line that says where its time went and
// what they did how often. What stays near zero there isn't tested.

#include <filesystem>

#include "app/app.h"
#include "app/scene_flow.h"
#include "characters/hero/hero.h"
#include "engine/space/nav_mesh_areas.h"
#include "game/events/heroes.h"
#include "game/location/interactable.h"
#include "game/location/location.h"
#include "input/game_input.h"
#include "kit/referee.h"
#include "net/net_server.h"
#include "random_players_diary.h"
#include "runtime/nav/navigation.h"
#include "runtime/scene/world.h"
#include "shell/game_starts.h"
#include "shell/on_ui_type.h"
#include "shell/saves/save_lock.h"
#include "visit.h"

namespace story {
namespace {

using kit::Referee;

// Where the players are sent. Arenas and keeps have no visit, and can't be played online.
struct Home {
  std::string_view name;
  const Visit* visit = nullptr;
  // a quest variable to set at the start, for a state that random players would never reach
  std::string_view done = {};
};

constexpr Home kStoryPlaces[] = {
    {"level_camp", &kCamp},
    {"level_woods", &kWoods},
    {"level_random_dungeon", &kArchive},
    {"level_c2_big_gate", &kTollYard},
    {"level_c2_tavern_out", &kInnYard},
    {"level_c2_interior_tavern", &kInnRoom},
    {"level_c2_road_encounter_first_warrior", &kBridge},
    {"level_c2_north_graveyard", &kGraveyard},
    {"level_c2_bandits_camp", &kMill},
    {"level_c3_swamp_lord", &kMire},
    {"level_c3_bandits_camp", &kStilts},
    {"level_c3_labyrinth", &kLabyrinth},
    {"level_gloamfen_01", &kReeds},
    {"level_gloamfen_04", &kVillage},
    {"level_gloamfen_04_dungeon1", &kCellar},
    {"level_gloamfen_04_besieged", &kVillageBesieged, "gf_walls_done"},
    {"level_gloamfen_06", &kStoneRing},
    {"level_gloamfen_07", &kSpring},
};
constexpr Home kRoads[] = {{"level_tutorial_v2", &kDitch},
                           {"level_road_encounter_wolves", &kWolvesRoad},
                           {"level_road_encounter_tollmen", &kTollMenRoad},
                           {"level_road_treasure_cart", &kCartRoad}};
constexpr Home kStrongholds[] = {{"level_survival_graveyard"},
                                 {"level_survival_halloween"},
                                 {"level_survival_halloween_2019"},
                                 {"level_citadel_keep"}};

// The conditions of a run, which depend on its seed.
struct Evening {
  bool areMoved;     // now and then they are moved to a random thing; otherwise they hardly leave the entrance
  bool haveTools;    // more tools than a player has at this point of the story
  bool allHavePads;  // otherwise one player has keyboard and mouse
  bool isSlow;       // the frame rate is low and uneven

  explicit Evening(std::uint32_t seed)
      : areMoved(seed % 2), haveTools(seed / 2 % 2), allHavePads(seed % 3 == 0), isSlow(seed % 5 == 0) {}
};

const Outfit kTools{.items = {{"item_sc", 500},
                              {"item_bomb", 8},
                              {"item_defense_barricade", 8},
                              {"item_torch", 8},
                              {"item_wood", 8},
                              {"item_metal", 8},
                              {"item_skin", 8},
                              {"item_cloth", 8},
                              {"item_leather", 8},
                              {"item_crystal_blue", 3},
                              {"item_potion_speed", 8}}};
const Outfit kVeteran{.level = 10,
                      .items = {{"weapon_sword"}, {"weapon_thornblade"}, {"shield_01"}, {"item_potion_heal", 8}}};

constexpr std::string_view kCompanies[] = {"Alone", "OnCouch", "Online"};

std::string NameOf(const testing::TestParamInfo<std::tuple<Home, Party::Company>>& info) {
  const auto& [home, company] = info.param;
  return fmt::format("{}_{}", home.name, kCompanies[int(company)]);
}

class Careless : public Party {
 protected:
  void TearDown() override {
    for (const std::string& error : TakeErrors())  // who leaves in the middle of a talk finds it at its beginning again
      EXPECT_TRUE(error.ends_with("detected save on dialog")) << error;
  }

  static float SecondsOr(float usual) {
    const char* setting = std::getenv("RANDOM_SECONDS");
    return setting ? float(std::atof(setting)) : usual;
  }
};

class Meddling : public Careless {
 protected:
  void MeddleIn(const Home& home, Company company, float seconds) {
    m_home = home;
    m_company = company;
    unevenFrames = m_evening.isSlow;
    SetOut();
    afterFrame = [this] {
      m_referee.Look(players);
      m_diary.Look(players);
      for (Player* player : players)
        if (HasLeft(*player)) player->Rest();  // otherwise it could press "quit" in the main menu
    };
    float elsewhere = 0, nextPause = 20;
    for (int pauses = 0; m_referee.seconds() < seconds && m_referee.findings() < 5; Frames()) {
      for (Player* guest : players)
        if (guest != &leader() && HasLeft(*guest)) ComeBack(*guest);
      if (m_dice() % 20 == 0) UseTheMouse(*players[m_dice() % players.size()]);
      elsewhere = IsHome() ? 0 : elsewhere + kFrame;
      if (HasLeft(leader()) || (elsewhere > 10 && !IsAsked())) GoHome(), elsewhere = 0;
      if (m_referee.seconds() < nextPause || !leader().isPlaying() || App::game()->onDialog()) continue;
      Pause(++pauses);
      nextPause = m_referee.seconds() + 20;
    }
    fmt::print("{} {}, seed {}: {} findings; {}\n", m_home.name, kCompanies[int(company)], seed, m_referee.findings(),
               m_diary.Summary());
  }

 private:
  std::string place() const { return std::string(m_home.visit ? m_home.visit->place : m_home.name); }

  static bool HasLeft(const Player& player) {
    return player.Do([] { return App::isInMainMenu() && !App::isLoadingShown(); });
  }
  bool IsHome() { return leader().isPlaying() && leader().locationID() == place(); }
  // Whether the game waits for an answer: a window, a dialogue, or the question after a death.
  bool IsAsked() {
    return leader().isPlaying() &&
           (App::onUI() != rpg::OnUIType::None || App::game()->onDialog() || !leader().hero().alive());
  }
  // Presses anything that a window shows, or drags it onto something else.
  void UseTheMouse(Player& player) {
    using enum rpg::OnUIType;
    if (player.hasGamepad() || !player.isPlaying()) return;
    player.Do([&] {
      if (!std::ranges::count(std::array{OnUI, OnChest, OnShop}, App::onUI())) return;  // others offer ways to leave
      const std::vector<std::string> offers = kit::UiDriver::Offers();
      if (offers.empty()) return;
      auto any = [&] { return offers[m_dice() % offers.size()]; };
      kit::UiDriver& mouse = player.machine().ui();
      void(m_dice() % 3 ? mouse.Drag(any(), any()) : mouse.Press(any()));
    });
  }

  void MeddleAll() {
    for (Player* player : players) player->ActAtRandom(++m_chance);
  }

  // --- entering the location, and returning to it
  void SetOut() {
    m_hands = m_evening.allHavePads && m_company != Company::Online ? Hands::Gamepad : Hands::Keyboard;
    if (m_home.visit) {
      Visit visit = *m_home.visit;
      if (!m_home.done.empty()) visit.outfit.variables.push_back({m_home.done, "true"});
      Arrive(visit, m_company);
    } else {
      EnterStronghold();
    }
    for (Player* player : players) {
      Learn(*player);
      if (!m_evening.haveTools) continue;
      Equip(*player, kTools);
      // a new level brings points to spend
      rpg::game::TQEvents::SendM2A_AddExperience(player->heroID(), player->hero().GetNextLevelExperience());
    }
    MeddleAll();
  }

  // Learns all skills that the hero's level allows. Only the first three get a quick slot, so each seed begins with
  // another one.
  void Learn(Player& player) {
    rt::Peer::Scope scope(player.machine().peer());
    const auto& skills = rt::TypeOf<rpg::gameitem::HeroKinds::SkillType>().enumerators;
    for (std::size_t i = 0; i < skills.size(); ++i) {
      const auto skill = rpg::gameitem::HeroKinds::SkillType(skills[(seed + i) % skills.size()].second);
      if (player.hero().IsSkillAvailable(skill)) player.hero().UpgradeSkill(skill);
    }
  }

  void EnterStronghold() {
    if (players.empty()) {
      players = {&Launch(m_hands)};
      while (m_company == Company::Couch && players.size() < 2 + seed % 3)
        players.push_back(&AddPlayer(machine(), Hands::Gamepad, int(players.size())));
    }
    const bool isCouch = m_company == Company::Couch;
    App::StartSurvival(place(), isCouch ? TakeSeats() : std::vector<App::CouchPlayer>());
    UntilShown();
    if (!m_evening.haveTools) return;
    for (Player* player : players) Equip(*player, kVeteran);
  }

  void GoHome() {
    if (App::isLoadingShown()) return;  // this may be the way to the main menu, which has closed the server
    if (App::isInMainMenu()) {
      for (Player* guest : players) guest->Rest();
      Wait(1);                       // one of them may just have answered
      for (Player* guest : players)  // guests may still see the message that the game is over
        if (guest->Sees("_DisconnectedWindow/Ok")) guest->Press("_DisconnectedWindow/Ok");
      if (!std::ranges::all_of(players, [](Player* player) { return HasLeft(*player); })) return;
      // the host may have left before they had his game: the lobby, in which these players aren't, notices that
      for (Player* guest : players)
        if (guest->Do(&App::isCoop)) guest->Do(&App::ReinitServer);
      for (bool plugged : {false, true})  // plugs the gamepads in again in the order of the players
        for (Player* player : players)
          if (player->hasGamepad()) plugged ? player->gamepad().Plug() : player->gamepad().Unplug();
      m_home.visit ? Resume() : EnterStronghold();
      MeddleAll();
    } else if (m_home.visit) App::LoadLevel(place());
    else App::LoadMainMenu();
  }

  void Resume() {
    switch (m_company) {
      case Company::Alone: Play({}); break;
      case Company::Couch: PlayOnCouch({}, int(players.size())); break;
      case Company::Online: Rejoin(leader()); UntilShown();
    }
  }

  void ComeBack(Player& guest) {
    if (!leader().isPlaying() || !App::isCoop()) return;
    Rejoin(guest);
    Wait(5);
    guest.ActAtRandom(++m_chance);
    m_diary.Enter("joined");
  }

  // --- pauses, in which the referee checks more
  void Pause(int number) {
    if (m_company != Company::Online && number % 2) {  // as if the player switched to another window
      rt::World::current().Pause(true);
      Frames(3);
      rt::World::current().Pause(false);
    }
    m_referee.ExpectThemToGoOn(players);
    const bool isCalm = IsHome() && !IsAsked();
    if (isCalm && m_home.visit && m_company != Company::Online && number % 6 == 0) ExpectASaveToKeepAll(number / 6);
    if (isCalm && m_evening.areMoved && number % 2 == 0) GoToAnyThing();
    MeddleAll();
  }

  void ExpectASaveToKeepAll(int number) {
    if (rpg::GameHelpers::isGFCitadelDisableSavesOn()) return;  // nothing is saved during a siege
    m_referee.ExpectASaveToKeepAll(players, [&] {
      afterFrame = {};
      std::array<std::function<void()>, 3>{&App::Autosave, &App::SaveGame, &App::SaveAndQuit}[number % 3]();
      Restart(machine());
      Resume();
    });
    m_diary.Enter("saved");
  }

  // Moves the players to a random thing, since they wouldn't get that far by themselves. Online, guests have to walk
  // there.
  void GoToAnyThing() {
    const rt::NavFilter heroes{.agentType = rpg::NavMeshAreas::kHeroAgent};
    auto hasRoom = [&](rt::Vec3 at) {  // excludes corners behind things
      for (float turn = 0; turn < 360; turn += 45) {
        const rt::Vec3 wanted = at + rt::Quat::Euler(0, turn, 0) * rt::kRight * 3;
        rt::NavPath way;
        if (rt::Navigation::FindPath(at, wanted, heroes, way) && !way.corners().empty() &&
            Distance(way.corners().back(), wanted) < 0.6f)
          return true;
      }
      return false;
    };
    struct Goal {
      rt::Vec3 thing, beside;
    };
    std::vector<Goal> toUse, others;
    for (const auto* object : App::game()->location()->GetAllLocationObjects()) {
      if (!object->hasTransform() || !object->active() || App::game()->GetHero(object->loid())) continue;
      const rt::Vec3 thing(object->transform().position);
      if (rt::NavHit hit; rt::Navigation::FindGround(thing, 1.5f, heroes, hit) && hasRoom(hit.position))
        (object->behaviorAs<rpg::location::Interactable>() ? toUse : others).push_back({thing, hit.position});
    }
    const std::vector<Goal>& goals = toUse.empty() || (m_dice() % 2 && !others.empty()) ? others : toUse;
    if (goals.empty()) return;
    const auto [thing, beside] = goals[m_dice() % goals.size()];
    for (Player* player : players) {
      auto* figure = rpg::gameobject::GameItemObject::GetByLOID(player->heroID());
      if (&player->machine() != &machine() || !figure || !player->hero().alive()) continue;
      App::game()->location()->SetObjectState_Transform(player->heroID(), rpg::game::Position(beside), {});
      figure->transform().SetPosition(beside);
      player->hero().SetHealth(float(player->hero().maxHealth()));
    }
    leader().Steer({thing.x - beside.x, thing.z - beside.z});
    Frames(6);
    leader().Rest();
    leader().Tap(ControlType::Action);
    m_diary.Enter("moved");
    if (m_company != Company::Online) return;
    Regroup();
    Wait(10);
  }

  Home m_home;
  Company m_company{};
  const Evening m_evening{seed};
  Referee m_referee;
  Diary m_diary;
  std::mt19937 m_dice{seed};
  std::uint32_t m_chance = seed * 1000;  // the seed of the next player's random presses
};

class RandomPlayers : public Meddling, public testing::WithParamInterface<std::tuple<Home, Party::Company>> {};
TEST_P(RandomPlayers, LongNeverGetStuckOrLoseProgress) {
  MeddleIn(std::get<Home>(GetParam()), std::get<Company>(GetParam()), SecondsOr(300));
}

using enum Party::Company;
using testing::Combine, testing::Values, testing::ValuesIn;
INSTANTIATE_TEST_SUITE_P(Locations, RandomPlayers, Combine(ValuesIn(kStoryPlaces), Values(Alone, Couch, Online)),
                         NameOf);
INSTANTIATE_TEST_SUITE_P(Roads, RandomPlayers, Combine(ValuesIn(kRoads), Values(Alone, Couch, Online)), NameOf);
INSTANTIATE_TEST_SUITE_P(Arenas, RandomPlayers, Combine(ValuesIn(kStrongholds), Values(Alone, Couch)), NameOf);

// The short version for ./check: some seconds, in another place for each seed.
class FewRandomPlayers : public Meddling, public testing::WithParamInterface<Party::Company> {};
TEST_P(FewRandomPlayers, NeverGetStuckOrLoseProgress) {
  MeddleIn(kStoryPlaces[seed % std::size(kStoryPlaces)], GetParam(), SecondsOr(30));
}
INSTANTIATE_TEST_SUITE_P(, FewRandomPlayers, Values(Alone, Couch, Online),
                         [](const auto& row) { return std::string(kCompanies[int(row.param)]); });

// Players who press anything on the screen, from the main menu on: the lobby, the map, roads, arenas and endings.
class RandomMenuPresses : public Careless, public testing::WithParamInterface<Party::Company> {
 protected:
  void SetOut() {
    Visit visit = kStilts;
    for (const Home& home : kStoryPlaces) visit.outfit.open.push_back(home.visit->place);
    Arrive(visit);
    App::SaveGame();
    std::filesystem::copy(machine().folder(), m_saves.path(), std::filesystem::copy_options::recursive);
    if (GetParam() == Company::Couch) players.push_back(&AddPlayer(machine(), Hands::Gamepad, 1));
    while (GetParam() == Company::Online && players.size() < 3) players.push_back(&Launch());
    for (Player* player : players)
      if (player == &leader() || GetParam() == Company::Online) Begin(*player);
  }

  // Starts the player's game. The first player always gets the saves of somebody who has seen most of the story.
  void Begin(Player& player) {
    using std::filesystem::copy_options;
    if (&player == &leader())
      std::filesystem::copy(m_saves.path(), machine().folder(),
                            copy_options::recursive | copy_options::overwrite_existing);
    Restart(player.machine());
    if (GetParam() != Company::Online) return;
    Plug(player.machine());
    player.Do([] { App::server().SetPlayerName("Somebody"); });
  }

  void PressSomething(Player& player) {
    std::vector<std::string> offers = player.Do(&kit::UiDriver::Offers);
    auto isOfTheLobby = [](const std::string& path) {
      return std::ranges::any_of(std::array{"Coop", "Room", "CreateGame", "Enter"},
                                 [&](const char* word) { return path.find(word) != path.npos; });
    };
    if (GetParam() == Company::Online && m_dice() % 8 && std::ranges::any_of(offers, isOfTheLobby))
      std::erase_if(offers, std::not_fn(isOfTheLobby));
    if (offers.empty()) return player.Tap(ControlType::Cancel);  // perhaps the game waits for a new key binding
    m_lastOffer[&player] = m_frames;
    std::ranges::shuffle(offers, m_dice);
    offers.resize(std::min<std::size_t>(offers.size(), 4));
    const std::string& path =
        *std::ranges::min_element(offers, {}, [&](const auto& offer) { return m_pressed[offer]; });
    if (player.Do([&] { return bool(player.machine().ui().Press(path)); })) ++m_pressed[path];
    if (m_dice() % 20 == 0) player.machine().keyboard().Type(m_dice() % 4 ? "Ann" : "Ä\"ß,{}/..");
  }

  kit::TemporaryFolder m_saves;
  std::map<Player*, int> m_lastOffer;  // the frame in which the player last had something to press
  std::map<std::string, int> m_pressed;
  std::mt19937 m_dice{seed};
  int m_frames = 0;
};

TEST_P(RandomMenuPresses, LongNeverLeavePlayerStuck) {
  SetOut();
  const bool areApart = GetParam() == Company::Online;
  Referee referee;
  Diary diary;
  std::set<Player*> playing;
  for (const float end = SecondsOr(300) / kFrame; float(m_frames) < end && referee.findings() < 5; ++m_frames) {
    Frames();
    for (Player* player : players) {
      if (player == &leader() || areApart) diary.Look({player});
      if (player->Do([] { return rt::World::current().isQuitting(); })) Begin(*player);
      const bool isFree = player->isPlaying() && player->Do([] { return App::onUI() == rpg::OnUIType::None; });
      if (isFree || player->onMap()) m_lastOffer[player] = m_frames;
      EXPECT_NE(m_frames - m_lastOffer[player], 90 * 30)
          << "nothing to press: " << player->machine().PictureOfFailure();
      if (const bool plays = player->isPlaying(); plays != playing.contains(player)) {
        plays ? player->ActAtRandom(seed * 1000 + std::uint32_t(m_frames)) : player->Rest();
        plays ? void(playing.insert(player)) : void(playing.erase(player));
      }
      if (m_dice() % (isFree ? 900 : 12) == 0) PressSomething(*player);
    }
    if (m_frames % 1500 != 1499) continue;
    for (Player* player : players)
      if (player == &leader() || areApart) {
        referee.ExpectThemToGoOn(areApart ? std::vector{player} : players);
        if (m_dice() % 3 == 0) Begin(*player);  // otherwise they would play the same game for hours
      }
    playing.clear();
  }
  fmt::print("the menus {}, seed {}: {} findings; {} buttons; {}\n", kCompanies[int(GetParam())], seed,
             referee.findings(), m_pressed.size(), diary.Summary());
}
INSTANTIATE_TEST_SUITE_P(, RandomMenuPresses, Values(Alone, Couch, Online),
                         [](const auto& row) { return std::string(kCompanies[int(row.param)]); });

// Who has tried, broken and carried about whatever there is can still do what the story asks for.
class AfterRandomPlay : public Careless, public testing::WithParamInterface<Home> {};

TEST_P(AfterRandomPlay, LongEveryLocationCanBeFinished) {
  const Visit& visit = *GetParam().visit;
  Player& player = Arrive(visit);
  player.alert = true;  // it isn't about the fights
  player.ActAtRandom(seed);
  for (int frames = 0; frames < 180 * 30 && player.isPlaying() && player.locationID() == visit.place; ++frames)
    Frames();
  player.Rest();
  UntilShown();
  if (App::isInMainMenu()) player.Press("_Single/Slot0");
  UntilShown();
  rpg::GameInput::ResetToDefaults();                   // it may have bound other keys
  Equip(player, Outfit{.items = visit.outfit.items});  // and may have lost anything
  App::LoadMap();
  UntilShown();
  App::LoadLevel(std::string(visit.place));
  UntilShown();
  PlayThrough(visit);
}

INSTANTIATE_TEST_SUITE_P(In, AfterRandomPlay, ValuesIn(kStoryPlaces),
                         [](const auto& row) { return std::string(row.param.name); });

}  // namespace
}  // namespace story
