// Turns the players' keys, sticks and buttons into commands for their heroes. HeroPointer does so for clicks.
#include "characters/hero/hero.h"
#include "characters/hero/parts/hero_parts.h"
#include "engine/sound/sound.h"
#include "game/events/custom.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "input/game_input.h"
#include "levels/gameplay/gameplay.h"
#include "net/coop.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/scene/resources.h"
#include "shell/add_hero_point.h"
#include "shell/app.h"
#include "stage/hero_camera.h"
#include "stage/object_creator.h"
#include "stage/signs.h"
#include "stage/terrain_areas.h"

namespace rpg {

namespace TQEvents = game::TQEvents;
using gameobject::GameItemObject;
using gameobject::Hero;
using gameobject::SceneTarget;
using location::BehaviorType;
using rt::Vec3;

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
    GameItemObject* cross = m_pointer.FindClickedTreasure(input.dig());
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

// On a couch, the camera keeps all heroes in its view, so a friend who stays behind stops the others. When one of them
// has run against the edge of the view for a second, moves the heroes of players who are away to him. Pauses don't
// count as time away, unless the edge stops a hero in a swamp, where he would drown. If the hero of a player who is
// away gets into a swamp, moves him ashore at once: a friend may have pushed him.
void Gameplay::BringIdleFriendsAlong(float dt) {
  constexpr float kMaxSecondsAtEdge = 1, kNearDistance = 3;  // seconds, metres
  constexpr float kDecay = 0.1f;  // how fast m_secondsAtEdge falls between two tries, so that short ones add up
  auto isStopped = [](const HeroData& hd) { return hd.valid() && hd.hero->parts().body.isLeavingView(); };
  auto isWading = [](const HeroData& hd) { return TerrainAreas::IsSwamp(hd.transform->position()); };
  for (HeroData& hd : m_localHeroes)
    if (hd.input) hd.idleSeconds = std::min(hd.idleSeconds + dt, hd.input->idleSeconds());
  const auto runner = std::ranges::find_if(m_localHeroes, isStopped);
  const bool isAnyStopped = runner != m_localHeroes.end();
  m_secondsAtEdge = std::clamp(m_secondsAtEdge + dt * (isAnyStopped ? 1 : -kDecay), 0.0f, kMaxSecondsAtEdge);
  const bool isHeldBack = isAnyStopped && m_secondsAtEdge >= kMaxSecondsAtEdge;
  const bool isHeldInSwamp = isHeldBack && std::ranges::any_of(m_localHeroes, [&](const HeroData& hd) {
                               return isStopped(hd) && isWading(hd);
                             });

  for (const HeroData& hd : m_localHeroes) {
    if (!hd.valid() || !hd.hero->alive() || !hd.input || !hd.input->isAway()) continue;
    if (hd.hero->parts().IsIn(Hero::State::Taken, Hero::State::Fall)) continue;
    const bool isInSwamp = isWading(hd);
    const bool comesAlong = isHeldInSwamp || (isHeldBack && hd.idleSeconds >= IInputActions::kMaxIdleSeconds);
    if (!isInSwamp && !comesAlong) continue;
    const HeroData& searchCenter = isInSwamp ? hd : *runner;
    auto place = GameHelpers::FindAddHeroPoint(searchCenter.heroID, -searchCenter.transform->forward());
    if (!isInSwamp && rt::Distance(hd.transform->position(), place.position.asVector()) < kNearDistance) continue;
    ObjectCreator::CoverWithInk(hd.hero->object());
    hd.hero->Idle();  // The hero may be sitting, or holding a block.
    PlaceHero(hd, place);
    ObjectCreator::CoverWithInk(hd.hero->object());
  }
}

static void PlayEmptySlotSound() {
  Sound::Play2DSound(rt::Resources::Load<rt::AudioClip>("Sounds/UI/refuse"));
}

void Gameplay::UseSkill(int skillSlotIndex, std::string_view heroID) {
  HeroData* hd = GetHeroData(heroID);
  if (!hd || !hd->valid()) return;
  const auto skill = hd->hero->hero().GetQuickSkill(skillSlotIndex);
  if (skill == gameitem::HeroKinds::SkillType::None) PlayEmptySlotSound();
  else hd->hero->UseSkill(skill);
}

void Gameplay::UseQuickPanelItem(int quickSlotIndex, std::string_view heroID) {
  const auto hero = App::game()->GetHero(heroID);
  if (hero && hero->backpack().GetAmount(hero->quickPanel().GetItem(quickSlotIndex)) == 0) PlayEmptySlotSound();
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

bool Gameplay::GetTouchPoint(rt::Vec2 touchPos, Vec3 planePoint, Vec3& point) const {
  if (!m_heroCamera) return false;
  const rt::Ray ray = m_heroCamera->camera().ScreenRay(touchPos);
  const float distance = (planePoint.y - ray.origin.y) / ray.direction.y;
  if (!(distance > 0 && std::isfinite(distance))) return false;
  point = ray.origin + ray.direction * distance;
  return true;
}

}  // namespace rpg
