#include "agreement.h"

#include "data/localization.h"
#include "game/game.h"
#include "game/location/location.h"
#include "quests/nodes/task_nodes.h"
#include "runtime/scene/world.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "ui/hud/hud.h"
#include "ui/hud/map/ui_map.h"

namespace story {
namespace {

using rpg::ui::HUD;
using rpg::ui::TrackedTasks;
using rpg::ui::UIMap;
using rt::Vec3;

constexpr int kFramesBetweenLooks = 10;
constexpr int kLooksToCatchUp = 18;  // 6 s: somebody gets up first, or a line is heard

float Apart(Vec3 a, Vec3 b) {
  return rt::Vec2{a.x - b.x, a.z - b.z}.Length();
}

// By whoever of the party has come nearest.
float DistanceTo(Vec3 place) {
  float least = std::numeric_limits<float>::max();
  for (auto& hero : App::game()->heroes())
    if (auto* figure = App::game()->location()->GetObject(hero->instanceID()))
      least = std::min(least, Apart(place, figure->transform().position.asVector()));
  return least;
}

// What the map would show if it were opened now: stars, and people who have news.
std::vector<Vec3> MarksOf(UIMap& map) {
  map.UpdateMarks();
  std::vector<Vec3> marks;
  for (const auto* original : {&map._TaskMarker, &map._NPCNewQuestMarker})
    for (rt::Transform* mark : (*original)->transform().parent()->children())
      if (mark->object().activeSelf() && mark->name() == (*original)->name())
        marks.push_back(map.GetWorldPos({mark->localPosition().x, mark->localPosition().y}));
  return marks;
}

std::string TextOf(const TrackedTasks::Task& task) {
  return rpg::Localization::GetLocationText(task.descriptionID());
}

void Fail(const kit::Player& player, const std::string& what) {
  const Vec3 here = player.position();
  ADD_FAILURE() << fmt::format("{}, at {:.0f}, {:.0f}: {}", player.locationID(), here.x, here.z, what);
}

}  // namespace

void Agreement::OnFrame(kit::Player& player) {
  if (++m_frames % (kFramesBetweenLooks * player.machine().framesPerStep) == 0 && player.isPlaying()) Look(player);
}

void Agreement::Look(const kit::Player& player) {
  const rt::World& world = rt::World::current();
  const auto huds = world.All<HUD>();
  const auto maps = world.All<UIMap>();
  if (huds.empty() || maps.empty()) return;
  const TrackedTasks& tasks = huds[0]->tasks();
  LookAtTheTasks(tasks, player);
  if (rt::Clock::current().timeScale == 0) return;  // a talk

  auto before = std::exchange(m_looks, {});
  auto wrong = [&](const std::string& what) {
    if ((m_looks[what] = before[what] + 1) == kLooksToCatchUp) Fail(player, what);
  };
  const std::optional<Vec3> arrow = tasks.GetTaskArrow();
  for (auto& task : tasks.all())
    if (!arrow && !task.complete() && task.questNode->arrow) wrong("no arrow leads to " + TextOf(task));
  if (arrow || !tasks.all().empty()) {
    if (std::exchange(m_idleLooks, 0) > kLooksToCatchUp)
      Fail(player, "there was more to do, but it said that there isn't");
  } else {
    ++m_idleLooks;
  }

  const std::vector<Vec3> marks = MarksOf(*maps[0]);
  auto isThere = [&](Vec3 mark) { return Apart(mark, *arrow) < 1; };
  // In a dungeon nothing is marked in rooms that nobody has seen.
  if (arrow && !App::game()->currentLocationDungeon() && std::ranges::none_of(marks, isThere))
    wrong(fmt::format("the map has no mark where the arrow leads, {:.0f}, {:.0f}", arrow->x, arrow->z));
}

// What is ticked off was to be done, and is done where its star was.
void Agreement::LookAtTheTasks(const TrackedTasks& tasks, const kit::Player& player) {
  constexpr float kReach = 12;  // also of a bomb
  const bool hasJustCome = std::exchange(m_location, player.locationID()) != player.locationID();
  if (hasJustCome) m_looks.clear(), m_goals.clear(), m_idleLooks = 0;
  for (auto& task : tasks.all()) {
    auto [goal, isNew] = m_goals.try_emplace(task.taskID());
    if (!task.complete()) {
      // The pointer alone only says where to begin: a wave can be beaten anywhere.
      const bool hasItsPlace = !task.objectID().empty();
      const auto* object = hasItsPlace ? App::game()->location()->GetObject(tasks.GetGoal(*task.taskNode)) : nullptr;
      goal->second.reset();
      if (object) goal->second = {object->loid(), object->transform().position.asVector()};
      continue;
    }
    const bool canBeCarried = task.objectID().empty();  // and so be there already
    if (isNew && !hasJustCome && !canBeCarried) Fail(player, TextOf(task) + " was done before it was said");
    const std::optional<Star> star = std::exchange(goal->second, {});
    if (!star || DistanceTo(star->place) <= kReach) continue;
    const auto* thing = App::game()->location()->GetObject(star->loid);  // it may have been carried off
    if (!thing || DistanceTo(thing->transform().position.asVector()) > kReach)
      Fail(player,
           fmt::format("{} was done, but its star was at {:.0f}, {:.0f}", TextOf(task), star->place.x, star->place.z));
  }
}

}  // namespace story
