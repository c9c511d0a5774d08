#include "world/effects/lighting.h"

#include "engine/space/layers.h"
#include "foundation/game_time.h"
#include "foundation/random.h"
#include "game/game.h"
#include "runtime/physics/physics.h"
#include "shell/app.h"
#include "stage/game_item_object.h"
#include "world/effects/fireball.h"
#include "world/effects/timed_targets.h"

RT_DESCRIBE(rpg::gameobject::Lighting) {
  RT_EDITOR(_ChainLighting, _ChainDelay, _DoNoDamageTargets);
}

namespace rpg::gameobject {

using Loids = std::vector<std::string>;

void Lighting::Init(std::string_view loid, const SceneTarget& target, float damage, game::DamageType damageType) {
  if (!target || !AddTarget(target.loid())) return;
  m_attackerLOID = loid;
  m_damage = damage;
  m_damageType = damageType;
  ChooseChain();

  Loids loids;
  for (const Target& entry : m_damagedTargets) loids.push_back(entry.target.loid());
  SendNetMessage("targets", rt::Value::Box(std::move(loids)));
}

void Lighting::ChooseChain() {
  std::vector<rt::Collider*> candidates;
  rt::Physics::Overlap(rt::Shape::Sphere(m_damagedTargets.front().target.GetPosition(), CHAIN_RADIUS), candidates,
                       Layers::ToMask({Layers::enemy(), Layers::hp()}));
  while (!candidates.empty() && std::ssize(m_damagedTargets) < MAX_CHAIN) {
    auto drawn = candidates.begin() + vald::math::Random::Default.Next(int(candidates.size()));
    auto* gio = (*drawn)->Get<GameItemObject>();
    candidates.erase(drawn);
    if (!gio || GameHelpers::IsTarget(gio->sceneTarget(), _DoNoDamageTargets)) continue;
    if (std::ranges::count(m_damagedTargets, gio->sceneTarget(), &Target::target) == 0) AddTarget(gio->loid());
  }
}

bool Lighting::AddTarget(std::string_view loid) {
  GameItemObject* gio = GameItemObject::GetByLOID(loid);
  if (!gio || !gio->sceneTarget()) return false;
  auto colliders = gio->object().GetAll<rt::Collider>();
  auto solid = std::ranges::find(colliders, false, &rt::Collider::isTrigger);
  m_damagedTargets.push_back({gio->sceneTarget(), solid == colliders.end() ? 0.5f : (*solid)->bounds().max().y});
  return true;
}

void Lighting::OnMessage(std::string_view message, const rt::Value& param) {
  NetObject::OnMessage(message, param);
  const Loids* loids = message == "targets" ? param.Unbox<Loids>() : nullptr;
  if (!loids) return;
  for (const std::string& loid : *loids)
    if (std::ssize(m_damagedTargets) < MAX_CHAIN) AddTarget(loid);
  if (!m_damagedTargets.empty()) transform().SetPosition(m_damagedTargets.front().target.GetPosition());
}

void Lighting::OnUpdate() {
  if (m_hitTargetCount == m_damagedTargets.size()) return;
  m_chaingTime += vald::GameTime::gameDeltaTime();
  while (m_hitTargetCount < m_damagedTargets.size() && m_chaingTime >= _ChainDelay * float(m_hitTargetCount)) {
    std::size_t i = m_hitTargetCount++;
    if (!m_attackerLOID.empty()) Hit(m_damagedTargets[i].target, 1 - 0.25f * float(i));
    if (i > 0) ShowLink(m_damagedTargets[i - 1].lightingPos(), m_damagedTargets[i].lightingPos());
  }
}

void Lighting::Hit(const SceneTarget& target, float share) const {
  SendHit(m_attackerLOID, target.loid(), m_damage * share, m_damageType);
  if (!App::game()->currentLocationGF() || !target.gio() || target.gio()->itemID() != "enemy_gf_stone_boss") return;
  for (auto* missile : rt::World::current().All<StoneBossFireball>())
    if (!missile->flying()) return missile->Explode();
}

void Lighting::ShowLink(rt::Vec3 from, rt::Vec3 to) const {
  // The link's template points along its x axis: turn that towards `to` and scale it to the distance.
  rt::Quat along = rt::Quat::Look(to - from) * rt::Quat::AxisAngle(rt::kUp, -90);
  if (AutoEffect* link = AutoEffect::Create(_ChainLighting, from, along))
    link->transform().SetLocalScale({rt::Distance(from, to), 1, 1});
}

}  // namespace rpg::gameobject
