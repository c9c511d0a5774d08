// Pictures of the whole story, to be looked at one by one: each arrival, talk, window, kind of foe and ending, in both
// ways of drawing and at the three usual shapes of a screen, and of each place what lies along the way. Run by hand,
// from a copy of the project if you go on working meanwhile:
//
//   SHEETS=FOLDER build/release/test_story --gtest_filter='Sheets*'
//   SHEETS=FOLDER SHEETS_LANGUAGE=de ...                              only what holds words
//   SHEETS=FOLDER SHEETS_PLACE=level_woods ... --gtest_filter='Sheets.OfOnePlace'
//
// Each moment is drawn by a copy of the process, which may open what it likes: the story goes on as if nothing had
// been.
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <set>

#include "app/scene_flow.h"
#include "game/events/tq_events.h"
#include "game/location/location.h"
#include "game/location/location_object.h"
#include "game/location/targets.h"
#include "runtime/core/files.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "shell/game_starts.h"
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
  bool lightWay;
};
constexpr Shape kShapes[] = {{"a", 1280, 720, true},           {"b-4x3", 1024, 768, true},
                             {"c-21x9", 2560, 1080, true},     {"d-full", 1280, 720, false},
                             {"e-full-4x3", 1024, 768, false}, {"f-full-21x9", 2560, 1080, false}};
constexpr std::size_t kAll = std::size(kShapes), kTwo = 2, kOne = 1;

class Sheets : public WholeStory {
 protected:
  Sheets() {
    if (const char* folder = std::getenv("SHEETS")) m_folder = folder;
    if (const char* language = std::getenv("SHEETS_LANGUAGE")) setenv("LC_ALL", language, true), m_onlyWords = true;
    afterFrame = [this] {
      if (m_watches && !m_copy && !m_folder.empty() && machine().running()) Watch();
    };
  }

  ~Sheets() override {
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

  // In a copy: what shows now.
  void Shoot(std::string_view what, std::size_t shapes = kAll) {
    for (const Shape& shape : std::span(kShapes).first(shapes)) {
      rt::Display display = rt::Graphics::display();
      std::tie(display.width, display.height, display.lightWay) = std::tuple(shape.width, shape.height, shape.lightWay);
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

 private:
  void WaitForCopies() {
    for (; m_copies > 0; --m_copies) wait(nullptr);
  }

  bool IsNew(std::string what) { return m_seen.insert(std::move(what)).second; }

  std::string Place() {
    if (leader().playing()) return leader().locationID().substr(std::string_view("level_").size());
    return rt::World::current().activeScene().name();
  }

  void Watch() {
    const std::string place = Place();
    if (place != m_place) m_place = place, m_age = 0;
    m_age += kFrame;
    if (App::loadingShown()) {
      if (m_age > 0.5f && App::game() && IsNew("loading " + App::game()->currentLocationID()))
        Aside([&] { Shoot("loading_" + App::game()->currentLocationID(), kOne); });
      return;
    }
    if (leader().playing()) WatchLocation(place);
    else if (leader().onMap()) WatchMap();
    else if (!App::isInMainMenu() && IsNew(place)) Aside([&] { WatchToTheEnd(place); });
    for (rpg::ui::Window* window : rt::World::current().All<rpg::ui::Window>())
      if (const std::string& name = window->object().name();
          window->open() && IsNew(DiffersByPlace(name) ? place + name : name))
        Aside([&] { Wait(0.8f), Shoot("opened" + name); });
  }

  static bool DiffersByPlace(std::string_view window) { return window == "_ExitWindow" || window == "_ShopWindow"; }

  // The intro and the endings, which nobody hurries here.
  void WatchToTheEnd(const std::string& scene) {
    const int pages = scene == "intro" ? 1 : 2;
    for (int page = 0; page < pages && Place() == scene; ++page) Wait(4), Shoot(fmt::format("page{}", page));
  }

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
      if (Distance(rt::Vec3(object->transform().position), here) < kNear && IsNew(place + " fight " + kind))
        Aside([&] { Wait(0.3f), Shoot("fight_" + kind, kOne); });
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
      leader().Until("the question", [&] { return leader().Sees("_RestartButton"); });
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
  bool m_watches = true, m_copy = false, m_onlyWords = false;
};

TEST_F(Sheets, OfTheStory) {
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

TEST_F(Sheets, OfOnePlace) {
  const char* place = std::getenv("SHEETS_PLACE");
  if (!place) GTEST_SKIP() << "SHEETS_PLACE names no place";
  for (const Visit* visit : kVisits)
    if (visit->place == place) WatchOnly(*visit);
}

TEST_F(Sheets, OfTheArenas) {
  players = {&Launch()};
  for (const char* arena : {"level_survival_graveyard", "level_survival_halloween", "level_citadel_keep"}) {
    App::StartSurvival(arena);
    UntilShown();
    leader().Run({0, 1}, 4);
    leader().Run({1, 0}, 4);
    Restart(machine());
  }
}

}  // namespace
}  // namespace story
