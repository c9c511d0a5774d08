#include "kit/shared_state.h"

#include <map>

#include "characters/creatures/creature_host.h"
#include "characters/hero/in_hand_item.h"
#include "foundation/record_json.h"
#include "game/game.h"
#include "game/journal.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "game/location/object_makers.h"
#include "game/location/targets.h"
#include "kit/play_test.h"
#include "net/coop.h"
#include "runtime/anim/animator.h"
#include "runtime/core/clock.h"
#include "runtime/net/view.h"
#include "runtime/physics/collider.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"
#include "shell/app_data.h"
#include "ui/hud/hud.h"
#include "world/interaction/hio_kinds.h"
#include "world/interaction/hio_npc.h"
#include "world/interaction/hio_state_machine.h"
#include "world/interaction/hio_storage.h"

namespace kit {

using namespace rpg;
using gameobject::GameItemObject;
using rt::net::View;
using Lines = std::vector<std::string>;

// A creature's as a share: its health depends on how many play. Halves of a percent are frequent; 0.51 keeps the
// smallest difference from rounding one peer's up and another's down.
static std::string HealthOf(const location::ITarget& target) {
  const float health = std::max(target.health(), 0.f);
  if (dynamic_cast<const location::Hero*>(&target)) return fmt::format("{}", std::ceil(health));
  if (!dynamic_cast<const location::Creature*>(&target)) return fmt::format("{:.1f}", health);
  return fmt::format("{} %", std::floor(100 * health / target.maxHealth() + 0.51f));
}

static std::string Describe(const location::LocationObject& object, bool asSaved = false) {
  using namespace location;
  std::string text = fmt::format("{} {} active {}", object.loid(), object.gameItem()->itemID(), object.active());
  if (auto* target = object.behaviorAs<ITarget>())
    text += !asSaved ? " health " + HealthOf(*target) : target->alive() ? "" : " dead";
  if (auto* machine = GameItemObject::GetByLOID<gameobject::HIO_StateMachine>(object.loid()))
    text += " state " + machine->currentState();
  if (auto* drop = object.behaviorAs<Drop>(); drop && drop->dropItem)
    text += fmt::format(" holds {} {}", drop->dropAmount,
                        asSaved ? drop->dropItem->itemID() : drop->dropItem->instanceID());
  return text;
}

static Lines Progress() {
  game::Game& game = *App::game();
  Lines lines{"in " + game.currentLocationID(), vald::ToJSON(game.questGameItems())};
  for (auto& [locationID, page] : game.journal()->locations)
    for (auto& [npcID, npc] : page->npcs)
      for (auto& [taskID, task] : npc->tasks)
        lines.push_back(fmt::format("task {} of {} in {} is {}", taskID, npcID, locationID, int(task->taskState)));
  return lines;
}

std::vector<std::string> SharedState() {
  game::Game& game = *App::game();
  auto idOf = [](const auto& item) { return item ? item->itemID() : "-"; };
  Lines state = Progress();
  for (const Coop::IPlayer* player : App::coop()->players())
    state.push_back(fmt::format("player {} is actor {} with {}, health {}", player->coopID, player->playerID,
                                player->hero->instanceID(), player->health()));
  for (auto& hero : game.heroes())
    state.push_back(fmt::format("hero {} level {} health {} of {} with {} {} {}", hero->instanceID(), hero->level(),
                                hero->uiHealth(), hero->maxHealth(), idOf(hero->weapon()), idOf(hero->hat()),
                                idOf(hero->shield())));
  if (game.onLocation())
    for (auto& [loid, object] : game.location()->objects) {
      GameItemObject* shown = GameItemObject::GetByLOID(loid);
      auto* target = object->behaviorAs<location::ITarget>();
      const bool dead = target && !target->alive();  // a guest lets go of its view at once
      View* view = shown && !dead ? shown->Get<View>() : nullptr;
      state.push_back(fmt::format("{} shown {} view {} of {}", Describe(*object), shown && shown->object().activeSelf(),
                                  view ? view->id() : 0, view ? view->owner() : 0));
    }
  std::ranges::sort(state);
  return state;
}

std::vector<std::string> WhatIsToDo() {
  Lines lines;
  const rt::World& world = rt::World::current();
  for (auto* hud : world.All<ui::HUD>()) {
    lines.push_back("the arrow is set on " + hud->tasks().pointerObjectID);
    for (auto& task : hud->tasks().all())
      lines.push_back(fmt::format("task {}, {}, is done: {}, to {:.0f} %, and leads to {}", lines.size(), task.taskID(),
                                  task.complete(), 100 * task.progress(), task.objectID()));
  }
  for (auto* npc : world.All<gameobject::HIO_NPC>())
    if (npc->needInteraction()) lines.push_back(npc->loid() + " has news");
  return lines;
}

std::map<std::string, rt::Vec3> StoredState(const std::vector<Player*>& party) {
  game::Game& game = *App::game();
  Lines lines = Progress();
  std::ranges::copy(WhatIsToDo(), std::back_inserter(lines));
  lines.push_back(vald::ToJSON(game.gameVariables()->GetLevelVariables(game::GameVariables::GLOBAL_QUEST_VARIABLES)));
  for (const Player* player : party) {
    const gameitem::Hero& hero = player->hero();
    auto has = [&](std::string_view what, const auto& item) {
      if (item) lines.push_back(fmt::format("{} {} {}", hero.instanceID(), what, item->itemID()));
    };
    lines.push_back(fmt::format("{} level {} ({}), points {}, look {}", hero.instanceID(), hero.level(),
                                hero.levelExperience(), hero.unusedPoints(), vald::ToJSON(hero.customisation)));
    has("fights with", hero.weapon());
    has("wears", hero.hat());
    has("wears", hero.shield());
    std::map<std::string, int> things;
    for (auto type : {gameitem::Hero::BackpackType::Backpack, gameitem::Hero::BackpackType::CampChest})
      for (const auto& slot : player->hero().GetBackpack(type)->slots())
        if (!slot.empty()) things[rt::EnumName(type) + " " + std::string(slot.item()->itemID())] += slot.amount();
    if (auto ware = App::data().carriedItem(player->heroID())) ++things["Backpack " + std::string(ware->itemID())];
    for (const auto& [thing, amount] : things)
      lines.push_back(fmt::format("{} has {} in its {}", hero.instanceID(), amount, thing));
  }
  std::map<std::string, rt::Vec3> state;
  for (const std::string& line : lines) state[line];
  for (const auto* object : game.location()->GetAllLocationObjects()) {
    if (game.GetHero(object->loid()) || object->behaviorAs<location::Pet>()) continue;
    const bool walks = object->behaviorAs<location::Creature>();
    const std::string_view maker = location::MakerOf(object->loid());
    if (!maker.empty() && !game.GetHero(maker)) continue;  // a boss spawns his creatures and things anew
    if (walks && !object->behaviorAs<location::ITarget>()->alive()) continue;  // the body is about to vanish
    const std::string_view itemID = object->gameItem()->itemID();
    if (itemID == "inter_stove" || itemID == "inter_train") continue;  // fuel and damage aren't saved
    if (itemID == "inter_scales_pan") continue;                        // they weigh again who stands on them
    const bool goesBack = object->behaviorType() == location::BehaviorType::iTransportable;
    const bool hasPlace = object->hasTransform() && !walks && !goesBack;
    state[Describe(*object, true)] = hasPlace ? rt::Vec3(object->transform().position) : rt::Vec3();
  }
  return state;
}

// --- while they play

namespace {

constexpr int kFramesBetweenComparisons = 13, kLooksToCatchUp = 9;  // not in step with what comes twice a second

std::string NameOf(const rt::Component& part) {
  for (const rt::SceneObject* above = &part.object(); above; above = above->parent())
    if (auto* whole = above->Get<GameItemObject>(); whole && whole->initialized())
      return whole->loid() + (above == &part.object() ? "" : " " + part.name());
  return part.object().path();
}

// Where the thing in a hand would stand, the marks at the heroes' feet, which each may switch off, the chest, which is
// as large as its owner's, and what somebody has just dug or cast, which goes before a late guest would miss it.
bool IsForOnePlayer(rt::SceneObject& object) {
  return object.name().starts_with("HeroCoopIndicator") || object.name().starts_with("pit") ||
         object.GetInParents<gameobject::InHandItem>() || object.GetInParents<gameobject::HIO_Storage>() ||
         object.GetInParents<gameobject::LocObjPlaceChecker>() || object.path().find("HeroSkill_") != std::string::npos;
}

std::string StateOf(const rt::Animator& animator) {
  const auto* controller = animator.controller();
  const auto state = controller ? controller->FindState(animator.state().nameHash) : std::nullopt;
  return state ? controller->states[*state].name : "nothing";
}

Lines Seen() {
  Lines lines = SharedState();
  const rt::World& world = rt::World::current();
  for (auto* renderer : world.All<rt::MeshRenderer>())
    if (renderer->enabled() && !IsForOnePlayer(renderer->object())) lines.push_back(NameOf(*renderer) + " is drawn");
  const int heroes = rt::World::LayerNumber("Hero");  // at an exit they make way, but only for the others
  for (auto* collider : world.All<rt::Collider>())
    if (collider->enabled() && !collider->isTrigger() && collider->object().layer() != heroes)
      lines.push_back(NameOf(*collider) + " is solid");
  for (auto* animator : world.All<rt::Animator>())
    if (animator->Get<gameobject::CreatureHost>())
      lines.push_back(
          fmt::format("{} is animated at {} as {}", NameOf(*animator), animator->_Speed, StateOf(*animator)));
  std::ranges::copy(WhatIsToDo(), std::back_inserter(lines));
  std::ranges::sort(lines);
  lines.erase(std::unique(lines.begin(), lines.end()), lines.end());
  return lines;
}

Lines Differences(Player& master, Player& guest) {
  const Lines ours = master.Do(&Seen), theirs = guest.Do(&Seen);
  Lines found;
  for (auto& line : ours)
    if (!std::ranges::binary_search(theirs, line)) found.push_back("only the master: " + line);
  for (auto& line : theirs)
    if (!std::ranges::binary_search(ours, line)) found.push_back("only the guest: " + line);
  // Of what moves, the line is another at each look. A thing with a tree is moved by each peer.
  GameItemObject::EnumAllGIOs([&](GameItemObject& object) {
    GameItemObject* copy = guest.Do([&] { return GameItemObject::GetByLOID(object.loid()); });
    if (!copy || !object.object().activeSelf() || object.type().Is(gameobject::HIO_BehaviorTree::StaticType())) return;
    // A view ends at death: the others leave the body where they last saw it.
    if (auto* target = dynamic_cast<location::ITarget*>(object.behavior()); target && !target->alive()) return;
    const rt::Vec3 here = object.transform().position(), there = copy->transform().position();
    if (Distance(here, there) > 0.5f)
      found.push_back(fmt::format("{} {} is at {:.1f} {:.1f} {:.1f}, but for the guest at {:.1f} {:.1f} {:.1f}",
                                  object.loid(), object.name(), here.x, here.y, here.z, there.x, there.y, there.z));
  });
  return found;
}

// What both have heard of the thing that a difference begins with.
std::string HeardOfIt(Player& master, Player& guest, const std::string& difference) {
  const std::size_t start = difference.starts_with("only the ") ? difference.find(": ") + 2 : 0;
  const std::string thing = difference.substr(start, difference.find(' ', start) - start);
  return fmt::format("The master heard\n{}The guest heard\n{}", master.machine().LastEvents(12, thing),
                     guest.machine().LastEvents(12, thing));
}

}  // namespace

void KeepComparing(Player& master, Player& guest) {
  auto look = [&, frames = 0, looks = std::map<std::string, int>()]() mutable {
    const int framesPerStep = master.machine().framesPerStep;
    if (++frames % (kFramesBetweenComparisons * framesPerStep)) return;
    auto before = std::exchange(looks, {});
    if (guest.cutOff || !master.isPlaying() || !guest.isPlaying() || master.locationID() != guest.locationID()) return;
    if (rt::Clock::current().timeScale == 0) return;  // a talk holds everything still, also what was catching up
    for (const std::string& line : Differences(master, guest))
      if ((looks[line] = before[line] + 1) == kLooksToCatchUp)
        ADD_FAILURE() << fmt::format("{}, second {}: {}\n{}", guest.machine().name(), frames / framesPerStep / 30, line,
                                     HeardOfIt(master, guest, line));
  };
  master.Do([&] { rt::World::current().RegisterStep(rt::World::Stage::Draw, look); });
}

}  // namespace kit
