#include "kit/referee.h"

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "app/scene_flow.h"
#include "characters/creatures/creature_host.h"
#include "characters/hero/hero.h"
#include "characters/hero/parts/hero_parts.h"
#include "engine/space/nav_mesh_areas.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "game/location/targets.h"
#include "input/game_input.h"
#include "kit/play_test.h"
#include "kit/shared_state.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/nodes/task_nodes.h"
#include "quests/quest_system.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/nav/navigation.h"
#include "runtime/scene/world.h"
#include "shell/on_ui_type.h"
#include "ui/hud/hud.h"
#include "ui/hud/hud_window.h"
#include "world/interaction/hio_carried_item.h"
#include "world/interaction/hio_npc.h"

namespace kit {

using rpg::OnUIType;
using rpg::gameobject::CreatureHost;
using rpg::gameobject::GameItemObject;
using State = rpg::gameobject::Hero::State;

namespace {

constexpr int kFramesBetweenGlances = 30;  // how often it checks all objects of the location, and the tasks
constexpr float kGlance = kFramesBetweenGlances * PlayTest::kFrame;  // in seconds
constexpr float kSecondsBetweenSizes = 300;
constexpr rt::Vec2 kDirections[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};

int FaultsSoFar() {
  return testing::UnitTest::GetInstance()->current_test_info()->result()->total_part_count();
}

const rpg::ui::HudWindow* TopWindow() {
  const auto huds = rt::World::current().All<rpg::ui::HUD>();
  return huds.empty() ? nullptr : huds[0]->topWindow();
}

bool HasWindow(const Player* player) {
  return player->isPlaying() &&
         player->Do([] { return App::onUI() != OnUIType::None && App::onUI() != OnUIType::OnDialog; });
}

// Only then does the cancel key close it. If a guest's top window can't be closed, the key opens the pause window.
bool HasClosableWindow(const Player* player) {
  return HasWindow(player) && player->Do([] { return !TopWindow() || TopWindow()->_Closable; });
}

bool CanWalk(const Player* player) {
  return player->isPlaying() && player->hero().alive() &&
         player->Do([] { return App::onUI() == OnUIType::None && rt::Clock::current().timeScale > 0; });
}

bool IsOnGround(rt::Vec3 point, float within, std::uint32_t areas) {
  rt::NavHit hit;
  return rt::Navigation::FindGround(point, within, areas, hit);
}

// By what he can strike down, such as a friend's barricade. The navigation mesh has a hole around that.
bool IsHemmedIn(const Player& player) {
  return std::ranges::any_of(App::game()->location()->GetAllLocationObjects(), [&](const auto* object) {
    return object->template behaviorAs<rpg::location::ITarget>() && !App::game()->GetHero(object->loid()) &&
           player.Alive(object->loid()) && Distance(player.PlaceOf(object->loid()), player.position()) < 1.6f;
  });
}

// Whether a player who stands between firewood, boxes and the like can take one out of his way and walk off. Tries it.
bool CarriesHisWayOut(Player& player) {
  constexpr float kRun = 0.7f, kAnswer = 0.5f, kOut = 1;  // seconds, seconds, metres
  auto figure = [&] { return GameItemObject::GetByLOID<rpg::gameobject::Hero>(player.heroID()); };
  auto carries = [&] { return figure() && figure()->isCarrying(); };
  auto isOfferedToCarry = [&] {
    return figure() && dynamic_cast<rpg::gameobject::HIO_CarriedItem*>(figure()->parts().interactions.current());
  };
  bool hasMovedAnything = false;  // otherwise something else has held him, which is a fault
  auto press = [&] {
    player.Tap(rpg::ControlType::Action);
    player.Wait(kAnswer);
    hasMovedAnything = true;
  };
  const rt::Vec3 start = player.position();
  for (rt::Vec2 direction : kDirections) {
    if (player.Do(carries)) press();
    player.Run(direction, kRun);
    if (player.Do(isOfferedToCarry)) press(), player.Run(direction, kRun);
    if (!player.isPlaying()) return true;
    if (Distance(start, player.position()) > kOut) return hasMovedAnything;
  }
  return false;
}

// Whether something that the story waits for in this location leads to a task that isn't done yet. Dialogues don't
// count: a sign over the character announces them.
bool LeadsToATask(const rpg::questsystem::QuestSystem& quests) {
  using namespace rpg::questsystem;
  std::set<const Node*> seen;
  std::function<bool(const Node*)> leads = [&](const Node* node) {
    if (!node || !seen.insert(node).second) return false;
    auto* quest = dynamic_cast<const QuestNode*>(node);
    return (quest && quest->pointer && !quest->passed) || std::ranges::any_of(node->outNodes(), leads);
  };
  bool found = false;
  quests.ForeachCurrentNode(
      [&](const Node& node) { found = found || (!dynamic_cast<const DialogNode*>(&node) && leads(&node)); });
  return found;
}

}  // namespace

float Referee::seconds() const {
  return float(m_frames) * PlayTest::kFrame;
}

void Referee::Look(const std::vector<Player*>& party) {
  ++m_frames;
  m_party = party;
  const Player& master = *party.front();
  // KeepComparing has reported the difference already
  if (FaultsSoFar() > m_faults) Report(master, "two of them don't see the same");
  for (const Player* player : party)
    if (player->isPlaying()) player->Do([&] { LookAt(*player, master); });
    else if (player->Do(&App::isLoadingShown)) Wonder(*player, "waits for a place to load", 60);
  if (m_frames % kFramesBetweenGlances == 0 && master.isPlaying()) {
    master.Do([&] { LookAround(master); });
    LookAtTheTasks();
  }
  if (seconds() >= kSecondsBetweenSizes * float(m_sizes.size() + 1)) Measure(master);
  if (const std::string faults = m_books.Check(party); !faults.empty()) Report(master, "the books say" + faults);
  m_faults = FaultsSoFar();
}

void Referee::LookAt(const Player& player, const Player& master) {
  LookAtTheWindows(player);
  const auto* figure = GameItemObject::GetByLOID<rpg::gameobject::Hero>(player.heroID());
  if (!figure || App::onUI() != OnUIType::None) return;
  if (std::ranges::none_of(App::game()->heroes(), [](const auto& hero) { return hero->alive(); }))
    Wonder(player, "lies dead, and nobody asks what now", 40);
  if (!player.hero().alive()) return void(m_walks.erase(&player));
  LookAtItsPlace(player);
  const rpg::gameobject::HeroParts& parts = figure->parts();
  const State state = figure->state();
  if (player.handsOff() > 1 && parts.IsIn(State::Move) && parts.movement.isSteered())
    Wonder(player, "runs by himself", 0.5f);
  if (!parts.IsIn(State::Idle, State::Move, State::PushPull, State::Taken, State::Dead))
    Wonder(player, "doesn't get out of the state " + rt::EnumName(state), 20);
  const Player& judge = App::isMaster() ? player : master;
  if (!judge.isPlaying()) return;  // the host has left
  const bool holds = judge.Do([&] { return App::game()->IsInHand(player.heroID()); });
  if (holds && !figure->isCarrying() && !parts.IsIn(State::PushPull, State::Taken, State::Action))
    Wonder(player, "has empty hands that count as full", 3);
  if (!holds && figure->isCarrying()) Wonder(player, "has full hands that count as empty", 3);
}

void Referee::LookAtItsPlace(const Player& player) {
  const rt::Vec3 here = player.position();
  if (!(player.hero().health() < float(player.hero().maxHealth()) + 1)) Wonder(player, "has too much health", 3);
  if (!IsOnGround(here, 0.8f, rpg::NavMeshAreas::heroWalkableMask()) && !IsHemmedIn(player))
    Wonder(player, "has left the ground", 12);
  if (!player.PixelOf(here + rt::kUp * 0.6f)) Wonder(player, "is out of the picture", 10);
  auto& [place, seconds] = m_walks[&player];
  if (Distance(here, place) > 1) place = here, seconds = 0;
  else if (player.steers()) seconds += PlayTest::kFrame;
  if (seconds > 45 && IsHemmedIn(player)) seconds = 0;
  if (seconds > 45) Wonder(player, "wants to go, and gets nowhere", 0);
}

// While there is something to do, a task or the sign over a character says so, and the arrow leads there. Some quests
// have no arrow: one has to search.
void Referee::LookAtTheTasks() {
  auto isAsked = [] { return !App::game()->onDialog() && LeadsToATask(*App::game()->questSystem()); };
  if (!m_party.front()->Do(isAsked)) return;
  std::set<const Machine*> seen;  // a couch has one list of tasks
  for (const Player* player : m_party)
    if (player->isPlaying() && seen.insert(&player->machine()).second)
      player->Do([&] {
        const rt::World& world = rt::World::current();
        const auto huds = world.All<rpg::ui::HUD>();
        if (huds.empty() || rt::Clock::current().timeScale == 0) return;
        const rpg::ui::TrackedTasks& tasks = huds[0]->tasks();
        const bool isTold = !tasks.all().empty() || std::ranges::any_of(world.All<rpg::gameobject::HIO_NPC>(),
                                                                        &rpg::gameobject::HIO_NPC::needInteraction);
        const bool hasToSearch = std::ranges::any_of(tasks.all(), [](auto& task) { return !task.questNode->arrow; });
        if (!isTold) Wonder(*player, "has something to do, but no task", 20, kGlance);
        else if (!hasToSearch && !tasks.GetTaskArrow()) Wonder(*player, "has a task, but no arrow", 20, kGlance);
      });
}

// Checks the creatures and the drops of the location.
void Referee::LookAround(const Player& player) {
  for (const auto* object : App::game()->location()->GetAllLocationObjects()) {
    if (!object->active() || !object->hasTransform()) continue;
    const std::string name = fmt::format("{} ({})", object->loid(), object->gameItem()->itemID());
    const rt::Vec3 there(object->transform().position);
    const auto* drop = object->behaviorAs<rpg::location::Drop>();
    if (drop && drop->dropItem && !IsOnGround(there, 1.6f, rpg::NavMeshAreas::heroWalkableMask()))
      Wonder(player, "sees that nobody can pick up " + name, 20, kGlance);
    const auto* creature = GameItemObject::GetByLOID<CreatureHost>(object->loid());
    if (creature && player.Alive(object->loid()) && !IsOnGround(creature->transform().position(), 3, rt::kAllNavAreas))
      Wonder(player, "sees that " + name + " has left the ground", 30, kGlance);
  }
}

void Referee::LookAtTheWindows(const Player& player) {
  const auto huds = rt::World::current().All<rpg::ui::HUD>();
  if (huds.empty()) return;
  const rpg::ui::HudWindow* window = TopWindow();
  if (window && !window->_Closable) Wonder(player, "can't answer " + window->name(), 40);
  // patient, since players at random look at everything in a window
  else if (window) Wonder(player, "can't close " + window->name(), 300);
  else if (huds[0]->state() == rpg::ui::HUD::State::Dialog) Wonder(player, "can't end a talk", 90);
  else if (player.Sees("_DisconnectedWindow/Veil")) Wonder(player, "can't leave a game that is over", 40);
  else if (rt::Clock::current().timeScale == 0) Wonder(player, "sees no window, and the game stands still", 2);
  else if (App::lockHeroControl()) Wonder(player, "sees no window, and can't move", 2);
}

void Referee::ExpectThemToGoOn(const std::vector<Player*>& party) {
  m_party = party;
  Player& first = *party.front();
  for (Player* player : party) {
    player->Rest();
    if (player->hasGamepad()) player->gamepad().Plug();
    player->Do([] { rpg::GameInput::ResetToDefaults(); });  // the player may have rebound keys
  }
  // On a couch, one player's gamepad is unplugged: the others must be able to answer instead.
  Player* sleeper = party[std::size_t(++m_interruptions) % party.size()];
  if (party.size() == 1 || !sleeper->hasGamepad()) sleeper = nullptr;
  if (sleeper) sleeper->gamepad().Unplug();
  for (int tries = 0; tries < 15 && std::ranges::any_of(party, HasClosableWindow); ++tries) {
    for (Player* player : party)
      if (player != sleeper && HasClosableWindow(player)) player->Tap(rpg::ControlType::Cancel);
    first.Wait(0.4f);
  }
  for (Player* player : party)
    if (HasClosableWindow(player) && !player->Sees("_DisconnectedWindow/Veil"))
      player->Do([&] {
        if (auto* window = TopWindow()) Report(*player, "can't close " + window->name() + " by its key");
      });
  if (sleeper) sleeper->gamepad().Plug();
  first.Wait(0.2f);

  struct Walk {
    Player* player;
    rt::Vec3 start;
    float way = 0;
  };
  std::vector<Walk> walks;
  for (Player* player : party)
    if (CanWalk(player)) walks.push_back({player, player->position()});
  for (rt::Vec2 direction : kDirections) {
    for (Player* player : party) player->Steer(direction);
    for (int frames = 0; frames < 20; ++frames) {
      first.Wait(PlayTest::kFrame);
      for (auto& [player, start, way] : walks)
        if (player->isPlaying()) way = std::max(way, Distance(start, player->position()));
    }
  }
  for (auto& [player, start, way] : walks) {
    player->Rest();
    if (way > 0.25f || !CanWalk(player)) continue;
    const bool isStuck = player->Do([&] {
      const auto* figure = GameItemObject::GetByLOID<rpg::gameobject::Hero>(player->heroID());
      return figure->state() != State::GetUp && !IsHemmedIn(*player);
    });
    if (isStuck && !CarriesHisWayOut(*player)) player->Do([&] { Report(*player, "can't walk"); });
  }
}

void Referee::ExpectASaveToKeepAll(const std::vector<Player*>& party, const std::function<void()>& end) {
  std::fflush(nullptr);
  const pid_t child = fork();
  if (child == 0) {
    // fork doesn't copy the thread that bakes the navigation mesh, and the child may wait for that for ever
    alarm(120);
    Machine& machine = party.front()->machine();
    machine.MoveToACopy();
    std::string differences;
    try {
      const auto before = StoredState(party);
      end();
      const auto after = StoredState(party);
      for (const auto& [thing, place] : before)
        if (!after.contains(thing)) differences += "saved, but not there: " + thing + "\n";
        else if (Distance(after.at(thing), place) > 1.2f) differences += "elsewhere: " + thing + "\n";
      for (const auto& [thing, place] : after)
        if (!before.contains(thing)) differences += "there, but not saved: " + thing + "\n";
    } catch (const std::exception& error) {
      differences = error.what();
    }
    fmt::print("{}", differences);
    std::filesystem::remove_all(machine.folder());
    std::fflush(nullptr);
    _exit(differences.empty() ? 0 : 1);
  }
  int status = 0;
  waitpid(child, &status, 0);
  if (status && !(WIFSIGNALED(status) && WTERMSIG(status) == SIGALRM))
    Report(*party.front(), "saves and continues, and not all is as it was");
}

// Checks that memory, frame time and saves don't grow during a long play, whatever the players collect.
void Referee::Measure(const Player& player) {
  const double work = double(std::clock()) / CLOCKS_PER_SEC;
  const double frame = 1000 * (work - std::exchange(m_work, work)) * PlayTest::kFrame / kSecondsBetweenSizes;
  m_sizes.push_back({MemoryInMB(), frame, player.machine().SavesInKB()});
  const auto& [memory, time, saves] = m_sizes.back();
  const Size& first = m_sizes.front();
  if (m_findings > 0) return;  // the screenshots of findings take more memory than the game
  if (memory > first.memory + 50 || time > 5 * first.frame + 3 || saves > 2 * first.saves + 50)
    Report(player, "plays in a game that grows");
  fmt::print("after {:.0f} s: {:.0f} MB, {:.2f} ms a frame, saves of {:.0f} kB\n", seconds(), memory, time, saves);
}

void Referee::Wonder(const Player& player, const std::string& what, float patience, float sinceLastLook) {
  const std::string whole = fmt::format("{}{} {}", player.machine().name(), player.heroID(), what);
  auto& [first, last] = m_doubts[whole];
  const float between = std::max(sinceLastLook, PlayTest::kFrame);
  const bool isNew = last < 0 || seconds() - last > 1.5f * between;
  if (isNew) first = seconds() - between;
  const float before = isNew ? -1 : last - first;
  last = seconds();
  if (before < patience && last - first >= patience) Report(player, whole);
}

void Referee::Report(const Player& player, std::string_view what) {
  ++m_findings;
  std::string pressed;
  for (const Player* each : m_party) pressed += fmt::format("  {}\n", each->LastPresses());
  ADD_FAILURE() << fmt::format("{}, second {:.0f}: {}\nPressed last:\n{}The last events:\n{}It looks so: {}",
                               player.locationID(), seconds(), what, pressed, player.machine().LastEvents(15),
                               player.machine().PictureOfFailure());
  m_faults = FaultsSoFar();
}

}  // namespace kit
