#include "levels/gameplay/hero_pointer.h"

#include "characters/creatures/creature_host.h"
#include "characters/hero/parts/hero_parts.h"
#include "engine/effects/auto_effect.h"
#include "engine/space/layers.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/triggers.h"
#include "input/input_actions.h"
#include "input/touch/touch.h"
#include "levels/gameplay/gameplay.h"
#include "levels/nav_mesh_source.h"
#include "runtime/core/clock.h"
#include "runtime/input/devices.h"
#include "runtime/input/press_trace.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/physics.h"
#include "shell/app.h"
#include "stage/game_item_components.h"
#include "stage/hero_camera.h"
#include "stage/targets/damage.h"

namespace rpg {

using gameobject::GameItemObject;
using gameobject::Hero;
using rt::Vec3;
using vald::ui::Touch;

namespace {

// The drop under a click on the ground; may be null.
GameItemObject* FindClickedDrop(const rt::Ray& ray, Vec3 ground) {
  constexpr float kTapRadius = 0.25f;  // metres beside the ray
  const auto drop = rt::Physics::Cast(rt::Shape::Sphere(ray.origin, kTapRadius), ray.direction,
                                      rt::Distance(ray.origin, ground), Layers::ToMask(Layers::drop()));
  return drop ? drop->collider->object().GetInParents<GameItemObject>() : nullptr;
}

// Where the mouse, which is touch 0, or the finger is held down.
std::optional<rt::Vec2> FindHeldPixel(int touchID) {
  const rt::Devices& devices = rt::Devices::current();
  for (const rt::Finger& finger : devices.fingers())
    if (finger.id == touchID && finger.phase < rt::Finger::Phase::Ended) return finger.position;
  if (touchID == 0 && devices.mouse.strength({}) > 0) return devices.mousePosition();
  return {};
}

}  // namespace

void HeroPointer::Process(const Touch& t) {
  Hero* hero = m_gameplay.touchedHero();
  if (!hero) return;
  const bool isOverruled = t.id == m_touchID && hero->parts().inputBuffer.isObeyingPress();
  // The end of the previous touch was lost, or the mouse begins to be dragged.
  if (t.phase == Touch::Phase::Begin && t.id == m_touchID && !isOverruled) m_touchID = -1;
  if (m_touchID == -1) {
    if (t.phase != Touch::Phase::Begin || m_gameplay.isJoystickTouched()) return;
    m_touchID = t.id;
    if (TouchSomething(*hero, t.pos)) return;
  }
  if (t.id != m_touchID) return;

  // While the finger is down, the hero runs straight towards it, unless keys or a stick steer him. When it is lifted,
  // he follows a path to that point.
  const bool lifted = t.phase == Touch::Phase::End;
  if (lifted || t.phase == Touch::Phase::Abort) m_touchID = -1;
  if (isOverruled || hero->parts().inputBuffer.isSteering() || App::lockHeroControl()) return;
  Vec3 point;
  if (lifted && IsTap(t.pos)) point = m_tap.point;
  else if (!m_gameplay.GetTouchPoint(t.pos, hero->transform().position(), point)) return;
  // A held touch starts a run only if the hero can get some way. Otherwise he would break off a fight to run against a
  // wall, or follow in jerks: after each short run, the view moves on below the touch.
  constexpr float kMinRun = 1;  // metres
  const bool isStarting = !lifted && hero->state() != Hero::State::Move && hero->state() != Hero::State::PushPull;
  if (isStarting && hero->parts().movement.LengthOfRunTo(point) < kMinRun) return;
  hero->MoveTo(point, !lifted);
  m_gameplay.touchControlledHero->input->walksByMouse = true;
  if (lifted) AutoEffect::Create(m_gameplay._MoveToPointEffect, point, {});
}

// While the hero runs, the view moves below a mouse or finger that is held still. So it counts as moved in every frame.
void HeroPointer::FollowHeldTouch() {
  const std::optional<rt::Vec2> held = FindHeldPixel(m_touchID);
  if (App::lockHeroControl() && !held) m_touchID = -1;  // an open window has received the release
  if (held && !IsTap(*held)) Process({.id = m_touchID, .pos = *held, .phase = Touch::Phase::Move});
}

// Whether a touch that ends here was a short tap. If so, the hero goes to the ground point where it began: while he
// runs, the view moves on under the finger.
bool HeroPointer::IsTap(rt::Vec2 pixel) const {
  constexpr double kMaxTapSeconds = 0.5;
  constexpr float kMaxTapPixels = 12;
  return rt::Clock::current().unscaledTime - m_tap.time < kMaxTapSeconds &&
         (pixel - m_tap.pixel).Length() < kMaxTapPixels;
}

bool HeroPointer::TouchSomething(Hero& hero, rt::Vec2 pixel) {
  const rt::Ray ray = m_gameplay.heroCamera()->camera().ScreenRay(pixel);
  const gameobject::HeroActionButton::Purpose purpose =
      hero.parts().actionButton.PurposeForClick(gameobject::TouchRaycastTarget::FindObjects(ray));
  GameItemObject* touched = purpose.thing ? purpose.thing : purpose.target.gio();
  const bool isFoe = gameobject::IsFoe(purpose.target);
  // Ignores the second click of a double click: something else may be under the mouse by now. A third click counts
  // again, since some people never stop clicking. Also ignores clicks at a foe who has just died: they aren't meant for
  // the thing behind him.
  const bool isMeantForFoe = m_tap.hasHitFoe && purpose.thing;
  if (!isFoe && IsTap(pixel) && (isMeantForFoe || !std::exchange(m_tap.isDoubleTap, true))) {
    m_tap.time = rt::Clock::current().unscaledTime;
    if (!m_tap.steers) m_touchID = -1;
    rt::TracePress("{} ignores it: the second of two quick clicks", hero.loid());
    return true;
  }
  if (!touched) return TouchGround(hero, pixel, ray);

  rt::TracePress("{} {}", hero.loid(), purpose.ToString());
  if (purpose.thing) hero.MoveToAction(*touched);
  else hero.AttakTarget(purpose.target);
  m_touchID = -1;
  m_tap = {.pixel = pixel, .time = rt::Clock::current().unscaledTime, .steers = false, .hasHitFoe = isFoe};
  const GlobalParams::Game& tuning = GlobalParams::game();
  if (auto* creature = dynamic_cast<gameobject::CreatureHost*>(touched))
    creature->Highlight(tuning.objectClickHighlightColor, tuning.objectClickHighlightDuration);
  else m_gameplay.Highlight(touched, tuning.objectClickHighlightColor, tuning.objectClickHighlightDuration);
  return true;
}

bool HeroPointer::TouchGround(Hero& hero, rt::Vec2 pixel, const rt::Ray& ray) {
  std::vector<rt::CastHit> hits;
  rt::Physics::CastAll(rt::Shape::Point(ray.origin), ray.direction, 100, hits, Layers::groundMask());
  const auto ground = std::ranges::find_if(hits, [](const rt::CastHit& hit) {
    auto* source = hit.collider->Get<NavMeshSource>();
    return source && source->area() != NavMeshAreas::Area::NotWalkable;
  });
  if (ground == hits.end()) return false;
  GameItemObject* drop = FindClickedDrop(ray, ground->point);
  m_tap = {pixel, drop ? drop->transform().position() : ground->point, rt::Clock::current().unscaledTime};
  // If the click has just missed a foe, the hero stops there and fights, also if the button is held.
  constexpr float kNearMiss = 1.5f;  // metres between the click and a foe
  const auto beside = GameHelpers::FindSceneTargets(ground->point, kNearMiss, Layers::ToMask(Layers::enemy()));
  m_tap.steers = std::ranges::none_of(beside, gameobject::IsFoe);
  if (!m_tap.steers) m_touchID = -1;
  hero.parts().inputBuffer.ForgetCommand();  // only a new click replaces a buffered press, not a held button
  if (drop) hero.MoveToAction(*drop);
  else hero.MoveTo(m_tap.point, m_tap.steers);
  AutoEffect::Create(m_gameplay._MoveToPointEffect, m_tap.point, {});
  return true;
}

GameItemObject* HeroPointer::FindClickedTreasure(const IInputAction& dig) const {
  constexpr float kTapRadius = 0.8f;  // metres from the mouse
  const auto byMouse = [](const auto& controller) { return controller->inputType() == InputType::Mouse; };
  Vec3 point;
  if (!std::ranges::any_of(dig.GetInputControllers(), byMouse) ||
      !m_gameplay.GetTouchPoint(rt::Devices::current().mousePosition(), {}, point))
    return nullptr;
  GameItemObject* found = nullptr;
  App::game()->location()->ForEach([&](location::ILocationObject& object) {
    const auto* treasure = object.behaviorAs<location::Interactable_Treasure>();
    auto* cross = treasure && !treasure->digged() ? GameItemObject::GetByLOID(object.loid()) : nullptr;
    if (cross && cross->object().activeInHierarchy() && rt::Distance(cross->transform().position(), point) < kTapRadius)
      found = cross;
  });
  return found;
}

}  // namespace rpg
