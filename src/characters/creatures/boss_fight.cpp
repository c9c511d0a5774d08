#include "characters/creatures/boss_fight.h"

#include "characters/creatures/creature_host.h"
#include "engine/space/nav_mesh_areas.h"
#include "engine/space/nav_mesh_helpers.h"
#include "foundation/game_time.h"
#include "game/events/game_events.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/hero/hero.h"
#include "game/location/targets.h"
#include "runtime/render/camera.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "stage/margin_note.h"
#include "stage/signs.h"
#include "world/late_guests.h"

RT_DESCRIBE(rpg::gameobject::BossFight) {}

namespace rpg::gameobject {

static rt::PerPeer<rt::Ref<BossFight>> s_lastFight;

CreatureHost* BossFight::currentBoss() {
  const BossFight* fight = s_lastFight->get();
  const bool isOngoing = fight && fight->m_isFought && fight->m_boss && fight->m_boss->record()->alive();
  return isOngoing && fight->object().activeInHierarchy() ? fight->m_boss.get() : nullptr;
}

void BossFight::Init(CreatureHost& boss) {
  m_boss = &boss;
  game::GameEvents::SubscribeForReceiver<&BossFight::OnStateSet>(boss.loid(), this);
  RepeatForLateGuests(this, [this] { SendState(m_isFought); });
}

void BossFight::SendState(bool isFought) const {
  game::TQEvents::SendM2A_SMStateSet(m_boss->loid(), isFought ? "fights" : "rests");
}

void BossFight::OnStateSet(const ev::M2A_SMStateSet& e) {
  m_isFought = e.data() == "fights";
  if (m_isFought) *s_lastFight = this;
}

bool BossFight::isWounded() const {
  return m_boss->record()->health() < m_boss->record()->maxHealth();
}

// The fight begins when a hero has come near and can walk to the boss. It ends when all heroes are far away and the
// boss hunts none of them.
bool BossFight::IsFought() const {
  constexpr float kBeginDistance = 12, kEndDistance = 20;  // metres
  if (!m_boss->record()->alive()) return false;
  if (m_boss->target() && App::game()->GetHero(m_boss->target().loid())) return true;  // the boss may also hunt a pet
  const bool hasBegun = m_isFought || isWounded();
  const rt::Vec3 here = m_boss->transform().position();
  return std::ranges::any_of(App::game()->heroes(), [&](const auto& hero) {
    const GameItemObject* figure = hero->alive() ? GameItemObject::GetByLOID(hero->instanceID()) : nullptr;
    if (!figure) return false;
    const rt::Vec3 there = figure->transform().position();
    if (hasBegun) return Distance(there, here) < kEndDistance;
    return Distance(there, here) < kBeginDistance &&
           NavMeshHelpers::IsPathExist(there, here, NavMeshAreas::heroWalkableMask(), kBeginDistance);
  });
}

void BossFight::Update() {
  constexpr double kCheckInterval = 0.25;  // seconds
  if (const double now = vald::GameTime::gameTime(); m_boss->isMaster() && now >= m_nextCheck) {
    m_nextCheck = now + kCheckInterval;
    if (const bool isFought = IsFought(); isFought != m_isFought) SendState(isFought);
  }
  if (m_boss->healthBar()) ShowHealthBar();
}

void BossFight::End() {
  if (m_isFought) SendState(false);
}

// Puts the boss's health bar at the top of the screen, below the notices, where it covers neither a hero nor the mark
// of an attack.
void BossFight::ShowHealthBar() {
  constexpr rt::Vec3 kBarPlace{0.5f, 0.975f, 12};  // x and y in the viewport, z in metres from the camera
  constexpr float kBarScale = 3;
  ui::ProgressBar& bar = *m_boss->healthBar();
  const bool shown = m_isFought && m_boss->record()->alive();
  if (bar.object().activeSelf() != shown) m_boss->ShowUI(shown);
  // Moves a note in the margin of the screen out of the way, but only when the boss has noticed somebody: until then it
  // can be read.
  if (shown && (m_boss->target() || isWounded())) MarginNote::HideUnlessRead(m_boss->transform().position());
  const rt::Canvas* canvas = m_boss->ui() ? m_boss->ui()->canvas() : nullptr;
  if (!canvas || !canvas->_Camera) return;
  bar.transform().SetPosition(canvas->_Camera->ViewportToWorld(kBarPlace));
  bar.transform().SetLocalScale(rt::kOne * kBarScale);
}

}  // namespace rpg::gameobject
