#include "world/effects/explosion.h"

#include "game/events/fights.h"
#include "net/coop.h"
#include "shell/app.h"
#include "stage/targets/damage.h"
#include "world/effects/net_object.h"

RT_DESCRIBE(rpg::gameobject::Explosion) {}

namespace rpg::gameobject {

Explosion* Explosion::Create(std::string_view path, rt::Vec3 position, rt::Quat rotation) {
  auto* explosion = vald::engine::ResourceHelper::Create<Explosion>(path, position, rotation);
  if (explosion) explosion->m_path = path;
  return explosion;
}

void Explosion::Explode(float explosionDamage, float explosionRadius, std::string_view exploderLOID) {
  if (std::exchange(m_exploded, true)) return;
  GameHelpers::Explode(explosionDamage, explosionRadius, transform().position(), exploderLOID);
  game::TQEvents::SendM2A_Exploded(exploderLOID);
  if (NetObject::isCoop()) App::coop()->SendCreateGameObject(m_path, transform().position(), transform().rotation());
}

}  // namespace rpg::gameobject
