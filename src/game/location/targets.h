#pragma once

#include "game/location/behavior.h"

namespace rpg::gameitem {
class Enemy;
class Hero;
class HP;
class Pet;
}  // namespace rpg::gameitem

// Behaviours of objects that can be attacked: creatures, heroes, trees and the like. They know their item's data from
// Init on.
namespace rpg::location {

// Base of enemies and pets. Their protection takes all damage until it is broken, then their health does. Both are kept
// as fractions, since the full values depend on the difficulty and the size of the party.
class Creature : public Behavior, public ITarget {
 public:
  static constexpr double IMMUNE_TIME = 0.5;  // seconds after Init

  bool alive() const override { return health() > 0; }
  float health() const override { return ownHealth() + protectionHealth(); }
  float maxHealth() const override { return fullOwnHealth() + fullProtectionHealth(); }
  // Below 0 once the protection is broken.
  float protectionHealth() const { return m_protection * fullProtectionHealth(); }
  void SetProtectionHealth(float health);
  float _health() const { return m_health; }
  float _protectionHealth() const { return m_protection; }

  bool inImunne() const;
  void SetImmune(bool immune);
  double immuneSeconds() const;  // seconds since SetImmune(true); 0 while it isn't immune

  float DamageUnlessImmune(float damage, game::DamageType damageType) const;
  float CalculateReceivedDamage(float damage, game::DamageType damageType, game::ITransformation* attackerTransform,
                                float& blockedDamage) const override;
  void OnDamage(float damage, game::DamageType damageType) override;

  // Online: the damage of all hits that this peer has applied. Once all hits have arrived, it is the same on every
  // peer.
  float damageTaken = 0;
  // On a guest: sets the health that the master has sent, as a share of the maximum. Subtracts the hits that the master
  // hadn't applied yet: the difference between its damageTaken and this one.
  void SyncHealthWithMaster(float share, float mastersDamageTaken);

 protected:
  void OnInit(ILocationObjectParams* params) override;
  virtual float fullOwnHealth() const = 0;
  virtual float fullProtectionHealth() const = 0;
  virtual bool poisonable() const { return true; }
  virtual const std::string& dropID() const { return drop; }
  float ownHealth() const { return m_health * fullOwnHealth(); }
  void SetOwnHealth(float health);

  float m_health = 1, m_protection = 1;

 private:
  double m_creationTime = 0;
  std::optional<double> m_immuneSince;
  std::pair<float, float> m_lastDamageTaken;  // the master's damageTaken and this one, at the last SyncHealthWithMaster
};

class Enemy final : public Creature {
  RPG_BEHAVIOR(Enemy, Behavior, Enemy)
 public:
  std::string enemyGroupID;  // the group that spawned this enemy

  gameitem::Enemy& enemy() const { return *m_enemy; }
  float enemyHealth() const { return ownHealth(); }
  void SetEnemyHealth(float health) { SetOwnHealth(health); }
  float _enemyHealth() const { return m_health; }

  float radius() const override;
  bool stationary() const override;
  bool changed() const override;  // only a boss keeps his wounds; an enemy whose death is still being shown stays dead

 private:
  void OnInit(ILocationObjectParams* params) override;
  float fullOwnHealth() const override;
  float fullProtectionHealth() const override;
  bool poisonable() const override;
  const std::string& dropID() const override;
  void BeforeWrite();
  void AfterRead();

  std::shared_ptr<gameitem::Enemy> m_enemy;
  std::optional<float> m_storedHealth, m_storedProtection;  // 0 is saved, too; unset: full
};

class Pet final : public Creature {
  RPG_BEHAVIOR(Pet, Behavior, Pet)
 public:
  std::string owner;  // the hero whose skill has summoned it

  gameitem::Pet& pet() const { return *m_pet; }
  float petHealth() const { return ownHealth(); }
  void SetPetHealth(float health) { SetOwnHealth(health); }

  float radius() const override;
  bool stationary() const override { return false; }
  bool changed() const override { return !owner.empty(); }

 private:
  void OnInit(ILocationObjectParams* params) override;
  float fullOwnHealth() const override;
  float fullProtectionHealth() const override;

  std::shared_ptr<gameitem::Pet> m_pet;
};

// All of a hero's state is in gameitem::Hero.
class Hero final : public Behavior, public ITarget, public IFreezer, public IActor {
  RPG_BEHAVIOR(Hero, Behavior, Hero)
 public:
  gameitem::Hero& hero() const { return *m_hero; }
  bool onBlock() const { return m_onBlock; }
  void SetOnBlock(bool onBlock) { m_onBlock = onBlock; }
  bool needSave() const override { return false; }

  bool alive() const override { return health() > 0; }
  float health() const override;
  float maxHealth() const override;
  float radius() const override;
  bool stationary() const override { return false; }
  float CalculateReceivedDamage(float damage, game::DamageType damageType, game::ITransformation* attackerTransform,
                                float& blockedDamage) const override;
  void OnDamage(float damage, game::DamageType damageType) override;
  float GetFreezeDuration() const override;

 private:
  void OnInit(ILocationObjectParams* params) override;

  std::shared_ptr<gameitem::Hero> m_hero;
  bool m_onBlock = false;
};

// A tree, a stone, a barrel. Its health is full after every load.
class HP final : public Behavior, public ITarget {
  RPG_BEHAVIOR(HP, Behavior, HP)
 public:
  gameitem::HP& hp() const { return *m_hp; }

  bool alive() const override { return m_health > 0; }
  float health() const override { return m_health; }
  float maxHealth() const override;
  float radius() const override;
  bool stationary() const override { return true; }
  bool guarded() const override;
  float CalculateReceivedDamage(float damage, game::DamageType damageType, game::ITransformation* attackerTransform,
                                float& blockedDamage) const override;
  void OnDamage(float damage, game::DamageType damageType) override;

 private:
  void OnInit(ILocationObjectParams* params) override;

  std::shared_ptr<gameitem::HP> m_hp;
  float m_health = 0;
};

}  // namespace rpg::location
