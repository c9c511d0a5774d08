// What the scripted player does in a location. Each verb is a condition and one frame's worth of fingers.

#include <ranges>

#include "characters/creatures/creature_host.h"
#include "characters/creatures/enemy_animation_names.h"
#include "characters/hero/hero.h"
#include "characters/hero/parts/hero_parts.h"
#include "data/plain_items.h"
#include "engine/animation/animator_state.h"
#include "engine/effects/auto_effect.h"
#include "engine/space/nav_mesh_areas.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "game/location/interaction_kinds.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "game/location/state_machines.h"
#include "kit/play_test.h"
#include "runtime/anim/animator.h"
#include "runtime/nav/navigation.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/control.h"
#include "shell/on_ui_type.h"
#include "stage/terrain_areas.h"
#include "world/interaction/hero_interaction_object.h"
#include "world/interaction/stove.h"

namespace kit {

using rpg::ControlType;
using rpg::OnUIType;
using rpg::game::TQEventType;
using rpg::gameobject::CreatureHost;
using rpg::gameobject::GameItemObject;
using rpg::gameobject::HeroInteractionObject;
using rpg::location::BehaviorType;
using rpg::location::ILocationObject;
using rpg::location::ITarget;
using rt::Vec2;
using rt::Vec3;

namespace {

constexpr float kThreat = 4.5f;  // a creature so near is fought before all else
constexpr float kReach = 0.85f;  // from the hero's middle to a target's skin
constexpr float kBlast = 6;      // from an avoided creature, and from what its attack may set off
constexpr int kPulseFrames = 6;

Vec2 Flat(Vec3 v) {
  return {v.x, v.z};
}

// Towards something that is a hole in the ground itself, the way ends at its rim.
const rt::NavPath& WayBetween(Vec3 from, Vec3 to, float costOfSwamp = 1) {
  static rt::NavPath path;
  rt::NavFilter filter{.agentType = rpg::NavMeshAreas::kHeroAgent};
  for (int area : {rpg::NavMeshAreas::swamp(), rpg::NavMeshAreas::hazard()})
    filter.costs[std::size_t(area)] = costOfSwamp;
  for (Vec3* end : {&from, &to})
    if (rt::NavHit hit; rt::Navigation::FindGround(*end, 3, filter, hit)) *end = hit.position;
  rt::Navigation::FindPath(from, to, filter, path);
  return path;
}

float RadiusOf(std::string_view loid) {
  auto* target = App::game()->location()->GetBehavior<ITarget>(loid);
  return target ? target->radius() : 0;
}

// A mark on the ground that belongs to a creature, while it shows.
rt::Transform* MarkOf(rt::SceneObject& creature, std::string_view name) {
  rt::SceneObject* mark = creature.Find(name);
  return mark && mark->activeSelf() ? &mark->transform() : nullptr;
}

bool IsUsable(std::string_view path) {
  rt::SceneObject* object = UiDriver::Find(path);
  rt::Control* control = object ? object->GetInChildren<rt::Control>() : nullptr;
  return control && control->canBeUsed();
}

constexpr auto IsSwamp = &rpg::TerrainAreas::IsSwamp;

// Along which something is about to fall; none for a ring.
rt::SceneObject* LaneOf(const AutoEffect& effect) {
  return effect.object().Find("Way/Lane");
}

// The nearest dry footing for one who stands in a swamp, but not beyond a friend who is in the way.
std::optional<Vec3> ShoreFrom(Vec3 here, std::optional<Vec3> friendAt = {}) {
  if (!IsSwamp(here)) return {};
  here.y = 0;
  for (float distance = 1; distance < 9; distance += 0.5f)
    for (float turn = 0; turn < 360; turn += 45) {
      const Vec3 point = here + rt::Quat::Euler(0, turn, 0) * rt::kRight * distance;
      if (friendAt && Distance(here, *friendAt) < 1.5f && DegreesBetween(point - here, *friendAt - here) < 60) continue;
      if (rt::NavHit hit; !IsSwamp(point) && rt::Navigation::FindGround(point, 0.3f, rt::kAllNavAreas, hit))
        return point;
    }
  return {};
}

}  // namespace

// --- one frame's worth

bool Player::Due() {
  if (m_frame - m_lastPulse < kPulseFrames) return false;
  m_lastPulse = m_frame;
  return true;
}

void Player::Pulse(ControlType control) {
  if (!Due()) return;
  Hold(control);
  Release(control);
}

bool Player::CanReach(Vec3 point, float within) const {
  const rt::NavPath& way = WayBetween(position(), point);
  float straight = Flat(point - position()).Length();
  return !way.corners().empty() && Flat(way.corners().back() - point).Length() < within &&
         way.Length() < straight * 2 + 4;
}

void Player::StepTo(Vec3 goal) {
  const Vec3 here = position();
  Vec3 next = goal;
  for (Vec3 corner : WayBetween(here, goal).corners() | std::views::drop(1))
    if (Flat(corner - here).Length() > 0.35f) {
      next = corner;
      break;
    }
  Vec2 ahead = Flat(next - here);

  // The way knows nothing of people and of what has been put down: go round, now to the left and now to the right, and
  // further each time.
  m_stalledFrames = Flat(here - m_lastPlace).Length() < 0.25f ? m_stalledFrames + 1 : 0;
  if (m_stalledFrames == 0) m_lastPlace = here;
  if (m_stalledFrames % 30 == 29) {
    if (Flat(here - m_obstacle).Length() > 3) m_obstacle = here, m_sidesteps = 0;
    m_sidestepFrames = std::min(10 + 3 * m_sidesteps++, 25), m_sidestep = -m_sidestep;
  }
  if (m_sidestepFrames > 0) {
    --m_sidestepFrames;
    float turn = 90 * m_sidestep;
    if (const int tries = (m_stalledFrames + 1) / 30; tries > 2) turn = 135 * float(tries + 1);  // back, then anywhere
    ahead = Flat(rt::Quat::Euler(0, turn, 0) * Vec3{ahead.x, 0, ahead.y}).Normalized() * 1.5f;
    const auto* figure = GameItemObject::GetByLOID<rpg::gameobject::Hero>(heroID());
    if (figure && !figure->parts().body.HasGround(here + Vec3{ahead.x, 0, ahead.y} * 0.5f))
      ahead = {}, m_sidestepFrames = 0;
  }

  if (!clicks()) return Steer(ahead);
  m_strolling = {};
  if (Due()) ClickGround(m_sidestepFrames > 0 ? here + Vec3{ahead.x, 0, ahead.y} : InSight(goal));
}

// As far on the way there as the picture shows, for the game finds it, too. But a hero wades only when told to.
Vec3 Player::InSight(Vec3 goal) const {
  constexpr float kFar = 8, kStride = 0.5f, kDearSwamp = 10;
  Vec3 seen = position();
  float left = kFar;
  const rt::NavPath& way = WayBetween(seen, goal, kDearSwamp);
  for (Vec3 corner : way.corners() | std::views::drop(1))
    while (Flat(corner - seen).Length() > 0.01f) {
      const Vec3 next = seen + (corner - seen).Normalized() * std::min(kStride, Distance(seen, corner));
      if (left <= 0 || !PixelOf(next)) return seen;
      if (IsSwamp(seen) && !IsSwamp(position())) return next;
      left -= Distance(seen, next);
      seen = next;
    }
  return way.corners().empty() || Flat(goal - seen).Length() < 1 ? goal : seen;
}

void Player::StepAgainst(std::string_view loid) {
  const Vec3 there = PlaceOf(loid);
  const Vec2 towards = Flat(there - position());
  const float gap = towards.Length() - RadiusOf(loid);
  bool threatened = blocks && hero().shield() && gap < 2.5f && IsAttacking(loid);
  Touch(ControlType::Block, threatened);
  if (threatened) return Steer({});

  const auto skill = usesSkill ? hero().GetSkill(hero().GetQuickSkill(0)) : nullptr;
  const bool canCast = skill && !skill->onCooldown() && Faces(towards);
  if (clicks() && gap < 3 && CanReach(there, RadiusOf(loid) + 1)) {
    m_strolling = {};
    if (canCast && gap <= kReach) Pulse(ControlType::Skill1);
    else if (Due()) Click(there + Vec3{0, RadiusOf(loid), 0});
  } else if (gap > kReach) StepTo(there);
  else {
    m_stalledFrames = 0;
    // A fight goes on by itself, also with one behind a lever, until the hero is told to move.
    const auto* figure = GameItemObject::GetByLOID<rpg::gameobject::Hero>(heroID());
    const auto kept = figure ? figure->GetMeleeTarget(true) : rpg::gameobject::SceneTarget();
    const bool afterAnother = kept && Flat(kept.GetPosition() - position()).Length() > kept.radius() + 0.7f;
    const bool swings = figure && figure->parts().IsIn(rpg::gameobject::Hero::State::Attack);
    m_vainFrames = afterAnother || !swings ? m_vainFrames + 1 : 0;
    Steer((swings || Faces(towards)) && m_vainFrames < 45 ? Vec2{} : towards);
    Pulse(canCast ? ControlType::Skill1 : ControlType::Action);
  }
}

bool Player::Faces(Vec2 direction) const {
  GameItemObject* figure = GameItemObject::GetByLOID(heroID());
  return figure && DegreesBetween(figure->transform().forward(), Vec3{direction.x, 0, direction.y}) < 30;
}

void Player::WatchForBlows() {
  namespace Names = rpg::bt::EnemyAnimationNames;
  for (CreatureHost* foe : rt::World::current().All<CreatureHost>()) {
    const rt::NameHash clip = rpg::AnimatorState::GetStateHash(foe->animator());
    const bool strikes = clip == Names::MeleeHash || clip == Names::Melee2Hash || MarkOf(foe->object(), "Lane");
    if (!strikes || !PixelOf(foe->transform().position())) {
      m_blows.erase(foe->loid());
      continue;
    }
    auto [blow, isNew] = m_blows.try_emplace(foe->loid());
    if (isNew) blow->second.overlooked = m_attention() % overlooks == 0 && !alert;
    blow->second.seen += rt::Clock::current().delta();
  }
  if (!sidesteps) return;
  std::erase_if(m_marks, [](const auto& mark) { return !mark.first; });
  std::optional<bool> overlooked;  // or seen, with all that comes up at once
  for (AutoEffect* effect : rt::World::current().All<AutoEffect>()) {
    const std::string& name = effect->object().name();
    if (name != "warning" && name != "small_print" && !LaneOf(*effect)) continue;
    if (std::ranges::count(m_marks, effect, [](auto& m) { return m.first.get(); })) continue;
    if (!overlooked) overlooked = m_attention() % overlooks == 0 && !alert;
    m_marks.push_back({effect, {.overlooked = *overlooked}});
  }
  for (auto& mark : m_marks) mark.second.seen += rt::Clock::current().delta();
}

bool Player::Expects(const Blow& blow) const {
  constexpr float kReaction = 0.3f;
  return !blow.overlooked && (alert || blow.seen >= kReaction);
}

bool Player::IsAttacking(std::string_view loid) const {
  auto blow = m_blows.find(std::string(loid));
  return blow != m_blows.end() && Expects(blow->second);
}

std::string Player::NearestFoe(float radius) const {
  auto isFoe = [&](ILocationObject& object) {
    return object.behaviorType() == BehaviorType::Enemy && GameItemObject::GetByLOID<CreatureHost>(object.loid()) &&
           !std::ranges::count(spared, object.gameItem()->itemID()) && PixelOf(PlaceOf(object.loid())) &&
           CanReach(PlaceOf(object.loid()), RadiusOf(object.loid()) + kReach);
  };
  return NearestOf(isFoe, radius);
}

bool Player::Defend(float radius) {
  std::string foe = NearestFoe(radius);
  if (foe.empty()) Release(ControlType::Block);
  else if (std::optional<Vec3> shore = ShoreFrom(position())) {
    auto barsTheWay = [&](ILocationObject& other) {
      return other.behaviorType() == BehaviorType::Enemy && GameItemObject::GetByLOID<CreatureHost>(other.loid()) &&
             DegreesBetween(PlaceOf(other.loid()) - position(), *shore - position()) < 60;
    };
    const std::string ahead = NearestOf(barsTheWay, 1.3f);
    ahead.empty() ? StepTo(*shore) : StepAgainst(ahead);
  } else StepAgainst(foe);
  return !foe.empty();
}

// Where two cross, between them, and not through whom it fights. Beside one it waits until that is over.
bool Player::LeaveTheLanes() {
  Vec2 out;
  bool beside = false;
  for (const auto& [mark, blow] : m_marks) {
    const rt::SceneObject* lane = mark ? LaneOf(*mark) : nullptr;
    if (!lane || !lane->activeSelf() || !Expects(blow)) continue;
    const Vec3 inside = lane->transform().ToLocal(position());
    if (std::abs(inside.x) > 2.2f || std::abs(inside.z) > 3.6f) continue;
    beside = true;
    if (std::abs(inside.x) > 1.6f) continue;
    const bool inTheMiddle = std::abs(inside.x) < 0.5f && Alive(avoided);
    const float side = inTheMiddle ? -lane->transform().ToLocal(PlaceOf(avoided)).x : inside.x;
    out = out + Flat(lane->transform().right()) * (side < 0 ? -1.f : 1.f);
  }
  if (beside) Steer(out);
  return beside;
}

bool Player::Dodge() {
  if (stands) return false;
  const Vec3 here = position();
  if (sidesteps && LeaveTheLanes()) return true;
  if (sidesteps)
    for (const auto& [mark, blow] : m_marks) {
      const rt::SceneObject* ring = mark ? mark->object().Find("Mark") : nullptr;
      if (!ring || !Expects(blow)) continue;
      const float reach = ring->transform().localScale().x;
      if (Distance(here, ring->transform().position()) > reach + 0.4f) continue;
      Flee(ring->transform().position(), reach);
      return true;
    }
  if (sidesteps)
    for (CreatureHost* foe : rt::World::current().All<CreatureHost>()) {
      const rt::Transform* ring = MarkOf(foe->object(), "Ring");  // around one that will burst
      if (!ring || Distance(here, ring->position()) > ring->localScale().x + 0.4f) continue;
      Flee(ring->position(), ring->localScale().x);
      return true;
    }
  if (!Alive(avoided) || !IsAttacking(avoided)) return false;
  const Vec3 danger = PlaceOf(avoided);
  if (sidesteps) {
    const rt::Transform& foe = GameItemObject::GetByLOID(avoided)->transform();
    const Vec3 way = here - danger;
    auto within = [&](const rt::Transform* ring, float room) {
      return ring && Flat(ring->position() - here).Length() < ring->localScale().x + room;
    };
    if (within(MarkOf(foe.object(), "Sweep"), 0.4f)) {
      Flee(danger, 1.5f);
      return true;
    }
    const bool inLane =
        MarkOf(foe.object(), "Lane") && Dot(foe.forward(), way) > 0 && std::abs(Dot(foe.right(), way)) < 1.7f;
    if (!inLane && !within(MarkOf(foe.object(), "Slam"), 0.7f)) return false;
    Steer(Flat(foe.right()) * (Dot(foe.right(), way) < 0 ? -1.f : 1.f));
    return true;
  }
  if (Distance(here, danger) > kBlast) {
    Steer({});
    return true;
  }
  Flee(danger, 2);
  return true;
}

// Straight away from it, or along the wall that is there.
void Player::Flee(Vec3 danger, float room) {
  const Vec3 here = position(), out = here - danger, away = out.Length() > 0.1f ? out.Normalized() : rt::kRight;
  for (float turn : {0, 45, -45, 90, -90}) {
    const Vec3 way = rt::Quat::Euler(0, turn, 0) * away;
    if (rt::NavHit hit; !rt::Navigation::FindGround(here + way * room, 0.3f, rt::kAllNavAreas, hit)) continue;
    return Steer(Flat(way));
  }
}

bool Player::DrinkWhenHurt() {
  using Item = rpg::gameitem::Item;
  if (!usesPotions || hero().health() > 0.45f * float(hero().maxHealth()) || m_frame - m_lastDrink < 60) return false;
  for (int slot = 0; slot < hero().quickPanel().slotCount(); ++slot) {
    auto item = std::dynamic_pointer_cast<Item>(hero().GetItem(hero().quickPanel().GetItem(slot)));
    if (!item || (item->itemType() != Item::ItemType::Heal && item->itemType() != Item::ItemType::Healing)) continue;
    auto control = ControlType(int(ControlType::QuickPanel1) + slot);
    Hold(control);
    Release(control);
    m_lastDrink = m_frame;
    return true;
  }
  return false;
}

void Player::Strive(std::string_view what, const Condition& done, const std::function<void()>& step, float seconds) {
  rt::Peer::Scope scope(m_machine.peer());
  Rest();
  m_stalledFrames = m_sidestepFrames = 0;
  while (!done()) {
    if ((seconds -= PlayTest::kFrame) < 0 || m_stalledFrames > 300) GiveUp(what);
    if (isPlaying() && !hero().alive()) GiveUp(fmt::format("{}, but has died", what));
    if (isPlaying() && App::onUI() == OnUIType::OnDialog) {  // somebody has spoken up on the way
      Listen();
      continue;
    }
    // A click may have led to an exit or to a shop, and any way may lead past an exit. On a couch, the exit's window
    // may be a friend's to answer.
    const bool asked = !App::isCouch() && App::onUI() == OnUIType::OnExit;
    if (isPlaying() && (clicks() ? App::onUI() != OnUIType::None : asked)) {
      m_test.Frames(3);  // one that has just closed still counts for a moment, and a second press would open the pause
      if (App::onUI() != OnUIType::None) Tap(ControlType::Cancel);
      continue;
    }
    if (isPlaying() && DrinkWhenHurt()) continue;  // a click on the potion takes a while
    if (isPlaying() && !Dodge()) step();
    m_test.Frames();
  }
  Rest();
}

// --- walking and fighting

void Player::Run(Vec2 direction, float seconds) {
  Rest();
  Steer(direction);
  Wait(seconds);
  Steer({});
  m_test.Frames();
}

void Player::WalkTo(Vec3 point, float within) {
  Strive(
      fmt::format("to walk to ({:.1f}, {:.1f})", point.x, point.z),
      [&] { return isPlaying() && Flat(point - position()).Length() <= within; },
      [&] { fightsOnTheWay&& Defend(kThreat) ? void() : StepTo(point); }, 180);
  m_test.Frames();
}

void Player::WalkTo(std::string_view loid, float within) {
  Strive(
      fmt::format("to walk to {}", loid),
      [&] { return isPlaying() && Flat(PlaceOf(loid) - position()).Length() <= within; },
      [&] { fightsOnTheWay&& Defend(kThreat) ? void() : StepTo(PlaceOf(loid)); }, 180);
  m_test.Frames();
}

void Player::Face(std::string_view loid) {
  Face(PlaceOf(loid));
}

// With clicks close by, and it waits until the hero stands.
void Player::Face(Vec3 point) {
  auto towards = [&] { return Flat(point - position()); };
  auto done = [&] {
    if (!clicks()) return Faces(towards());
    const auto* figure = GameItemObject::GetByLOID<rpg::gameobject::Hero>(heroID());
    return (towards().Length() < 0.4f || Faces(towards())) && figure &&
           !figure->parts().IsIn(rpg::gameobject::Hero::State::Move);
  };
  auto step = [&] {
    if (!clicks()) return Steer(towards());
    const Vec2 step = towards().Normalized() * 0.5f;
    if (!Faces(towards()) && Due()) ClickGround(position() + Vec3{step.x, 0, step.y});
  };
  Strive(fmt::format("to face ({:.1f}, {:.1f})", point.x, point.z), done, step, 3);
}

void Player::PutDown(std::string_view loid) {
  const GameItemObject* goal = GameItemObject::GetByLOID(loid);
  if (clicks() && goal && rpg::gameobject::AcceptsFirewood(*goal)) return Click(PlaceOf(loid) + rt::kUp * 0.6f);
  Face(loid);
  Tap(ControlType::Action);
}

void Player::Attack(std::string_view loid, float seconds) {
  std::string target(loid);
  auto step = [&] {
    std::string nearer = fightsOnTheWay ? NearestFoe(2) : "";
    StepAgainst(nearer.empty() ? target : nearer);
  };
  Strive(
      "to beat " + target, [&] { return !Alive(target); }, step, seconds);
}

void Player::Fight(float radius) {
  Strive(
      "to win the fight", [&] { return NearestFoe(radius).empty(); }, [&] { Defend(radius); }, 300);
  if (afterFight) afterFight();
}

void Player::Guard(std::string_view what, const Condition& done) {
  Strive(
      what, done, [&] { fightsOnTheWay&& Defend(kThreat) ? void() : Steer({}); }, 30);
}

// --- things and people

void Player::PickUp(std::string_view loid) {
  std::string drop(loid);
  Strive(
      "to pick up " + drop, [&] { return !Alive(drop); },
      [&] { fightsOnTheWay&& Defend(kThreat) ? void() : StepTo(PlaceOf(drop)); }, 120);
  m_test.Frames(2);
}

void Player::PickUpAll(float radius, const std::function<bool(std::string_view itemID)>& wants) {
  Wait(1);  // for what still flies
  const Vec3 centre = position();
  std::vector<std::string> tried;
  auto isLoot = [&](ILocationObject& object) {
    const auto* drop = object.template behaviorAs<rpg::location::Drop>();
    if (!drop || (wants && !(drop->dropItem && wants(drop->dropItem->itemID())))) return false;
    Vec3 place = PlaceOf(object.loid());
    return Distance(place, centre) < radius && CanReach(place, 1) && !std::ranges::count(tried, object.loid());
  };
  for (std::string drop; !(drop = NearestOf(isLoot, INFINITY)).empty(); tried.push_back(drop)) {
    int framesBeside = 0;
    auto over = [&] {
      return !Alive(drop) || m_stalledFrames > 90 ||
             (framesBeside += Flat(PlaceOf(drop) - position()).Length() < 1) > 30;
    };
    Strive(
        "to pick up " + drop, over, [&] { fightsOnTheWay&& Defend(kThreat) ? void() : StepTo(PlaceOf(drop)); }, 120);
    m_test.Frames(2);
  }
}

void Player::Approach(std::string_view loid) {
  PlaceOf(loid);
  auto chosen = [&] {  // by this hero: on a couch the prompt may be a friend's
    auto* object = GameItemObject::GetByLOID<HeroInteractionObject>(loid);
    auto* figure = GameItemObject::GetByLOID<rpg::gameobject::Hero>(heroID());
    return object && object->selected() && figure && figure->parts().interactions.current() == object;
  };
  auto isUsed = [&, since = m_machine.eventCount()] {  // by a friend on the same couch, whose hit has met it
    return !chosen() && m_machine.Heard(TQEventType::M2A_Interacted, loid, since) > 0;
  };
  auto prompts = [&] {
    if (isUsed()) return true;
    return chosen() && !(fightsOnTheWay && !NearestFoe(kThreat).empty()) && Faces(Flat(PlaceOf(loid) - position()));
  };
  auto step = [&] {
    if (fightsOnTheWay && Defend(kThreat)) return;
    if (chosen()) Steer(Flat(PlaceOf(loid) - position()));
    else Steer({}), StepTo(PlaceOf(loid));
  };
  Strive(fmt::format("the prompt of {}", loid), prompts, step, 180);
  m_test.Frames();
}

void Player::Use(std::string_view loid) {
  rt::Peer::Scope scope(m_machine.peer());
  const std::string target(loid);
  // A window that has just been closed counts as open for another moment.
  for (int frame = 0; frame < 3 && App::onUI() != OnUIType::None; ++frame) m_test.Frames();
  PlaceOf(target);  // gives up if a host has led everybody elsewhere meanwhile
  if (App::game()->location()->GetObject(target)->behavior()->asExit()) {
    int frames = 0;  // since the hero has reached it
    return Strive(   // it has no prompt
        "to step into " + target, [&] { return !isPlaying() || App::onUI() == OnUIType::OnExit; },
        [&] {
          if (fightsOnTheWay && Defend(kThreat)) return;
          const Vec3 exit = PlaceOf(target);
          if (frames > 0 || rt::Distance(position(), exit) < 0.5f) ++frames;
          // An exit reacts only when a hero enters it. A hero who is in it already has to step out first.
          if (frames % 120 > 60) Flee(exit, 4);
          else StepTo(exit);
        },
        180);
  }
  std::size_t since = 0;
  auto heard = [&](TQEventType type, std::string_view receiver) { return m_machine.Heard(type, receiver, since) > 0; };
  auto worked = [&] {
    return heard(TQEventType::M2A_Interacted, target) || heard(TQEventType::M2A_TakenToHand, heroID()) ||
           !isPlaying() || App::onUI() != OnUIType::None;
  };
  for (int tries = 0; tries < 4; ++tries) {  // a blow breaks the work off
    PlaceOf(target);
    // A click on the way may have met it, or it was used before a fall.
    const auto& here = *App::game()->location();
    const rpg::location::Interactable* once = here.GetBehavior<rpg::location::Interactable_OneTime>(target);
    if (!once) once = here.GetBehavior<rpg::location::Interactable_Door>(target);
    if (once && once->interacted()) return;
    // A click walks the rest of the way. Clicks on the ground beside the thing would hit it.
    since = m_machine.eventCount();
    if (clicks()) WalkTo(target, 4);
    else Approach(target);
    if (heard(TQEventType::M2A_Interacted, target)) return m_test.Frames(3);  // a friend has used it
    since = m_machine.eventCount();
    if (clicks()) Click(PlaceOf(target) + Vec3{0, 0.4f, 0});
    else Tap(ControlType::Action);
    for (float patience = 3.5f; patience > 0; patience -= PlayTest::kFrame) {
      if (worked()) return m_test.Frames(3);
      if (auto* object = GameItemObject::GetByLOID<HeroInteractionObject>(target); object && object->onInteraction())
        patience = std::max(patience, 1.0f);
      m_test.Frames();
    }
  }
  GiveUp("to use " + target);
}

void Player::Talk(std::string_view loid, std::vector<int> answers) {
  Use(loid);
  Until(
      fmt::format("a word from {}", loid), [] { return App::onUI() == OnUIType::OnDialog; }, 3);
  Listen(std::move(answers));
}

void Player::Listen(std::vector<int> answers) {
  rt::Peer::Scope scope(m_machine.peer());
  Rest();
  auto answer = answers.begin();
  for (int turns = 0; App::onUI() == OnUIType::OnDialog; ++turns) {
    if (turns == 300) GiveUp("the end of the talk");
    Wait(0.6f);  // an earlier click might be ignored: nobody has read the next question by then
    std::vector<std::string> offered{"_AnswerText1", "_AnswerText2", "_AnswerText3"};
    std::erase_if(offered, std::not_fn(&IsUsable));
    if (!offered.empty()) {
      const std::size_t number = answer == answers.end() ? 1 : std::size_t(*answer++);
      if (number > offered.size()) GiveUp(fmt::format("answer {} of {}", number, offered.size()));
      Press(offered[number - 1]);
    } else if (IsUsable("_ButtonNext")) {
      Press("_ButtonNext");
    }
    if (tapsTwice && m_attention() % 3 == 0) Tap(ControlType::Action);  // it must answer nothing, and begin nothing
    m_test.Frames(2);
  }
}

void Player::AgreeToLeave(std::string_view loid) {
  rt::Peer::Scope scope(m_machine.peer());
  Use(loid);
  Until(
      "the exit's window", [&] { return !isPlaying() || App::onUI() == OnUIType::OnExit; }, 5);
  if (isPlaying() && Sees("_RateUsWindow/Later")) Press("_RateUsWindow/Later");
  if (isPlaying()) Press("_ButtonExit");
  // On a couch a friend may have been asked first, and has stayed: then the window has come up anew.
  for (int tries = 0; tries < 3 && App::isCouch() && isPlaying(); ++tries) {
    m_test.Wait(1);
    if (isPlaying() && App::onUI() == OnUIType::OnExit) Press("_ButtonExit");
  }
}

void Player::GoThrough(std::string_view loid) {
  AgreeToLeave(loid);
  for (Player* follower : std::vector(m_onlineFollowers)) {
    follower->Until(  // it may still be coming
        "to be there and on its feet",
        [&] { return !isPlaying() || App::isInMainMenu() || (follower->isPlaying() && follower->hero().alive()); }, 60);
    if (!isPlaying() || !follower->isPlaying()) continue;
    follower->AgreeToLeave(loid);
    follower->Follow(*this);
  }
  Until(  // The game waits a minute for a friend who does nothing.
      "the location to be left", [&] { return !isPlaying(); }, 90);
  m_test.UntilShown();
}

// Others may play on, and open and close windows meanwhile.
void Player::LeaveGame() {
  Rest();
  for (int tries = 0; tries < 80 && !Do(&App::isInMainMenu); ++tries) {  // a host is waited for
    constexpr const char* kWaysOut[] = {"_DisconnectedWindow/Ok", "_DialogExitWindow/Leave", "_PauseWindow/Exit",
                                        "Page/_SkipButton"};  // the first lies over the others
    const auto way = std::ranges::find_if(kWaysOut, [&](const char* path) { return Sees(path); });
    try {
      if (way != std::end(kWaysOut)) Press(*way);
      else Tap(tries % 2 ? ControlType::Cancel : ControlType::Pause);
    } catch (const std::exception&) {  // another window has come up over this one
    }
    Wait(1);
  }
  if (!Do(&App::isInMainMenu)) GiveUp("to leave the game");
}

// --- standing orders

void Player::Follow(Player& leader) {
  if (&leader.m_machine != &m_machine && !std::ranges::count(leader.m_onlineFollowers, this))
    leader.m_onlineFollowers.push_back(this);
  Follow(leader.heroID());
}

void Player::Follow(std::string heroID) {
  Rest();
  m_order = [this, heroID] {
    if (!isPlaying() || !App::game()->location()->Exist(heroID) || !hero().alive()) return Steer({});
    // A blow that was meant for a creature may have begun a talk.
    if (App::onUI() == OnUIType::OnDialog &&
        (App::isCouch() ? App::game()->currentDialogHeroID() == this->heroID()
                        : IsUsable("_ButtonNext") || IsUsable("_AnswerText1") || IsUsable("_AnswerText2") ||
                              IsUsable("_AnswerText3")))
      Pulse(ControlType::Submit);
    // On a couch it may have stepped into an exit, and then has everybody wait.
    if (App::isCouch() && App::onUI() == OnUIType::OnExit) Pulse(ControlType::Cancel);
    if (App::onUI() != OnUIType::None) return Steer({});
    DrinkWhenHurt();
    if (Dodge()) return;
    Vec3 there = PlaceOf(heroID);
    float behind = Distance(there, position());
    if (behind < 7 && Defend(kThreat)) return;
    const bool crowds = behind < 1.6f;  // three of them would wall the leader in
    if (std::optional<Vec3> shore = ShoreFrom(position(), there))
      return StepTo(behind > 2.5f || (IsSwamp(there) && !crowds) ? there : *shore);
    if (crowds) return Steer(Flat(position() - there));
    behind > 2.5f ? StepTo(there) : Steer({});
  };
}

void Player::PressAtRandom(std::uint32_t seed, std::vector<ControlType> controls) {
  using enum ControlType;
  if (controls.empty())
    controls = {Action, Action, Action,      Block,       Dig,         Skill1,
                Skill2, Skill3, QuickPanel1, QuickPanel2, QuickPanel3, QuickPanel4};
  Rest();
  m_order = [this, controls, chance = std::mt19937(seed)]() mutable {
    auto oneIn = [&](unsigned count) { return chance() % count == 0; };
    auto any = [&] { return float(chance() % 201) / 100 - 1; };
    if (oneIn(15)) Steer(oneIn(4) ? Vec2{} : Vec2{any(), any()});
    if (oneIn(5)) Hold(controls[chance() % controls.size()]);
    for (ControlType control : std::vector(m_held))
      if (!IsStep(control) && oneIn(4)) Release(control);
    if (m_gamepad || !oneIn(40)) return;
    const rt::Display& screen = rt::Graphics::display();
    m_wentByClick = true;
    m_machine.mouse().Click({float(chance() % unsigned(screen.width)), float(chance() % unsigned(screen.height))});
  };
}

void Player::ActAtRandom(std::uint32_t seed) {
  using enum ControlType;
  std::vector<ControlType> controls{Action,      Action, Action,      Block,       Dig,
                                    Skill1,      Skill2, QuickPanel1, QuickPanel2, QuickPanel3,
                                    QuickPanel4, Submit, Cancel,      Inventory,   TabRight,
                                    Up,          Down,   Left,        Right,       MoveToChestBackpack,
                                    Skill3,      Map,    Info,        SocialMenu,  SocialMenu2};
  PressAtRandom(seed, {Submit, Submit, Submit, Up, Down, Down, Left, Right, TabLeft, TabLeft, TabRight, SellAll});
  const auto trade = m_order;  // the other presses soon close a shop
  PressAtRandom(seed, controls);
  m_order = [this, trade, press = m_order, chance = std::mt19937(seed), frames = 0, framesInWindows = 0,
             goal = std::string()]() mutable {
    constexpr int kWay = 150, kPresses = 150, kRest = 110, kWindows = 240;
    if (frames == 0) goal = isPlaying() ? AnyThing(chance, 12) : "";
    const int frame = std::exchange(frames, (frames + 1) % (kWay + kPresses + kRest));
    if (m_gamepad && frame == kWay && chance() % 6 == 0) m_gamepad->Unplug();  // it falls asleep
    if (m_gamepad && frame == kWay + kPresses / 2) m_gamepad->Plug();
    const bool hasControl = isPlaying() && App::onUI() == OnUIType::None && rt::Clock::current().timeScale > 0;
    framesInWindows = hasControl ? 0 : framesInWindows + 1;
    if (framesInWindows > kWindows) Pulse(chance() % 6 ? Cancel : Submit);  // has been in windows for too long
    else if (App::onUI() == OnUIType::OnShop) return trade();
    if (hasControl && frame == kWay + kPresses) return LetGo(), Steer({1, 0});  // ends the run to the last click
    // Digs only after the hero has stopped, and then lets it finish: digging takes a while.
    if (hasControl && frame == kWay + kPresses + 10 && chance() % 3 == 0) return Pulse(Dig);
    if (hasControl && frame > kWay + kPresses) return LetGo();
    const bool isOnItsWay = frame < kWay && !goal.empty() && hasControl && Alive(goal);
    const auto* figure = isOnItsWay ? GameItemObject::GetByLOID<rpg::gameobject::Hero>(heroID()) : nullptr;
    const auto* offered = figure ? figure->parts().interactions.current() : nullptr;
    if (offered && offered->loid() == goal) return goal.clear(), Pulse(Action);
    if (!isOnItsWay || Distance(PlaceOf(goal), position()) < 1.5f) return press();
    StepTo(PlaceOf(goal));
  };
}

std::string Player::AnyThing(std::mt19937& chance, float radius) const {
  std::vector<std::string> things;
  const bool isToStrike = chance() % 4 == 0;
  for (const ILocationObject* object : App::game()->location()->GetAllLocationObjects()) {
    const GameItemObject* figure = GameItemObject::GetByLOID(object->loid());
    const bool isWanted =
        isToStrike ? object->behaviorAs<ITarget>() != nullptr
                   : dynamic_cast<const HeroInteractionObject*>(figure) || object->behaviorType() == BehaviorType::Drop;
    if (isWanted && object->loid() != heroID() && Alive(object->loid()) && CanReach(PlaceOf(object->loid()), 1.5f) &&
        Distance(PlaceOf(object->loid()), position()) < radius)
      things.push_back(object->loid());
  }
  return things.empty() ? "" : things[chance() % things.size()];
}

}  // namespace kit
