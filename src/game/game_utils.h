#pragma once

#include "data/geometry.h"
#include "data/kinds.h"

namespace rpg::gameitem {
class GameItem;
class Hero;
}  // namespace rpg::gameitem

namespace rpg::game {

// The rules of combat that heroes, creatures and windows share.
class GameUtils {
 public:
  static constexpr float explosionDamageToPushback = 0.05f;

  // The damage that gets through armour: a seventh at 100 points of armour, and never less than 1.
  static float CalculateDamage(float damage, float armor, float damageDemultiplier);
  static float CalculateDamage(float damage, DamageType type, float armor, float damageDemultiplier);
  static bool IsDamageReducedByArmor(DamageType type);

  // Both decrease linearly from the centre to 0 at the radius. An explosion without a radius does nothing.
  static float CalculateExplosionDamage(float distance, float explosionDamage, float explosionRadius);
  static float CalculateExplosionPushback(float distance, float explosionDamage, float explosionRadius);

  // Whether a raised shield blocks the attacker: he is less than 80 degrees from where the hero faces, height included,
  // or stands in the same place.
  static bool IsDamageBlocked(ITransformation& heroTransform, Position attackerPos);

  // Measured from edge to edge, ignoring the height.
  static bool IsAtMeleeDistance(rt::Vec3 pos, float radius, rt::Vec3 targetPos, float targetRadius,
                                float meleeDistance);
  // For whatever has GetPosition() and radius(), as a scene target does.
  static bool IsAtMeleeDistance(rt::Vec3 pos, float radius, const auto& target, float meleeDistance) {
    return IsAtMeleeDistance(pos, radius, rt::Vec3(target.GetPosition()), target.radius(), meleeDistance);
  }

  static bool IsQuickPanelItem(const gameitem::GameItem* gi);
  // Puts the item into a free slot of the quick panel, if it is of a kind that belongs there.
  static void AddToQuickPanelIfUsable(gameitem::Hero& hero, const gameitem::GameItem& gi);
  static float RotationY(const rt::Transform& transform);  // in radians, 0 to 2 pi
};

}  // namespace rpg::game
