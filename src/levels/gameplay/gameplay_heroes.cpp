// Turns the players' keys, sticks, touches and clicks into commands for their heroes.
#include "characters/creatures/creature_host.h"
#include "characters/hero/hero.h"
#include "characters/hero/parts/hero_parts.h"
#include "engine/sound/sound.h"
#include "engine/space/layers.h"
#include "game/events/custom.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/triggers.h"
#include "input/game_input.h"
#include "input/touch/touch.h"
#include "levels/gameplay/gameplay.h"
#include "levels/gameplay/hero_camera.h"
#include "levels/nav_mesh_source.h"
#include "net/coop.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/core/clock.h"
#include "runtime/input/devices.h"
#include "runtime/input/press_trace.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/physics.h"
#include "runtime/scene/resources.h"
#include "shell/add_hero_point.h"
#include "shell/app.h"
#include "stage/game_item_components.h"
#include "stage/object_creator.h"
#include "stage/signs.h"
#include "stage/targets/damage.h"
#include "world/interaction/hero_interaction_object.h"
#include "world/interaction/stove.h"

namespace rpg {

namespace TQEvents = game::TQEvents;
using gameobject::GameItemObject;
using gameobject::Hero;
using gameobject::SceneTarget;
using location::BehaviorType;
using rt::Vec3;
using vald::ui::Touch;
using ItemType = gameitem::GameItem::Type;

namespace {

// Moves a hero in the model, in the scene and on the other peers.
void PlaceHero(const Gameplay::HeroData& hd, game::ITransformation& place) {
  App::game()->location()->SetObjectState_Transform(hd.heroID, place);
  hd.transform->SetPosition(place.position.asVector());
  TQEvents::SendM2A_Transform(hd.heroID, place.Clone());
}

// Whether the sign with the health bar appears over a target. Strong creatures have a bar of their own. Things get
// none, nor do cages that can't be broken.
bool GetsTargetSign(const SceneTarget& target) {
  if (!target || target.lo()->behaviorType() == BehaviorType::HP) return false;
  const BehaviorType kind = target.lo()->behaviorType();
  return (kind != BehaviorType::Enemy && kind != BehaviorType::iCage) ||
         target.target()->maxHealth() < GlobalParams::PERMANENT_TARGET_HEALTH;
}

void UpdateTargetSign(const Gameplay::HeroData& hd) {
  if (!hd.targetSign) return;
  const SceneTarget target = hd.hero->parts().actionButton.Target();  // the target of the next attack
  if (!hd.hero->alive() || !GetsTargetSign(target)) return hd.targetSign->SetPosition(Gameplay::HIDE_TARGET_POINT);
  hd.targetSign->SetPosition(target.GetPosition());
  hd.targetSign->SetLocalScale(rt::kOne * (GlobalParams::TARGET_SCALE * target.radius()));
  if (hd.targetHeathBar) hd.targetHeathBar->SetProgress(target.target()->health() / target.target()->maxHealth());
}

std::vector<GameItemObject*> ObjectsHit(std::span<const rt::CastHit> hits) {
  std::vector<GameItemObject*> touched;
  for (const rt::CastHit& hit : hits) {
    auto* touchable = hit.collider->Get<gameobject::TouchRaycastTarget>();
    if (touchable && touchable->gameItemObject()) touched.push_back(touchable->gameItemObject());
  }
  return touched;
}

// The drop under a click on the ground; may be null.
GameItemObject* FindClickedDrop(const rt::Ray& ray, Vec3 ground) {
  constexpr float kTapRadius = 0.25f;  // metres beside the ray
  const auto drop = rt::Physics::Cast(rt::Shape::Sphere(ray.origin, kTapRadius), ray.direction,
                                      rt::Distance(ray.origin, ground), Layers::ToMask(Layers::drop()));
  return drop ? drop->collider->object().GetInParents<GameItemObject>() : nullptr;
}

// Where the mouse, which is touch 0, or the finger is held down.
std::optional<rt::Vec2> HeldAt(int touchID) {
  const rt::Devices& devices = rt::Devices::current();
  for (const rt::Finger& finger : devices.fingers())
    if (finger.id == touchID && finger.phase < rt::Finger::Phase::Ended) return finger.position;
  if (touchID == 0 && devices.mouse.strength({}) > 0) return devices.mousePosition();
  return {};
}

// The red cross of a treasure under the mouse, if "dig" was pressed with the mouse; else null.
GameItemObject* TreasureUnderMouse(const Gameplay& gameplay, const IInputAction& dig) {
  constexpr float kTapRadius = 0.8f;  // metres from the mouse
  const auto byMouse = [](const auto& controller) { return controller->inputType() == InputType::Mouse; };
  Vec3 point;
  if (!std::ranges::any_of(dig.GetInputControllers(), byMouse) ||
      !gameplay.GetTouchPoint(rt::Devices::current().mousePosition(), {}, point))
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

}  // namespace

// --- the heroes' records

void Gameplay::HeroData::Reset(Hero& h, IInputActions* playerInput) {
  heroID = h.loid();
  hero = &h;
  transform = &h.transform();
  input = playerInput;
  onMove = false;
  h.FinishInit();
}

void Gameplay::HeroData::SetTargetSign(rt::Transform* sign, ui::ProgressBar* bar) {
  targetSign = sign;
  targetHeathBar = bar;
}

void Gameplay::InitHeroes() {
  const game::Game& game = *App::game();
  bool isCameraReset = false;
  m_localHeroes.resize(game.localHeroes().size());
  for (int i = 0; HeroData & hd : m_localHeroes) {
    const bool first = i == 0;
    hd.heroID = game.GetLocalHero(i)->instanceID();
    hd.input = GameInput::GetPlayerInput(i++);
    if (auto* bar = ObjectCreator::CreateHealthBar<ui::ProgressBar>()) {
      bar->transform().SetPosition(HIDE_TARGET_POINT);
      hd.SetTargetSign(&bar->transform(), bar);
      PerformGameAction(bar, [bar](GameplayBase& gameplay) { gameplay.InitWorldUI(bar->GetUI()); });
    }
    auto* hero = GameItemObject::GetByLOID<Hero>(hd.heroID);
    if (!hero) {
      Error("Init", "the hero " + hd.heroID + " has no scene object");
      continue;
    }
    hd.Reset(*hero, hd.input);
    if (first && App::isMaster() && game.currentLocationRandom() && game.GetCurrentLocationSavePos()) {
      hd.transform->SetRotation(game.GetCurrentLocationSavePos()->rotation.asQuaternion());
      PlaceHero(hd, *game.GetCurrentLocationSavePos());
    }
    if (const game::Transformation* saved = first && App::isMaster() ? game.GetCurrentLocationSavePos() : nullptr)
      if (auto away = GameHelpers::FindPointAwayFromBoss(*saved)) PlaceHero(hd, *away);
    if (!first && App::isCouch()) PlaceHero(hd, GameHelpers::FindAddHeroPoint());
    if (!std::exchange(isCameraReset, true)) m_heroCamera->Reset(hd.transform->position());
    hero->SetCamera(heroCamera());
  }
}

// A hero was revived, or has joined.
void Gameplay::OnHeroAdded(Hero& hero) {
  if (HeroData* hd = GetHeroData(hero.loid())) {
    hd->Reset(hero, hd->input);
    if (App::game()->IsLocalHero(hd->heroID)) hero.SetCamera(heroCamera());
    if (App::isCouch()) PlaceHero(*hd, GameHelpers::FindAddHeroPoint(hd->heroID));
  }
  TQEvents::SendS2S_CustomEvent(hero.loid(), "heroAddedToLocation");
  const Coop::IPlayer* player = App::isCoop() && App::coop() ? App::coop()->GetPlayer(hero.loid()) : nullptr;
  if (player && !player->ready) hero.object().SetActive(false);
}

Gameplay::HeroData* Gameplay::GetHeroData(std::string_view heroID) {
  auto found = std::ranges::find(m_localHeroes, heroID, &HeroData::heroID);
  return found == m_localHeroes.end() ? nullptr : &*found;
}

Gameplay::HeroData* Gameplay::GetHeroControlledByTouch() {
  for (HeroData& hd : m_localHeroes)
    if (hd.input && hd.input->mode() != InputActionsMode::ControllerOnly) return &hd;
  return nullptr;
}

// --- keys and sticks

void Gameplay::ProcessLocalHero(float dt, HeroData& hd) {
  if (!hd.valid()) return;
  UpdateTargetSign(hd);
  if (!App::lockHeroControl() && hd.input) ProcessInput(hd);
  hd.hero->ManualUpdate(dt);
}

void Gameplay::ProcessInput(HeroData& hd) {
  const IInputActions& input = *hd.input;
  Hero& hero = *hd.hero;

  // When the stick returns to its centre, stops the hero once. Then sends nothing more, so that touches and paths can
  // move him.
  const rt::Vec2 move = input.move().axes();
  const bool moves = move != rt::Vec2{};
  if (std::exchange(hd.onMove, moves) || moves) hero.MoveTo(move);
  if (moves) hd.input->walksByMouse = false;
  hero.FaceTo(input.view().axes());
  if (std::exchange(m_newJoystickValue, false)) hero.MoveTo(m_joystickAxis);

  hero.OnAction(hd.touchAction || input.action().pressed(), !hd.touchAction && input.action().changed());
  hero.Block(hd.touchBlock || input.block().pressed(), !hd.touchBlock && input.block().changed());
  if (input.dig().down()) {
    GameItemObject* cross = TreasureUnderMouse(*this, input.dig());
    cross ? hero.MoveToAction(*cross) : hero.Dig();
  }
  for (int slot = 0; const IInputAction* skill : {&input.skill1(), &input.skill2(), &input.skill3()}) {
    if (skill->down()) UseSkill(slot, hd.heroID);
    ++slot;
  }
  for (int slot = 0; const IInputAction* item :
                     {&input.quickPanel1(), &input.quickPanel2(), &input.quickPanel3(), &input.quickPanel4()}) {
    if (item->down()) UseQuickPanelItem(slot, hd.heroID);
    ++slot;
  }
}

void Gameplay::UseSkill(int skillSlotIndex, std::string_view heroID) {
  if (HeroData* hd = GetHeroData(heroID); hd && hd->valid())
    hd->hero->UseSkill(hd->hero->hero().GetQuickSkill(skillSlotIndex));
}

void Gameplay::UseQuickPanelItem(int quickSlotIndex, std::string_view heroID) {
  const auto hero = App::game()->GetHero(heroID);
  if (hero && hero->backpack().GetAmount(hero->quickPanel().GetItem(quickSlotIndex)) == 0)
    Sound::Play2DSound(rt::Resources::Load<rt::AudioClip>("Sounds/UI/refuse"));
  TQEvents::SendS2S_UseItem(heroID, {.slot = quickSlotIndex, .quickPanel = true});
}

// --- the HUD's buttons

Hero* Gameplay::touchedHero() const {
  return touchControlledHero ? touchControlledHero->hero.get() : nullptr;
}

void Gameplay::OnAction(bool on) {
  if (touchedHero()) touchedHero()->OnAction(touchControlledHero->touchAction = on, true);
}

void Gameplay::Block(bool on) {
  if (touchedHero()) touchedHero()->Block(touchControlledHero->touchBlock = on, true);
}

void Gameplay::Dig() {
  if (touchedHero()) touchedHero()->Dig();
}

void Gameplay::OnJoystick(rt::Vec2 axis) {
  m_joystickAxis = axis;
  m_newJoystickValue = true;
}

// --- touches

void Gameplay::ProcessTouch(const Touch& t) {
  Hero* hero = touchedHero();
  if (!hero) return;
  const bool isOverruled = t.id == m_currentHeroTouchID && hero->parts().inputBuffer.isObeyingPress();
  // The end of the previous touch was lost, or the mouse begins to be dragged.
  if (t.phase == Touch::Phase::Begin && t.id == m_currentHeroTouchID && !isOverruled) m_currentHeroTouchID = -1;
  if (m_currentHeroTouchID == -1) {
    if (t.phase != Touch::Phase::Begin || m_newJoystickValue) return;
    m_currentHeroTouchID = t.id;
    if (TouchSomething(t.pos)) return;
  }
  if (t.id != m_currentHeroTouchID) return;

  // While the finger is down, the hero runs straight towards it, unless keys or a stick steer him. When it is lifted,
  // he follows a path to that point.
  const bool lifted = t.phase == Touch::Phase::End;
  if (lifted || t.phase == Touch::Phase::Abort) m_currentHeroTouchID = -1;
  if (isOverruled || hero->parts().inputBuffer.isSteering() || App::lockHeroControl()) return;
  Vec3 point;
  if (lifted && IsTap(t.pos)) point = m_tap.point;
  else if (!GetTouchPoint(t.pos, hero->transform().position(), point)) return;
  // A held touch starts a run only if that leads the hero on. Otherwise the view would move on below the touch at the
  // end of each step, and he would follow it in jerks; and a fight isn't broken off to run against a wall.
  constexpr float kMinRun = 1;  // metres
  const bool isStarting = !lifted && hero->state() != Hero::State::Move && hero->state() != Hero::State::PushPull;
  if (isStarting && hero->parts().movement.LengthOfRunTo(point) < kMinRun) return;
  hero->MoveTo(point, !lifted);
  touchControlledHero->input->walksByMouse = true;
  if (lifted) AutoEffect::Create(_MoveToPointEffect, point, {});
}

// The view moves on below a mouse or finger that is held still, so this counts as if it had been moved.
void Gameplay::FollowHeldTouch() {
  const std::optional<rt::Vec2> held = HeldAt(m_currentHeroTouchID);
  if (App::lockHeroControl() && !held) m_currentHeroTouchID = -1;  // the window that is open got the release
  if (held && !IsTap(*held)) ProcessTouch({.id = m_currentHeroTouchID, .pos = *held, .phase = Touch::Phase::Move});
}

// Whether a touch that ends here was a short tap. If so, the hero goes to the ground point where it began: while he
// runs, the view moves on under the finger.
bool Gameplay::IsTap(rt::Vec2 pixel) const {
  constexpr double kMaxTapSeconds = 0.5;  // seconds
  constexpr float kMaxTapPixels = 12;     // pixels
  return rt::Clock::current().unscaledTime - m_tap.time < kMaxTapSeconds &&
         (pixel - m_tap.pixel).Length() < kMaxTapPixels;
}

bool Gameplay::TouchSomething(rt::Vec2 touchPos) {
  const GlobalParams::Game& tuning = GlobalParams::game();
  Hero& hero = *touchedHero();
  const rt::Ray ray = m_heroCamera->camera().ScreenRay(touchPos);
  std::vector<rt::CastHit> hits;
  rt::Physics::CastAll(rt::Shape::Point(ray.origin), ray.direction, 100, hits,
                       Layers::ToMask(Layers::touchRaycast()) | Layers::groundMask());

  const gameobject::HeroActionButton::Purpose purpose = hero.parts().actionButton.PurposeForClick(ObjectsHit(hits));
  GameItemObject* touched = purpose.thing ? purpose.thing : purpose.target.gio();
  const bool isFoe = gameobject::IsFoe(purpose.target);
  // Ignores the second click of a double click: something else may be under the mouse by now. A third click counts
  // again, for some people click on and on. Also ignores clicks at a foe who has just died: they aren't meant for the
  // thing behind him.
  const bool isMeantForFoe = m_tap.hasHitFoe && purpose.thing;
  if (!isFoe && IsTap(touchPos) && (isMeantForFoe || !std::exchange(m_tap.isDoubleTap, true))) {
    m_tap.time = rt::Clock::current().unscaledTime;
    if (!m_tap.steers) m_currentHeroTouchID = -1;
    rt::TracePress("{} ignores it: the second of two quick clicks", hero.loid());
    return true;
  }
  if (touched) {
    rt::TracePress("{} {}", hero.loid(), purpose.ToString());
    if (purpose.thing) hero.MoveToAction(*touched);
    else hero.AttakTarget(purpose.target);
    m_currentHeroTouchID = -1;
    m_tap = {.pixel = touchPos, .time = rt::Clock::current().unscaledTime, .steers = false, .hasHitFoe = isFoe};
    if (auto* creature = dynamic_cast<gameobject::CreatureHost*>(touched))
      creature->Highlight(tuning.objectClickHighlightColor, tuning.objectClickHighlightDuration);
    else Highlight(touched, tuning.objectClickHighlightColor, tuning.objectClickHighlightDuration);
    return true;
  }
  for (const rt::CastHit& hit : hits) {
    auto* ground = hit.collider->Get<NavMeshSource>();
    if (!ground || ground->area() == NavMeshAreas::Area::NotWalkable) continue;
    GameItemObject* drop = FindClickedDrop(ray, hit.point);
    m_tap = {touchPos, drop ? drop->transform().position() : hit.point, rt::Clock::current().unscaledTime};
    // If the click has just missed a foe, the hero stops there and fights, also if the button is held.
    constexpr float kNearMiss = 1.5f;  // metres between the click and a foe
    const auto beside = GameHelpers::FindSceneTargets(hit.point, kNearMiss, Layers::ToMask(Layers::enemy()));
    m_tap.steers = std::ranges::none_of(beside, gameobject::IsFoe);
    if (!m_tap.steers) m_currentHeroTouchID = -1;
    hero.parts().inputBuffer.ForgetCommand();  // only a new click replaces a buffered press, not a held button
    if (drop) hero.MoveToAction(*drop);
    else hero.MoveTo(m_tap.point, m_tap.steers);
    AutoEffect::Create(_MoveToPointEffect, m_tap.point, {});
    return true;
  }
  return false;
}

bool Gameplay::GetTouchPoint(rt::Vec2 touchPos, Vec3 planePoint, Vec3& point) const {
  if (!m_heroCamera) return false;
  const rt::Ray ray = m_heroCamera->camera().ScreenRay(touchPos);
  const float distance = (planePoint.y - ray.origin.y) / ray.direction.y;
  if (!(distance > 0 && std::isfinite(distance))) return false;
  point = ray.origin + ray.direction * distance;
  return true;
}

}  // namespace rpg
