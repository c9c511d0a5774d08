#include "characters/hero/parts/hero_action_button.h"

#include "characters/hero/parts/hero_parts.h"
#include "game/game.h"
#include "game/game_utils.h"
#include "game/location/interactable.h"
#include "game/location/location_object.h"
#include "runtime/input/press_trace.h"
#include "shell/app.h"
#include "stage/targets/damage.h"
#include "world/hazards/tower.h"
#include "world/interaction/hio_carried_item.h"
#include "world/interaction/hio_movable.h"
#include "world/interaction/stove.h"

namespace rpg::gameobject {

using rt::Vec3;

namespace {

constexpr float kReachTolerance = 0.4f;   // a tolerance: nobody has to stand exactly beside a thing
constexpr float kLastFoeRange = 2;        // the last foe is still a target within this distance
constexpr float kShieldTargetRange = 10;  // a raised shield still faces the last foe within this distance: he may shoot
constexpr float kViewDegrees = 45;        // to the edge of a thing; beyond this the hero doesn't look at it
constexpr double kReactionSeconds = 0.25;  // reaction time of a player, from seeing a prompt to pressing
constexpr double kDoubleTapSeconds = 0.4;
constexpr float kThingRadiusMetres = 0.4f;

// A boss is stunned while stars turn over him: hits do more damage then (Trees/boss, Figures/Creature/reel).
bool IsStunned(const SceneTarget& target) {
  const rt::SceneObject* reel = IsFoe(target) ? target.gio()->object().Find("Reel") : nullptr;
  return reel && reel->activeSelf();
}

bool IsHero(const GameItemObject* gio) {
  return dynamic_cast<const Hero*>(gio);
}

bool IsTower(const SceneTarget& target) {
  return target && dynamic_cast<const Tower*>(target.gio());
}

// Crates and cages. Not kegs, which take damage but are there to be carried, and not towers, which shoot for the
// heroes.
bool IsSmashable(const SceneTarget& target) {
  if (!target || target.lo()->behaviorType() == location::BehaviorType::Enemy || IsHero(target.gio()) ||
      target.target()->guarded() || IsTower(target))
    return false;
  return !dynamic_cast<const HeroInteractionObject*>(target.gio()) ||
         target.lo()->behaviorType() == location::BehaviorType::iCage;
}

// Things that nobody wants to use during a fight. An unlit brazier doesn't belong to them: like a lever or a keg, it is
// a weapon.
bool IsIgnoredInFight(const GameItemObject& thing) {
  using enum location::BehaviorType;
  const auto* behavior = dynamic_cast<const location::Interactable*>(thing.behavior());
  if (!behavior) return false;
  switch (behavior->behaviorType()) {
    case iNPC:
    case iShop:
    case iStorage:
    case iHealingPoint: return true;
    case iTorch: return behavior->interacted();
    case iOneTime: return thing.gameItem()->isChest();
    default: return false;
  }
}

bool CanBePutBack(const GameItemObject& thing) {
  return dynamic_cast<const HIO_CarriedItem*>(&thing) || dynamic_cast<const HIO_Movable*>(&thing);
}

}  // namespace

void HeroActionButton::SetDown(bool down, bool changed) {
  if (down && !changed) return;
  if (down) m_parts.combat.ForgetLastAttack();
  if (std::exchange(m_onActionState, down) || !down) return;
  const double now = vald::GameTime::gameTime();
  // In a series of fast presses, the first one after this time counts as a first tap again.
  const bool isSecondTap = now - m_firstTapTime < kDoubleTapSeconds;
  if (!isSecondTap) m_firstTapTime = now;
  const bool holds = m_parts.IsIn(State::PushPull) || m_hero.isCarrying();
  const bool heldBefore = std::exchange(m_handsFullAtPress, holds);
  if (isSecondTap && holds) return rt::TracePress("{} ignores it: the first of the two taps has picked it up", loid());
  if (isSecondTap && heldBefore && !isFighting())
    return rt::TracePress("{} ignores it: the first of the two taps has put it down", loid());
  if (m_parts.IsIn(State::PushPull)) m_parts.idling.Idle();
  else Press();
}

void HeroActionButton::Press() {
  if (m_hero.isCarrying()) {
    rt::TracePress("{} puts down what it carries", loid());
    m_parts.hands.DropCarriedItem();
    if (m_parts.canTakeCommands()) m_parts.idling.Idle();  // otherwise the hero drinks up
    return;
  }
  // Decides now what the press is for, even if that has to wait: a press that was meant for a dying wolf must not open
  // a chest.
  const Purpose purpose = PurposeForButton();
  rt::TracePress("{} {}{}", loid(), purpose.ToString(), m_parts.inputBuffer.busy() ? ", as soon as it is free" : "");
  m_parts.inputBuffer.ForgetCommand();
  if (purpose.thing) m_parts.interactions.Use(*purpose.thing);
  else m_parts.combat.Press(purpose.target);
}

HeroActionButton::Purpose HeroActionButton::DecidePurpose() const {
  const SceneTarget target = Target();
  if (const char* rule = ReasonToAttack()) return {.target = target, .rule = rule};
  GameItemObject* thing = FindThing();
  if (thing && (!target || ViewOffsetTo(*thing) < ViewOffsetTo(target)))
    return {.thing = thing, .rule = "it looks at this thing"};
  if (target) return {.target = target, .rule = IsFoe(target) ? "a foe is near" : "something to smash is near"};
  const SceneTarget tower = TowerInTheWay();
  return tower ? Purpose{.target = tower, .rule = "only the heroes' tower is near"} : Purpose();
}

std::string HeroActionButton::Purpose::ToString() const {
  if (thing) return fmt::format("uses {}: {}", thing->loid(), rule);
  return fmt::format("attacks {}: {}", target ? target.loid() : "the air", rule);
}

// If a thing's prompt was up until just now, the press uses that thing, although a foe has come nearer: the player
// hasn't had time to react.
HeroActionButton::Purpose HeroActionButton::PurposeForButton() const {
  const Purpose purpose = DecidePurpose();
  GameItemObject* offered = m_promptedThing.get();
  const bool wasJustOffered = offered && vald::GameTime::gameTime() - m_promptTime < kReactionSeconds &&
                              m_parts.inputBuffer.lastTurnTime() < m_promptTime;
  if (!wasJustOffered || !IsFoe(purpose.target) || ReasonToAttack()) return purpose;
  const bool isInReach = std::ranges::count(m_parts.interactions.ThingsWithin(kReachTolerance), offered) > 0;
  return isInReach && !IsIgnoredInFight(*offered)
             ? Purpose{.thing = offered, .rule = "its prompt was up when the button went down"}
             : purpose;
}

void HeroActionButton::NotePrompt(GameItemObject& thing) {
  m_promptedThing = &thing;
  m_promptTime = vald::GameTime::gameTime();
}

SceneTarget HeroActionButton::Target() const {
  const SceneTarget foe = FindFoe();
  return foe ? foe : FindBestNearby(&IsSmashable);
}

// A tower that the hero looks at, outside a fight: he may have set it up in the only way out, and has to get rid of it.
SceneTarget HeroActionButton::TowerInTheWay() const {
  const SceneTarget tower = isFighting() ? SceneTarget() : FindBestNearby(&IsTower);
  return tower && ViewOffsetTo(tower).asideDegrees <= kViewDegrees ? tower : SceneTarget();
}

const char* HeroActionButton::ReasonToAttack() const {
  if (m_parts.IsIn(State::Block)) return "its shield is up";
  if (isAttackingInReach()) return "it goes on with the foe that it is attacking";
  if (m_parts.movement.isChasing() && IsFoe(m_parts.targets.autoTarget)) return "it is on its way to a foe";
  return nullptr;
}

// Whether the hero is attacking a foe in reach, and the stick doesn't steer him elsewhere.
bool HeroActionButton::isAttackingInReach() const {
  const SceneTarget& current = m_parts.targets.autoTarget;
  return IsFoe(current) && m_parts.targets.AtMeleeDistance(current) && !m_parts.inputBuffer.isSteering();
}

SceneTarget HeroActionButton::FindFoe() const {
  const SceneTarget &current = m_parts.targets.autoTarget, &last = m_parts.targets.lastFoe(),
                    &stunnedBoss = m_parts.targets.stunnedBoss();
  auto isInLastFoeRange = [&](const SceneTarget& target) {
    return game::GameUtils::IsAtMeleeDistance(position(), m_hero.radius(), target, kLastFoeRange);
  };
  if (IsStunned(stunnedBoss) && isInLastFoeRange(stunnedBoss) && ViewOffsetTo(stunnedBoss).asideDegrees <= kViewDegrees)
    return stunnedBoss;
  if (isAttackingInReach()) return current;

  const SceneTarget foe = FindBestNearby(&IsFoe);
  const bool stillFightsLast = IsFoe(last) && (last == current || isInLastFoeRange(last));
  if (!stillFightsLast) return foe;
  if (!foe) return last;
  return ViewOffsetTo(last) < ViewOffsetTo(foe) ? last : foe;
}

SceneTarget HeroActionButton::ShieldTarget() const {
  const SceneTarget foe = FindFoe();
  if (foe) return foe;
  const SceneTarget& last = m_parts.targets.lastFoe();
  const bool isInShot = IsFoe(last) && OffsetTo(last.GetPosition()).Length() <= kShieldTargetRange;
  return isInShot ? last : SceneTarget();
}

bool HeroActionButton::isFighting() const {
  return FindFoe() || m_parts.combat.hasJustFought();
}

SceneTarget HeroActionButton::FindBestNearby(bool (*wanted)(const SceneTarget&)) const {
  SceneTarget best;
  for (const SceneTarget& target : m_parts.targets.targetsInMeleeRange())
    if (target && wanted(target) && (!best || ViewOffsetTo(target) < ViewOffsetTo(best))) best = target;
  return best;
}

GameItemObject* HeroActionButton::FindThing() const {
  const bool fighting = isFighting();
  GameItemObject* best = nullptr;
  for (GameItemObject* thing : m_parts.interactions.ThingsWithin(kReachTolerance)) {
    if ((fighting && !HelpsInFight(*thing)) || !MayShowPrompt(*thing)) continue;
    if (!best || ViewOffsetTo(*thing) < ViewOffsetTo(*best)) best = thing;
  }
  return best;
}

// In a fight the button uses only what the hero looks at, and not what he has just put down: otherwise each attack
// press would pick that up again. Right after the last kill it does only what can be undone: one press too many opens
// no chest.
bool HeroActionButton::HelpsInFight(const GameItemObject& thing) const {
  const bool hasWon = !FindFoe() && !m_parts.targets.lastFoe();
  return (hasWon ? CanBePutBack(thing) : !IsIgnoredInFight(thing)) && !m_parts.interactions.hasJustPutDown(thing) &&
         ViewOffsetTo(thing).asideDegrees <= kViewDegrees;
}

bool HeroActionButton::MayShowPrompt(const GameItemObject& thing) const {
  if (auto* otherHero = dynamic_cast<const Hero*>(&thing)) return m_parts.combat.CanKick(*otherHero);
  const Vec3 offset = OffsetTo(thing.transform().position());
  auto* block = dynamic_cast<const HIO_Movable*>(&thing);
  if (block && std::min(std::abs(offset.x), std::abs(offset.z)) > block->_DeltaHeroPos) return false;
  auto* hio = dynamic_cast<const HeroInteractionObject*>(&thing);
  return hio && hio->selectable();
}

HeroActionButton::ViewOffset HeroActionButton::ViewOffsetTo(const GameItemObject& thing) const {
  return ViewOffsetTo(thing.transform().position(), kThingRadiusMetres);
}

HeroActionButton::ViewOffset HeroActionButton::ViewOffsetTo(Vec3 place, float radius) const {
  const Vec3 way = OffsetTo(place), ahead = m_parts.inputBuffer.isSteering() ? m_parts.inputBuffer.stickDirection()
                                                                             : m_parts.body.forwardDirection;
  const float distance = way.Length(), halfWidthAngle = std::asin(std::min(1.0f, radius / std::max(distance, 0.01f)));
  const float aside = std::max(0.0f, rt::DegreesBetween(ahead, way) - halfWidthAngle * rt::kToDegrees);
  return {aside <= kViewDegrees ? aside : 180, distance - radius};
}

// --- Clicks

HeroActionButton::Purpose HeroActionButton::PurposeForClick(std::span<GameItemObject* const> under) const {
  constexpr const char* kClicked = "it was clicked";
  // Foes in reach come first: in a crowd, a click must not choose somebody further back.
  auto isFoe = [](GameItemObject* gio) { return IsFoe(gio->sceneTarget()); };
  auto isInReach = [&](GameItemObject* gio) {
    return isFoe(gio) && m_parts.targets.AtMeleeDistance(gio->sceneTarget());
  };
  auto foe = std::ranges::find_if(under, isInReach);
  if (foe == under.end()) foe = std::ranges::find_if(under, isFoe);
  if (foe != under.end()) return {.target = (*foe)->sceneTarget(), .rule = kClicked};

  for (GameItemObject* gio : under) {
    const SceneTarget target = gio->sceneTarget();
    if (IsSmashable(target) || (IsTower(target) && !isFighting())) return {.target = target, .rule = kClicked};
    if (IsUsableByClick(*gio)) return {.thing = gio, .rule = kClicked};
  }
  return {};
}

bool HeroActionButton::IsUsableByClick(const GameItemObject& thing) const {
  if (IsHero(&thing)) return &thing != &m_hero && thing.sceneTarget().alive() && HeroCombat::friendlyKick();
  if (m_hero.isCarrying() && AcceptsFirewood(thing)) return true;
  auto* hio = dynamic_cast<const HeroInteractionObject*>(&thing);
  return hio && hio->availableForInteraction() && !App::game()->IsInHand(thing.loid());
}

}  // namespace rpg::gameobject
