#include "net/gate.h"

#include "engine/space/layers.h"
#include "engine/space/nav_mesh_areas.h"
#include "game/events/all_events.h"
#include "game/events/event_sender.h"
#include "game/game.h"
#include "game/identifiers.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "net/coop.h"
#include "net/coop_player.h"
#include "net/coop_trust.h"
#include "runtime/core/clock.h"
#include "runtime/nav/recent_path.h"
#include "runtime/net/relay_client.h"
#include "runtime/net/transform_sync.h"
#include "runtime/net/view.h"
#include "runtime/physics/physics.h"
#include "runtime/scene/scene_object.h"
#include "shell/app.h"
#include "shell/game_starts.h"

namespace rpg {

using game::IEvent, game::TQEventType;
namespace TQEvents = game::TQEvents;

namespace {

// Metres that hands and attacks reach, with tolerance for lag and large objects.
constexpr float kMaxHandReach = 10, kMaxAttackReach = 35;
// Metres above the ground for all that a guest moves, makes or puts somewhere: higher up, it could hide the scene from
// another player's camera. Ghosts fly up to 1.7 m high, and a hero on a crate stands 1.3 m high.
constexpr float kMaxHeightAboveGround = 2.5f;

constexpr auto kMaxGameEventsPerSecond = [] {  // most per second, by the number of the event
  std::array<double, 256> rates{};
#define GATE_GAME(name, ratePerSecond, ...) rates[std::size_t(TQEventType::name)] = ratePerSecond;
#include "net/gate_table.h"
  return rates;
}();

constexpr bool IsNeverSent(std::string_view name) {
  return name.starts_with("S2S_") || name.starts_with("M2M_");
}
#define TQ_EVENT(number, name, ...) \
  static_assert(IsNeverSent(#name) || kMaxGameEventsPerSecond[number] > 0, "gate_table.h needs a row for " #name);
#include "game/events/tq_event_table.h"

struct CoopEventLimit {
  double ratePerSecond = 0;
  std::size_t kilobytes = 0;
};
constexpr auto kCoopEventLimits = [] {
  std::array<CoopEventLimit, 256> rows{};
#define GATE_COOP(name, ratePerSecond, kilobytes) rows[std::size_t(CoopEvents::name)] = {ratePerSecond, kilobytes};
#include "net/gate_table.h"
  return rows;
}();

std::size_t SizeOf(const NetEvent& e) {
  const vald::Bytes* bytes = e.bytes();
  return bytes ? bytes->size() : e.obj.text().size();
}

// Whether a reported death counts however far away its sender is. Every peer reports each death that it sees. If a
// creature still lives on the master, the sender itself has killed it, and has to be near. A hero's own player knows
// best, and guests act only on the master's reports.
bool IsDeathPlausible(std::string_view loid) {
  const auto* target = App::game()->location()->GetBehavior<location::ITarget>(loid);
  return !App::isMaster() || App::game()->GetHero(loid) || !target || !target->alive();
}

// Limits what a master can add to the guests' location. The fullest places have 500 things and 60 creatures, and what
// those drop.
bool HasRoom() {
  constexpr std::size_t kMaxObjects = 3000, kMaxCreatures = 200;
  const auto things = App::game()->location()->GetAllLocationObjects();
  const auto creatures =
      std::ranges::count(things, location::BehaviorType::Enemy, &location::ILocationObject::behaviorType);
  return things.size() < kMaxObjects && std::size_t(creatures) < kMaxCreatures;
}

// Whether so many things lie in one place that another one would slow down the guests' physics: its work grows with the
// square of a heap. Honest players can pile up 20 logs.
bool IsOvercrowded(game::Position place) {
  constexpr float kSpotRadius = 1;  // metre
  return std::ranges::count_if(App::game()->location()->GetAllLocationObjects(), [&](const auto* object) {
           return object->gameItem() && object->gameItem()->gameItemType() == gameitem::GameItem::Type::Interactable &&
                  rt::Distance(object->transform().position.asVector(), place.asVector()) < kSpotRadius;
         }) > 25;
}

std::optional<rt::NavPath> FindPath(rt::Vec3 from, rt::Vec3 to) {
  // Metres that a position may lie off the navigation mesh, as when a hero falls off an edge.
  constexpr float kMaxDistanceOffMesh = 4;
  rt::NavPath path;
  if (!rt::FindRecentPath(from, to, kMaxDistanceOffMesh, NavMeshAreas::heroWalkableMask(), path)) return {};
  return path;
}

// Finds a path over ground that heroes can walk, also past what players have built, but not through walls and closed
// gates. A barricade removes more of the navigation mesh than it stands on, and a hero can slip past it: so if there is
// no path, it may begin or end a step to either side.
std::optional<rt::NavPath> FindHeroPath(rt::Vec3 from, rt::Vec3 to) {
  constexpr float kSidestepDistance = 2;  // metres
  constexpr rt::Vec3 kSides[] = {{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}};
  from.y = std::max(from.y, 0.0f);
  to.y = std::max(to.y, 0.0f);
  auto isFree = [](rt::Vec3 place, rt::Vec3 side) {
    return !rt::Physics::Cast(rt::Shape::Point(place + rt::kUp), side, kSidestepDistance,
                              Layers::ToMask(Layers::wall()), rt::Triggers::Ignore);
  };
  std::optional<rt::NavPath> path = FindPath(from, to);
  for (rt::Vec3 side : kSides) {
    if (!path && isFree(from, side)) path = FindPath(from + side * kSidestepDistance, to);
    if (!path && isFree(to, side)) path = FindPath(from, to + side * kSidestepDistance);
  }
  return path;
}

rt::Vec3 PointAlongPath(const rt::NavPath& path, float metres) {
  const std::vector<rt::Vec3>& corners = path.corners();
  for (std::size_t i = 1; i < corners.size(); ++i) {
    const float leg = rt::Distance(corners[i - 1], corners[i]);
    if (metres < leg) return rt::Lerp(corners[i - 1], corners[i], metres / leg);
    metres -= leg;
  }
  return corners.back();
}

// In metres per second. This peer knows which potions the hero has drunk, but not which skills he has learned since he
// joined: it assumes the best.
float TopSpeedOf(gameitem::Hero& hero) {
  constexpr float kRunSpeed = 4, kMaxSkillFactor = 1.6f, kPotionFactor = 1.1f;
  return kRunSpeed * std::max(kMaxSkillFactor, kPotionFactor * hero.GetSpeedPowerUpValue());
}

// Whether the hero can reach the thing, in a straight line or by a short path round a corner.
bool CanReach(rt::Vec3 hero, rt::Vec3 thing, float reach) {
  // Ignores walls in the last metres: a thing may stand in a niche, or have walls itself, like a cage. For attacks
  // these are more metres, since lightning, bombs and ghosts pass walls.
  const float throughWalls = reach == kMaxAttackReach ? 10 : 1;
  const rt::Vec3 straight{thing.x - hero.x, 0, thing.z - hero.z};
  if (rt::Distance(hero, thing) > reach) return false;
  if (!rt::Physics::Cast(rt::Shape::Point(hero + rt::kUp), straight, std::max(0.0f, straight.Length() - throughWalls),
                         Layers::ToMask(Layers::wall()), rt::Triggers::Ignore))
    return true;
  const std::optional<rt::NavPath> path = FindHeroPath(hero, thing);
  return path && path->Length() < 2 * reach;
}

double Now() {
  return rt::Clock::current().unscaledTime;
}

}  // namespace

int Gate::masterID() const {
  return m_masterOfGame ? m_masterOfGame : m_relay->masterID();
}

bool Gate::RateLimit::Allows(double seconds) {
  const double doneAt = std::max(m_lastAllowedAt, Now() - kMaxStallSeconds) + seconds;
  if (doneAt > Now()) return false;
  m_lastAllowedAt = doneAt;
  return true;
}

// --- When an event arrives

Gate::Allowance& Gate::AllowanceOf(int actorID) {
  m_allowances.Add(actorID, FullAllowance(actorID));
  return m_allowances[actorID];
}

// While a level loads, received events wait and keep their memory. So a peer's memory limit then recovers only as fast
// as normal play needs.
void Gate::RefillAllowances(bool eventsWait) {
  constexpr std::size_t kMemoryPerFrame = 128 << 10;
  const double before = std::exchange(m_refilledAt, Now()), seconds = Now() - before;
  const bool isSameSecond = std::floor(before) == std::floor(Now());
  for (auto& [actorID, allowance] : m_allowances) {
    const Allowance old = std::exchange(allowance, FullAllowance(actorID));
    allowance.events = std::min(allowance.events, old.events + seconds * allowance.eventsPerSecond);
    allowance.requests = std::min(allowance.requests, old.requests + seconds * allowance.requestsPerSecond);
    allowance.unpacked =
        std::min(allowance.unpacked, old.unpacked + std::size_t(seconds * allowance.unpackedPerSecond));
    // Log lines come back once a second, not in every frame: otherwise a hostile peer could flood the log.
    if (isSameSecond) allowance.logLines = old.logLines;
    if (eventsWait) allowance.memory = std::min(allowance.memory, old.memory + kMemoryPerFrame);
  }
}

void Gate::OnPlayerJoined(int actorID) {
  const Allowance next = m_allowances[kNextJoiner];  // a copy: a new entry can move all others
  m_allowances[actorID] = next;
}

void Gate::OnPlayerLeft(int actorID) {
  const Allowance left = AllowanceOf(actorID);
  Allowance& next = m_allowances[kNextJoiner];
  next = {std::min(next.memory, left.memory), std::min(next.unpacked, left.unpacked),
          std::min(next.events, left.events), std::min(next.requests, left.requests),
          std::min(next.logLines, left.logLines)};
  m_allowances.erase(actorID);
  m_rateLimits.erase(actorID);
}

void Gate::OnPlayerRemoved(int actorID) {
  m_walks.erase(actorID);
  m_effects.erase(actorID);
}

// Events that put something new on the screen cost the most.
int Gate::HandlingCostOf(const NetEvent& e) const {
  // kBytesPerCost: bytes that cost 1; kPortraitCost: painting a hero's portrait
  constexpr int kBytesPerCost = 4096, kRecordCost = 30, kPortraitCost = 50;
  const int pages = int(SizeOf(e) / kBytesPerCost);
  if (IsMaster(e.senderID)) {  // from other peers these events are refused at once
    switch (e.eventCode) {
      case CoopEvents::AddHero: return kPortraitCost + pages;
      case CoopEvents::SetGameVariables:
      case CoopEvents::SeenMap:
      case CoopEvents::Tasks: return kRecordCost + pages;
      default: break;
    }
  }
  if (!e.isGameEvent()) return 1 + pages;
  switch (e.gameEvent.eventType()) {
    case TQEventType::M2A_UpdateHeroHead: return 6 * kPortraitCost;
    case TQEventType::M2A_GameItemAdded: return 5;
    case TQEventType::A2A_Hit:
    case TQEventType::A2A_Heal:
    case TQEventType::A2O_ItemDropped: return 3;
    default: return 1;
  }
}

bool Gate::IsAccepted(const NetEvent& e) {
  auto isTooOften = [&](int number, double ratePerSecond) {
    return ratePerSecond <= 0 || !m_rateLimits[e.senderID][number].Allows(1 / ratePerSecond);
  };
  if (!e.isGameEvent()) {
    const CoopEventLimit& row = kCoopEventLimits[std::size_t(e.eventCode)];
    return SizeOf(e) <= row.kilobytes << 10 && !isTooOften(int(e.eventCode), row.ratePerSecond);
  }
  const auto type = std::size_t(e.gameEvent.eventType());
  return TQEvents::IsValidFromPeer(e.gameEvent) &&
         !isTooOften(int(kCoopEventLimits.size() + type), kMaxGameEventsPerSecond[type]);
}

// --- Before an event is handled

void Gate::OnPeerEnteredLocation() {
  m_walks.clear();
  m_arrivedAt = Now();
}

void Gate::OnHeroPlaced(const CoopPlayer& player, rt::Vec3 place) {
  if (!IsMaster(player.playerID)) m_walks[player.playerID].places.push_back({place, Now()});
}

std::optional<rt::Vec3> Gate::VerifiedPlaceOf(const CoopPlayer& player) const {
  const game::ITransformation* shown = App::game()->GetHeroTransform(player.hero->instanceID());
  return shown ? PlaceOf(player, shown->position.asVector()) : std::nullopt;
}

bool Gate::MayAct(const IEvent& event, const CoopPlayer& sender, const ActorOfHero& actorOfHero) {
  const game::Game& game = *App::game();
  if (!MaySend(event, masterID(), actorOfHero)) return false;
  if (!game.onLocation()) return true;

  auto isNear = [&](std::string_view loid, float reach) {
    const game::ITransformation* thing = game.GetHeroTransform(loid);
    return !thing || IsNear(sender, thing->position.asVector(), reach);
  };
  auto handsReach = [&](std::string_view loid) { return isNear(loid, kMaxHandReach); };
  auto handsReachTo = [&](game::Position place) {
    return IsNearGround(sender, place.asVector()) &&
           (hasJustLoaded() || IsNear(sender, place.asVector(), kMaxHandReach));
  };
  auto attackReaches = [&](std::string_view loid) { return isNear(loid, kMaxAttackReach); };
  switch (event.eventType()) {
#define GATE_GAME(name, ratePerSecond, ...)   \
  case TQEventType::name: {                   \
    [[maybe_unused]] const ev::name e(event); \
    __VA_OPT__(return __VA_ARGS__;)           \
    return true;                              \
  }
#include "net/gate_table.h"
    default: return false;
  }
}

bool Gate::hasJustLoaded() const {
  return !App::isMaster() && Now() < m_arrivedAt + kMaxStallSeconds;
}

// Returns the position nearest to `near` where the player's hero is or has been lately: events arrive later than
// positions.
std::optional<rt::Vec3> Gate::PlaceOf(const CoopPlayer& player, rt::Vec3 near) const {
  const auto walk = m_walks.find(player.playerID);
  if (walk == m_walks.end()) {
    const game::ITransformation* shown = App::game()->GetHeroTransform(player.hero->instanceID());
    return shown ? std::optional(shown->position.asVector()) : std::nullopt;
  }
  auto away = [&](const RecentWalk::Place& at) { return rt::Distance(at.at, near); };
  return std::ranges::min(walk->second.places, {}, away).at;
}

bool Gate::IsNear(const CoopPlayer& player, rt::Vec3 place, float reach) const {
  if (IsMaster(player.playerID)) return true;
  if (App::isMaster() && !App::coop()->onLevel()) return false;  // still loads: the place has no walls yet
  const std::optional<rt::Vec3> hero = PlaceOf(player, place);
  return hero && CanReach(*hero, place, reach);
}

bool Gate::IsNearGround(const CoopPlayer& player, rt::Vec3 place) const {
  if (IsMaster(player.playerID)) return true;
  const std::optional<rt::Vec3> hero = PlaceOf(player, place);
  return hero && place.y < hero->y + kMaxHeightAboveGround;
}

// Anti-cheat: whether the player may create this effect here. A guest can only create effects of its hero's hands and
// skills. The rate limit allows four ghosts at once, and the quickest skill every six seconds.
bool Gate::MayCreateEffect(const CoopPlayer& player, std::string_view effect, rt::Vec3 place) {
  if (IsMaster(player.playerID)) return true;
  const bool skill = effect.starts_with("Effects/HeroSkill_");
  if (!skill && !effect.starts_with("Effects/Hero/")) return false;
  constexpr std::size_t kMaxEffectKinds = 100;  // more than there are: a guest can invent names without end
  auto& limits = m_effects[player.playerID];
  if (!MayShowEffect(player, place) || (limits.size() >= kMaxEffectKinds && !limits.contains(effect))) return false;
  return limits[std::string(effect)].Allows(skill ? 2.5 : 0.3);
}

bool Gate::MayShowEffect(const CoopPlayer& player, rt::Vec3 place) const {
  // metres; during a stalled connection the hero may have run far, and the effect may arrive before its new position
  constexpr float kMaxEffectDistance = 50;
  if (IsMaster(player.playerID)) return true;
  const std::optional<rt::Vec3> hero = PlaceOf(player, place);
  return hero && rt::Distance(*hero, place) < kMaxEffectDistance && IsNearGround(player, place);
}

// Adds the places along the way, for IsNear: while the connection had stalled, the hero may have used anything there.
float Gate::RecentWalk::Follow(const rt::NavPath& path, float pace) {
  constexpr std::size_t kMaxPlaces = 200;  // places; more than are sent while a connection stalls
  arrival = std::max(arrival, Now() - kMaxStallSeconds);
  const float reach = std::min(path.Length(), float(Now() - arrival) * pace);
  arrival += reach / pace;
  for (float passed = kMaxHandReach / 2; passed < reach; passed += kMaxHandReach / 2)
    places.push_back({PointAlongPath(path, passed), Now()});
  places.push_back({PointAlongPath(path, reach), Now()});
  while (places.size() > kMaxPlaces || (places.size() > 1 && places[1].time < Now() - kMaxStallSeconds))
    places.pop_front();
  return reach;
}

// Anti-cheat against teleporting and running too fast: a guest's hero gets only as far as it can have run since its
// last position. After a stalled connection it jumps there at once; if the position is still further away, it is seen
// running there. Anything else that a guest moves must be near its hero.
bool Gate::MayMove(const rt::net::View& view, const CoopPlayer& player, rt::net::Pose& pose) {
  if (IsMaster(player.playerID)) return true;
  if (pose.held) return pose.position.Length() < kMaxHandReach;  // relative to the hands that carry it
  if (view.meantFor != player.playerID)
    return IsNearGround(player, pose.position) && IsNear(player, pose.position, kMaxAttackReach);

  RecentWalk& walk = m_walks[player.playerID];
  if (walk.places.empty()) walk.places.push_back({view.transform().position(), Now()});
  const std::optional<rt::NavPath> path = FindHeroPath(walk.places.back().at, pose.position);
  if (!path || pose.position.y > path->corners().back().y + kMaxHeightAboveGround) return false;
  if (walk.Follow(*path, TopSpeedOf(*player.hero)) < path->Length()) pose.position = walk.places.back().at;
  return true;
}

}  // namespace rpg
