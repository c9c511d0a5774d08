#include "kit/play_test.h"

#include <fmt/ranges.h>

#include "app/scene_flow.h"
#include "game/game.h"
#include "input/game_input.h"
#include "kit/memory_room.h"
#include "runtime/input/devices.h"
#include "runtime/scene/resources.h"
#include "shell/saves/saves.h"

namespace kit {

using rpg::GameInput;
using rt::Resources;

namespace {

constexpr std::string_view kElsewhere = "level_elsewhere";

constexpr const char* kBareTheme = R"({
  "like": "Themes/camp",
  "grounds": {"grass": {"scatter": []}, "path": {"scatter": []}, "swamp": {"scatter": []}, "bank": {"scatter": []},
              "cliff": {"scatter": []}, "water": {"scatter": []}, "pit": {"scatter": []}}})";

bool Shown() {
  using enum App::State;
  App::State state = App::state();
  bool arrived = state != Initial && state != GameSaveSync && state != LoadCleanUpScene && state != LoadScene;
  return arrived && !App::isLoadingShown();
}

}  // namespace

PlayTest::PlayTest() : m_room(std::make_unique<MemoryRoom>()) {
  AddFile("Themes/bare.json", kBareTheme);
  Place(R"("rows": ["###", "#@#", "###"])", {}, kElsewhere);
}

PlayTest::~PlayTest() {
  m_players.clear();
  m_scope.reset();
  while (!m_machines.empty()) m_machines.pop_back();
  EXPECT_EQ(log.errors(), std::vector<std::string>{});
}

std::vector<std::string> PlayTest::TakeErrors() {
  std::vector<std::string> errors = log.errors();
  log.Clear();
  return errors;
}

rt::net::MemoryNetwork& PlayTest::network() {
  return m_room->network;
}

// --- content

void PlayTest::Prepare(std::function<void()> step) {
  m_preparations.push_back(std::move(step));
}

void PlayTest::AddFile(std::string file, std::string bytes) {
  Prepare([=] { Resources::AddFile(file, bytes); });
}

std::string PlayTest::Place(std::string_view plan, std::string_view script, std::string_view id) {
  std::string path = fmt::format("Locations/{}", id);
  bool themed = plan.find("\"theme\"") != plan.npos || plan.find("\"like\"") != plan.npos;
  AddFile(path + ".plan.json", fmt::format("{{{}{}}}", themed ? "" : R"("theme": "Themes/bare", )", plan));
  AddFile(path + ".script", script.empty() ? "# Nothing happens here.\n" : std::string(script));
  AddFile(path + ".texts.csv", "text_id, en, de\n");  // not those of a shipped location of that name
  m_places.push_back(path);
  return std::string(id);
}

// --- time

float PlayTest::Frame() {
  constexpr float kUneven[] = {1 / 30.0f, 1 / 12.0f, 1 / 20.0f, 1 / 14.0f, 1 / 28.0f, 1 / 16.0f, 1 / 12.0f};
  const float seconds = unevenFrames ? kUneven[m_frame++ % std::size(kUneven)] : kFrame;
  Frame(seconds);
  return seconds;
}

void PlayTest::Frame(float seconds) {
  for (Player& player : m_players) player.OnFrame();
  int parts = 1;
  for (const Machine& machine : m_machines) parts = std::max(parts, machine.framesPerStep);
  for (int part = 1; part <= parts; ++part) {
    network().Advance(seconds / float(parts));
    for (Machine& machine : m_machines) {
      const int frames = machine.framesPerStep;
      if (part * frames / parts > (part - 1) * frames / parts) machine.Frame(seconds / float(frames));
    }
  }
  if (afterFrame) afterFrame();
}

void PlayTest::Frames(int count) {
  while (count-- > 0) Frame();
}

void PlayTest::Wait(float seconds) {
  if (!unevenFrames) return Frames(int(std::ceil(seconds / kFrame)));
  while (seconds > 0) seconds -= Frame();
}

void PlayTest::Until(std::string_view what, const std::function<bool()>& done, float seconds) {
  while (!done()) {
    if (seconds < 0) m_players.front().GiveUp(what);
    seconds -= Frame();
  }
}

// Loading screens wait on purpose, so time goes by in longer steps unless somebody is playing meanwhile.
void PlayTest::UntilLoaded(const std::function<bool()>& done) {
  auto playing = [](Machine& machine) { return machine.isRunning() && machine.Do(&Shown); };
  for (int frames = 0; !done(); ++frames) {
    if (frames == 2000) m_players.front().GiveUp("the end of the loading screen");
    Frame(std::ranges::any_of(m_machines, playing) ? kFrame : 0.1f);
  }
}

void PlayTest::UntilShown() {
  auto shown = [](Machine& machine) { return !machine.isRunning() || machine.Do(&Shown); };
  Frames();
  UntilLoaded([&] { return std::ranges::all_of(m_machines, shown); });
}

// --- machines

void PlayTest::Boot(Machine& machine) {
  bool first = &machine == &m_machines.front();
  for (Player& player : m_players)
    if (&player.machine() == &machine) player.StandUp();
  if (first) m_scope.reset();
  machine.Start();
  if (first) m_scope.emplace(machine.peer());
  machine.Frame(kFrame);
  for (Player& player : m_players)
    if (&player.machine() == &machine) player.SitDown();
  for (int frames = 0; !machine.Do([] { return App::isInMainMenu() && Shown(); }); ++frames) {
    if (frames == 600) m_players.back().GiveUp("the main menu");
    machine.Frame(0.1f);  // the others have no need to live through it
  }
}

Player& PlayTest::Launch(Hands hands) {
  auto prepare = [this, number = std::uint32_t(m_machines.size())] {
    rt::SeedRandom(seed + number);
    std::vector<std::string> scenes = rt::World::sceneList();
    for (const std::string& place : m_places)
      if (!std::ranges::count(scenes, place)) scenes.insert(scenes.begin() + 1, place);
    Resources::AddFile("scenes.json", fmt::format("[\"{}\"]", fmt::join(scenes, "\", \"")));
    for (auto& step : m_preparations) step();
  };
  std::string name = m_machines.empty() ? "" : fmt::format("_machine{}", m_machines.size() + 1);
  Machine& machine = m_machines.emplace_back(name, prepare, [this] { Frames(); });
  Player& player = m_players.emplace_back(*this, machine, hands, 0);
  player.m_attention.seed(seed);
  Boot(machine);
  return player;
}

Player& PlayTest::AddPlayer(Machine& machine, Hands hands, int heroIndex) {
  Player& player = m_players.emplace_back(*this, machine, hands, heroIndex);
  player.SitDown();
  Frames();
  return player;
}

void PlayTest::Restart(Machine& machine) {
  Boot(machine);
}

void PlayTest::Close(Machine& machine) {
  for (Player& player : m_players)
    if (&player.machine() == &machine) player.StandUp();
  machine.End();
}

// --- games

Player& PlayTest::Play(std::string_view locationID, Hands hands) {
  Player& player = m_machines.empty() ? Launch(hands) : m_players.front();
  App::StartSingle(0, {}, {}, std::string(locationID));
  UntilShown();
  if (player.Sees("Intro")) {
    player.Press("Intro/_SkipButton");
    UntilShown();
  }
  return player;
}

std::vector<Player*> PlayTest::PlayOnCouch(std::string_view locationID, int count, Hands first) {
  if (m_machines.empty()) Launch(first);
  while (std::ssize(m_players) < count) AddPlayer(machine(), Hands::Gamepad, int(m_players.size()));
  App::StartCouch(0, TakeSeats(), {}, std::string(locationID));
  UntilShown();
  std::vector<Player*> players;
  for (Player& player : m_players) players.push_back(&player);
  return players;
}

std::vector<App::CouchPlayer> PlayTest::TakeSeats(int most) {
  std::vector<App::CouchPlayer> seats;
  int pads = 0;
  for (Player& player : m_players) {
    if (&player.machine() != &machine() || std::ssize(seats) == most) continue;
    const int pad = player.hasGamepad() ? pads++ : -1;
    rpg::IInputActions* input = pad < 0 ? GameInput::counchPlayerKNMInput() : GameInput::counchPlayerInputs()[pad];
    if (pad >= 0) input->AddJoystic(player.PresentGamepad(pad));
    seats.push_back({int(seats.size()), input});
  }
  return seats;
}

void PlayTest::Plug(Machine& machine) {
  m_lines.push_back(machine.Do([&] { return m_room->Plug(App::server()); }));
}

void PlayTest::EnterRoom(Machine& machine) {
  constexpr const char* kNames[] = {"Ann", "Bob", "Cy", "Di"};  // the lobby lets nobody in without one
  machine.Do([&] {
    if (App::server().playerName().empty()) App::server().SetPlayerName(kNames[m_lines.size() % std::size(kNames)]);
  });
  m_lines.push_back(machine.Do([&] { return m_room->Join(App::server()); }));
}

std::vector<Player*> PlayTest::PlayOnline(std::string_view locationID, int count, Hands hands) {
  std::vector<Player*> players{&Launch(hands)};
  EnterRoom(machine());
  App::StartCoop(0, {}, {}, std::string(locationID));
  UntilShown();
  while (std::ssize(players) < count) {
    Player& joiner = Join(hands);
    UntilLoaded([&] { return joiner.isPlaying(); });
    players.push_back(&joiner);
  }
  UntilShown();
  return players;
}

Player& PlayTest::Join(Hands hands) {
  Player& player = Launch(hands);
  EnterRoom(player.machine());
  player.Do([] { App::StartCoop(-1); });
  return player;
}

void PlayTest::Rejoin(Player& player) {
  player.Until("the main menu", [] { return App::isInMainMenu() && Shown(); });
  EnterRoom(player.machine());
  player.Do([] { App::StartCoop(App::HasHeroSave(0) ? 0 : -1); });
}

void PlayTest::LeaveAndReturn() {
  std::string here = App::game()->currentLocationID();
  for (const std::string& goal : {std::string(kElsewhere), here}) {
    App::LoadLevel(goal);
    for (Player& player : m_players)
      if (player.machine().isRunning()) UntilLoaded([&] { return player.isPlaying() && player.locationID() == goal; });
  }
  UntilShown();
}

}  // namespace kit
