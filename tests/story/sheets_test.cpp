// Pictures of the whole story, to be looked at one by one: each arrival, talk, window, kind of foe and ending, in both
// ways of drawing and at the three usual shapes of a screen, and of each place what lies along the way. Run by hand,
// from a copy of the project if you go on working meanwhile:
//
//   SHEETS=FOLDER build/release/test_story --gtest_filter='PictureSheets*'
//   SHEETS=FOLDER SHEETS_LANGUAGE=de ...                              only what holds words
//   SHEETS=FOLDER SHEETS_SHAPES=3 ...                                 only low quality; 1: only at 1280x720
//   SHEETS=FOLDER SHEETS_PLACE=level_woods ... --gtest_filter='PictureSheets.ShowOneLocation'
//
// Each moment is drawn by a copy of the process, which may open what it likes: the story goes on as if nothing had
// been.
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <set>

#include "app/scene_flow.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/location/bosses.h"
#include "game/location/location.h"
#include "game/location/location_object.h"
#include "game/location/targets.h"
#include "net/net_server.h"
#include "runtime/core/files.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "shell/build_settings.h"
#include "shell/client_events.h"
#include "shell/game_starts.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/saves.h"
#include "shell/saves/story_complete_data.h"
#include "shell/settings.h"
#include "stage/margin_note.h"
#include "ui/framework/window.h"
#include "ui/hud/hud.h"
#include "ui/hud/notices/ui_notification.h"
#include "whole_story.h"

namespace story {
namespace {

struct Shape {
  const char* name;
  int width, height;
  bool lowQuality;
};
constexpr Shape kShapes[] = {{"a", 1280, 720, true},           {"b-4x3", 1024, 768, true},
                             {"c-21x9", 2560, 1080, true},     {"d-full", 1280, 720, false},
                             {"e-full-4x3", 1024, 768, false}, {"f-full-21x9", 2560, 1080, false}};
constexpr std::size_t kAll = std::size(kShapes), kTwo = 2, kOne = 1;

class PictureSheets : public WholeStory {
 protected:
  PictureSheets() {
    if (const char* folder = std::getenv("SHEETS")) m_folder = folder;
    if (const char* language = std::getenv("SHEETS_LANGUAGE")) setenv("LC_ALL", language, true), m_onlyWords = true;
    if (const char* shapes = std::getenv("SHEETS_SHAPES")) m_mostShapes = std::size_t(std::atoi(shapes));
    afterFrame = [this] {
      if (m_watches && !m_copy && !m_folder.empty() && machine().isRunning()) Watch();
    };
  }

  ~PictureSheets() override {
    setenv("LC_ALL", "C", true);
    WaitForCopies();
  }

  void SetUp() override {
    if (m_folder.empty()) GTEST_SKIP() << "SHEETS names no folder";
    std::filesystem::create_directories(m_folder);
  }

  // Lets a copy of the process do something and take pictures of it.
  void Aside(const std::function<void()>& action) {
    constexpr int kMostCopies = 6;
    std::fflush(nullptr);
    if (m_copies == kMostCopies) wait(nullptr), --m_copies;
    ++m_copies;
    ++m_moment;
    if (fork() != 0) return;
    m_copy = true;
    for (Player* player : players) player->Rest();
    m_copies = 0;
    alarm(240);  // a thread that bakes the ground is not copied, and would be waited for
    machine().OpenScreen();
    try {
      action();
    } catch (const std::exception& error) {
      fmt::print("moment {}: {}\n", m_moment, error.what());
    }
    WaitForCopies();
    std::fflush(nullptr);
    _exit(0);
  }

  void WatchAgain() { m_copy = false; }  // in a copy
  void WatchNothing() { m_watches = false; }

  // In a copy: what shows now.
  void Shoot(std::string_view what, std::size_t shapes = kAll) {
    for (const Shape& shape : std::span(kShapes).first(std::min(shapes, m_mostShapes))) {
      rt::Display display = rt::Graphics::display();
      std::tie(display.width, display.height, display.lowQuality) =
          std::tuple(shape.width, shape.height, shape.lowQuality);
      rt::Graphics::SetDisplay(display);
      Frames(2);
      std::string name = fmt::format("{:03}_{}_{}.{}.png", m_moment, Place(), what, shape.name);
      std::ranges::replace_if(
          name, [](char letter) { return !std::isalnum(letter) && !strchr("_.-", letter); }, '-');
      rt::WriteFile(std::filesystem::path(m_folder) / name, rt::Graphics::Screenshot(shape.width)->ToPng());
    }
    rt::Display display = rt::Graphics::display();
    std::tie(display.width, display.height) = std::pair(1280, 720);
    rt::Graphics::SetDisplay(display);
  }

  std::string Place() {
    if (leader().isPlaying()) return leader().locationID().substr(std::string_view("level_").size());
    return rt::World::current().activeScene().name();
  }

  // The intro and the endings, which nobody hurries here.
  void WatchToTheEnd(const std::string& scene) {
    const int pages = scene == "intro" ? 1 : 2;
    for (int page = 0; page < pages && Place() == scene; ++page) Wait(4), Shoot(fmt::format("page{}", page));
  }

  void WatchOnly(const Visit& visit) {
    m_watches = false;
    Arrive(visit);
    m_watches = true;
    PlayThrough(visit);
  }

  void TourTheMenu() {
    const std::vector<std::pair<std::string, std::vector<std::string_view>>> pages{
        {"single", {}},
        {"look", {"_Single/New"}},
        {"difficulty", {"_Single/New", "Next"}},
        {"couch", {"_ButtonCouch"}},
        {"couch_start", {"_ButtonCouch", "_Couch/New"}},
        {"lobby", {"_ButtonCoop", "Choices/Lan"}},
        {"lobby_create", {"_ButtonCoop", "Choices/Lan", "_ButtonCreateCoopGame"}},
        {"achievements", {"OpenAchievements"}},
        {"about", {"About"}},
        {"report", {"About", "_ButtonReport"}},
        {"arena", {"_GraveyardEvent/_ButtonPlay"}},
        {"halloween", {"_HalloweenEvent/_ButtonPlay"}},
        {"delete", {"_Single/Delete"}},
        {"exit", {"_ButtonExit"}}};
    for (const auto& [name, presses] : pages)
      Aside([&] {
        EndTheGame();  // as in ShootInMenu
        if (name.starts_with("lobby")) Plug(machine());
        for (std::string_view path : presses) leader().Press(path), Wait(1);
        Wait(1);
        Shoot("menu_" + name);
      });
    TourTheOptions();
  }

  void TourTheOptions() {
    Aside([&] {
      leader().Press("OpenOptions");
      Wait(0.5f);
      for (const char* tab : {"Controls", "Graphics", "Audio", "Game", "Language"}) {
        leader().Press(fmt::format("_Toggle{}", tab));
        Wait(0.5f);
        Shoot(fmt::format("options_{}", tab));
      }
    });
  }

  // What a copy shows after some presses.
  void ShootAfter(std::string_view what, const std::vector<std::string_view>& presses = {}) {
    Aside([&] {
      for (std::string_view path : presses) leader().Press(path), Wait(0.5f);
      Wait(0.5f);
      Shoot(what);
    });
  }
  void ShootAfter(std::string_view what, const std::function<void()>& action, float seconds = 0.8f) {
    Aside([&] { action(), Wait(seconds), Shoot(what); });
  }

  // The menu draws its heroes once, and a copy is the first to have a screen.
  void ShootInMenu(std::string_view what, const std::vector<std::string_view>& presses = {}) {
    Aside([&] {
      EndTheGame();
      for (std::string_view path : presses) leader().Press(path), Wait(0.5f);
      Wait(0.5f);
      Shoot(what);
    });
  }

  void EndTheGame() {
    App::LoadMainMenu();
    Frames(2);
    UntilShown();
  }

  static void Fell(Player& player) {
    player.Do([&] { rpg::game::TQEvents::SendA2A_Die(player.heroID(), rpg::game::DamageType::Hit); });
  }

  // What the company of others adds to the screen.
  void TourTheCompany(const std::string& name) {
    Player& other = *players.back();
    ShootAfter(name);
    ShootAfter(name + "_apart", [&] {
      constexpr rt::Vec2 kWays[] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};
      for (std::size_t i = 0; i < players.size(); ++i) players[i]->Steer(kWays[i]);
      Wait(1.5f);
    });
    ShootAfter(
        name + "_fallen", [&] { Fell(other); }, 2);
    ShootAfter(name + "_backpack", [&] { other.Tap(ControlType::Inventory); });
    ShootAfter(name + "_map", [&] { leader().Tap(ControlType::Map); });
    ShootAfter(name + "_exit",
               [&] { other.Do([&] { rpg::game::TQEvents::SendS2S_ExitLocation(other.heroID(), {"level_map"}); }); });
  }

  // Where leaving costs something.
  void ShootTheLoss(const std::string& name) {
    ShootAfter(name, [&] {
      Wait(6);  // or there would be nothing to lose
      leader().Tap(ControlType::Pause);
      leader().Press("_PauseWindow/Exit");
    });
  }

  // The first stack in the leader's backpack, about which a window asks how many.
  std::string Stack() {
    const auto& slots = leader().hero().backpack().slots();
    const auto stack = std::ranges::find_if(slots, [](auto& slot) { return slot.amount() > 1; });
    return fmt::format("Carried/Slot{}", stack - slots.begin());
  }

  // What every player opens, with what this hero has.
  void TourTheWindows() {
    using enum ControlType;
    for (auto [name, control] : {std::pair{"backpack", Inventory},
                                 {"hero", Character},
                                 {"quests", Quests},
                                 {"journal", Journal},
                                 {"pause", Pause},
                                 {"gestures", SocialMenu},
                                 {"signs", SocialMenu2}})
      Aside([&] {
        leader().Rest();
        leader().Tap(control);
        Wait(0.7f);
        Shoot(fmt::format("window_{}", name));
        if (control != Journal) return;
        leader().Tap(TabRight);
        Wait(0.7f);
        Shoot("window_people");
      });
    Aside([&] {
      leader().Tap(Character);
      leader().Press("RoundAttack/Info");
      Wait(0.7f);
      Shoot("window_skill");
    });
    Aside([&] {
      leader().Tap(Inventory);
      leader().Press("Carried/Slot0");
      Wait(0.7f);
      Shoot("window_item");
    });
  }

  // Before the game is closed and started again: they hold the lock of its saves.
  void WaitForCopies() {
    for (; m_copies > 0; --m_copies) wait(nullptr);
  }

 private:
  bool IsNew(std::string what) { return m_seen.insert(std::move(what)).second; }

  void Watch() {
    const std::string place = Place();
    if (place != m_place) m_place = place, m_age = 0;
    m_age += kFrame;
    if (App::isLoadingShown()) {
      if (m_age > 0.5f && App::game() && IsNew("loading " + App::game()->currentLocationID()))
        Aside([&] { Shoot("loading_" + App::game()->currentLocationID(), kOne); });
      return;
    }
    if (leader().isPlaying()) WatchLocation(place);
    else if (leader().onMap()) WatchMap();
    else if (!App::isInMainMenu() && IsNew(place)) Aside([&] { WatchToTheEnd(place); });
    for (rpg::ui::Window* window : rt::World::current().All<rpg::ui::Window>())
      if (const std::string& name = window->object().name();
          window->open() && IsNew(DiffersByPlace(name) ? place + name : name))
        Aside([&] { Wait(0.8f), Shoot("opened" + name); });
  }

  static bool DiffersByPlace(std::string_view window) { return window == "_ExitWindow" || window == "_ShopWindow"; }

  void WatchMap() {
    if (m_age < 1 || m_age >= 1 + kFrame) return;  // once each time
    const std::size_t shapes = IsNew("a journey") ? kAll : kOne;
    Aside([&] { Shoot("journey", shapes); });
  }

  void WatchLocation(const std::string& place) {
    if (m_age < 2.5f) return;  // a gate may still be closing, or the hero asleep
    if (App::onUI() == rpg::OnUIType::OnDialog) return WatchTalk(place);
    if (App::onUI() == rpg::OnUIType::None && IsNew(place)) TourThePlace(place);
    for (rpg::MarginNote* note : rt::World::current().All<rpg::MarginNote>())
      if (IsNew(fmt::format("{} {}", place, note->object().path()))) Aside([&] { Wait(0.6f), Shoot("note", kTwo); });
    for (auto* banner : rt::World::current().All<rpg::ui::UINotification>())
      if (!banner->hidden() && IsNew(place + " notice")) Aside([&] { Wait(0.5f), Shoot("notice", kTwo); });
    if (m_onlyWords || App::onUI() != rpg::OnUIType::None || !leader().hero().alive()) return;

    constexpr float kFar = 12, kNear = 2.5f;
    const rt::Vec3 here = leader().position();
    auto isNear = [&](const auto& view) { return view.first == place && Distance(view.second, here) < kFar; };
    if (std::ranges::none_of(m_views, isNear)) {
      m_views.emplace_back(place, here);
      Aside([&] { Shoot("view", kOne); });
    }
    for (auto* object : App::game()->location()->GetAllLocationObjects()) {
      auto* creature = object->behaviorAs<rpg::location::Enemy>();
      if (!creature || !creature->alive() || !object->active()) continue;
      const std::string kind = object->gameItem()->itemID();
      const bool boss = rpg::location::IsLivingBoss(object);
      const float away = Distance(rt::Vec3(object->transform().position), here);
      if (away < kNear && IsNew(place + " fight " + kind))
        Aside([&] { Wait(0.3f), Shoot("fight_" + kind, boss ? kAll : kOne); });
      if (boss && away < kFar && leader().IsAttacking(object->loid()) && IsNew(place + " blow " + kind))
        Aside([&] { Shoot("blow_" + kind); });
    }
  }

  void TourThePlace(const std::string& place) {
    Aside([&] { Shoot("arrival"); });
    Aside([&] {
      Wait(0.5f);  // the map shows where one has been while there was a screen
      leader().Tap(ControlType::Map);
      Wait(0.7f);
      Shoot("window_map");
    });
    if (place != "c2_tavern_out" && place != "gloamfen_01") return;
    TourTheWindows();
    Aside([&] {
      rpg::game::TQEvents::SendA2A_Die(leader().heroID(), rpg::game::DamageType::Hit);
      leader().Until("the death window", [&] { return leader().Sees("_RestartButton"); });
      Wait(1);
      Shoot("window_death");
    });
  }

  void WatchTalk(const std::string& place) {
    for (const char* box : {"_NPCDialog", "_HeroDialog", "_NPCDialogAnswer", "_HeroDialogAnswer", "_GotItemWindow"}) {
      if (!leader().Sees(fmt::format("{}/Speaker", box))) continue;
      const std::string speaker = leader().Read(fmt::format("{}/Speaker", box));
      if (!IsNew(fmt::format("{} {} {}", place, box, speaker))) continue;
      Aside([&] { Wait(0.5f), Shoot(fmt::format("talk{}_{}", box, speaker)); });
    }
  }

  std::string m_folder, m_place;
  std::set<std::string> m_seen;
  std::vector<std::pair<std::string, rt::Vec3>> m_views;  // by place
  float m_age = 0;                                        // of the place
  int m_moment = 0, m_copies = 0;
  std::size_t m_mostShapes = kAll;
  bool m_watches = true, m_copy = false, m_onlyWords = false;
};

TEST_F(PictureSheets, ShowWholeStory) {
  players = {&Launch()};
  TourTheMenu();
  PressEach({"_Single/New", "Next", "Done"});
  PlayToTheEnding();
  PlayGloamfen();
  TourTheMenu();
}

constexpr const Visit* kVisits[] = {&kDitch,
                                    &kCamp,
                                    &kWoods,
                                    &kArchive,
                                    &kCampWithTheHammer,
                                    &kTollYard,
                                    &kWolvesRoad,
                                    &kTollMenRoad,
                                    &kCartRoad,
                                    &kInnYard,
                                    &kInnRoom,
                                    &kInnYardAgain,
                                    &kBridge,
                                    &kGraveyard,
                                    &kMill,
                                    &kMire,
                                    &kStilts,
                                    &kLabyrinth,
                                    &kStiltsAfterTheStory,
                                    &kReeds,
                                    &kVillage,
                                    &kCellar,
                                    &kVillageBesieged,
                                    &kStoneRing,
                                    &kSpring};

TEST_F(PictureSheets, ShowOneLocation) {
  const char* place = std::getenv("SHEETS_PLACE");
  if (!place) GTEST_SKIP() << "SHEETS_PLACE names no place";
  for (const Visit* visit : kVisits)
    if (visit->place == place) WatchOnly(*visit);
}

// Trophies, what they open, and games to delete.
TEST_F(PictureSheets, ShowMenuAfterStory) {
  WatchNothing();
  Arrive(kSpring);
  for (int slot : {1, 2, 3}) {
    EndTheGame();
    App::StartSingle(slot, {}, {}, std::string(kWoods.place));
    UntilShown();
    App::SaveGame();
  }
  App::StoryCompleteData ending{.heroes = {{.hat = "hat_helmet", .weapon = "weapon_sword", .shield = "shield_02"}},
                                .princessSaved = true};
  for (std::string_view story : {App::STORY_COMPLETE_DATA_NAME, App::GF_STORY_COMPLETE_DATA_NAME})
    App::SaveCustomData(story, ending);
  App::social()->CompleteAchievement("survivalGraveyard");
  App::gameData().SetGameEvent("halloween");
  EndTheGame();
  ShootInMenu("single");
  ShootInMenu("achievements", {"_TrophySurvival/_Button"});
  ShootInMenu("delete", {"_Single/Delete"});
  ShootInMenu("delete_question", {"_Single/Delete", "_DeleteGameSaveWindow/Slot0"});
  auto shootTheEnding = [&](std::string_view trophy) {
    Aside([&] {
      leader().Press(fmt::format("{}/_Button", trophy));
      UntilShown();
      WatchToTheEnd(Place());
    });
  };
  shootTheEnding("_TrophyStory");
  shootTheEnding("_TrophyGloamfen");
  WaitForCopies();  // they read it, too
  ending.princessSaved = false;
  App::SaveCustomData(App::STORY_COMPLETE_DATA_NAME, ending);
  shootTheEnding("_TrophyStory");
}

TEST_F(PictureSheets, ShowCouchGame) {
  WatchNothing();
  players = {&Launch()};
  for (std::size_t count : {2, 4}) {
    while (players.size() < count) players.push_back(&AddPlayer(machine(), Hands::Gamepad, int(players.size())));
    PlayOnCouch(kWoods.place, int(count));
    Wait(3);
    TourTheCompany(fmt::format("couch{}", count));
    ShootTheLoss(fmt::format("couch{}_leave", count));
    if (count == 2)
      ShootAfter(
          "map", [&] { App::LoadMap(), UntilShown(); }, 2);
    EndTheGame();
  }
  Aside([&] {
    EndTheGame();
    PressEach({"_ButtonCouch", "_Couch/New", "Next"});
    Wait(0.5f), Shoot("seats");
    for (Player* player : players) {
      player->Tap(ControlType::Submit);
      if (player == players[0] || player == players[3]) Wait(0.5f), Shoot("choice");
      for (const char* path : {"_SelectHeroWindow/New", "Done"}) Frames(3), player->Press(path);
      Frames(3);
    }
    Wait(0.5f), Shoot("seated");
    for (Player* player : players) player->Tap(ControlType::Submit);
    Wait(0.5f), Shoot("countdown");
  });
}

TEST_F(PictureSheets, ShowLobby) {
  WatchNothing();
  Player &guest = Launch(Hands::Mouse), &host = Launch(Hands::Mouse);
  players = {&guest};
  ShootAfter("no_relay", {"_ButtonCoop", "Service/Online"});
  Aside([&] {
    Plug(guest.machine());
    for (rpg::CloudRegionCode region : rpg::NetServer::GetAvailableRegions())
      rpg::BuildSettings::Set(fmt::format("relay {}", region), "127.0.0.1");
    for (const char* path : {"_ButtonCoop", "Service/Online"}) guest.Press(path);
    guest.Until("the list of rooms", [&] { return guest.Sees("_ButtonCreateCoopGame"); });
    Wait(0.5f), Shoot("online");
    guest.Press("_DropdownCoopRegions");
    Wait(0.5f), Shoot("regions");
  });
  host.Do([] { App::server().SetPlayerName("Marit"); });
  for (Player* player : {&host, &guest}) {
    Plug(player->machine());
    for (const char* path : {"_ButtonCoop", "Service/Lan"}) player->Press(path);
    player->Until("the list of rooms", [&] { return player->Sees("_ButtonCreateCoopGame"); });
  }
  auto type = [&](std::string_view path, std::string_view text) { Wait(0.3f), machine().ui().Type(path, text); };
  Aside([&] {
    for (const char* path : {"_ButtonCreateCoopGame", "_CoopSelectSaveWindow/New", "Done", "Next"}) guest.Press(path);
    type("CreateGame/_GameName", "Mushrooms at sunrise");
    type("CreateGame/_Password", "quill");
    Shoot("create_game");
    guest.Press("_ButtonCreateGame");
    Wait(0.5f), Shoot("name");
  });
  host.Do([] { App::server().CreateGame("Mushrooms at sunrise", "quill", {}, false, 7, false, {}, {}); });
  guest.Until("the room in the list", [&] { return guest.Sees("Room/_PasswordLocked"); });
  App::server().SetPlayerName("Odo");
  ShootAfter("room");
  ShootAfter(
      "room_lost", [&] { line(1).cut = true; }, 20);
  Aside([&] {
    for (const char* password : {"thorn", "quill"}) {
      guest.Press("_Coop/Room");
      type("EnterPassword/_Password", password);
      if (password == std::string_view("thorn")) Shoot("password");
      guest.Press("EnterPassword/_ButtonSubmit");
      Wait(0.8f);
      if (guest.Sees("_ErrorWindow/Ok")) Shoot("refused"), guest.Press("_ErrorWindow/Ok");
    }
    for (const char* path : {"_SelectHeroWindow/New", "Done"}) guest.Press(path);
    Wait(1), Shoot("waiting");
  });
}

TEST_F(PictureSheets, ShowOnlineGame) {
  WatchNothing();
  players = PlayOnline(kCamp.place, 4);
  Wait(3);
  ShootAfter("talk", [&] { leader().Use("npc_smith"); });
  Aside([&] {
    players.back()->Use("npc_smith");
    Wait(0.8f), Shoot("talk_of_another");
    leader().Tap(ControlType::Cancel);
    Wait(0.8f), Shoot("leave_talk_of_another");
  });
  ShootAfter("close_in_talk", [&] {  // otherwise the game is saved when its master leaves, and nobody is asked
    leader().Use("npc_smith");
    Wait(6);
    rt::World::current().All<rpg::ui::HUD>().at(0)->MayClose();
  });
  TourTheCompany("online");
  ShootAfter("lost", [] { App::ReinitServer(); });
  ShootAfter(
      "map", [&] { App::LoadMap(), UntilShown(); }, 2);
}

// What one alone meets seldom.
TEST_F(PictureSheets, ShowRareWindows) {
  WatchNothing();
  Player& player = Arrive(kInnYard);
  Wait(3);
  player.Listen();
  Wait(1);
  ShootAfter("lost", [] { App::ReinitServer(); });
  ShootAfter("achievement", [] { App::social()->CompleteAchievement("questSmithHammer"); });
  ShootAfter("map_pause", [&] {
    App::LoadMap();
    UntilShown();
    Wait(2);
    player.Tap(ControlType::Pause);
  });
  EndTheGame();
  WaitForCopies();
  Arrive(kCampWithTheHammer);
  Wait(3);
  player.Listen();
  ShootAfter("chest", [&] { rpg::ClientEvents::SendEvent("open_storage", player.heroID()); });
  ShootAfter("drop_amount", [&] {
    player.Tap(ControlType::Inventory);
    PressEach({Stack(), "Details/Drop"});
  });
  Aside([&] {
    player.Talk("npc_huckster", {1});
    player.Use("shop_huckster");
    player.Until("the shop window", [] { return App::onUI() != rpg::OnUIType::None; });
    Frames(3);
    PressEach({"item_skin/Buy"});
    Wait(0.8f), Shoot("buy_amount");
    player.Tap(ControlType::Cancel);
    Frames(3);
    player.Tap(ControlType::TabRight);
    PressEach({"item_silver/Sell"});
    Wait(0.8f), Shoot("sell_amount");
  });
  App::LoadLevel(std::string(kVillageBesieged.place));
  UntilShown();
  Wait(3);
  player.Listen();
  rpg::GameHelpers::SetGFCitadelDisableSaves([] { return true; });  // as long as the bell rings
  ShootTheLoss("siege_leave");
  ShootAfter("siege_lost", [] { rpg::ClientEvents::SendEvent("show_gfcitadel_death_window"); });
}

TEST_F(PictureSheets, ShowArenaWindows) {
  WatchNothing();
  players = {&Launch()};
  for (const char* arena : {"level_survival_graveyard", "level_survival_halloween", "level_citadel_keep"}) {
    App::StartSurvival(arena);
    UntilShown();
    Wait(3);
    auto showing = [](const char* window, int wave) {
      return [=] { rpg::ClientEvents::SendEvent(fmt::format("show_survival_{}_window", window), wave); };
    };
    if (arena != std::string_view("level_citadel_keep")) {
      ShootAfter(
          "wave", [&] { leader().Use("lever"); }, 0.3f);
      ShootAfter("wave_complete", showing("wave_complete", 2));
      ShootAfter("win", showing("win", 0));
    }
    ShootTheLoss("leave");
    ShootAfter("fallen", [&] {
      Fell(leader());
      leader().Until("the window with the score", [&] { return leader().Sees("_SurvivalDeathWindow/_Caption"); });
    });
    WaitForCopies();
    Restart(machine());
  }
}

TEST_F(PictureSheets, ShowArenas) {
  players = {&Launch()};
  for (const char* arena : {"level_survival_graveyard", "level_survival_halloween", "level_citadel_keep"}) {
    App::StartSurvival(arena);
    UntilShown();
    leader().Run({0, 1}, 4);
    leader().Run({1, 0}, 4);
    WaitForCopies();
    Restart(machine());
  }
}

}  // namespace
}  // namespace story
