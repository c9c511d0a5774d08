// Hits, healing and deaths. Every peer applies them to its own copy of the location. Only a hero's own peer has
// authority over its death, and only the master gives experience, creates graves and resurrects heroes.

#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "foundation/random.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/markers.h"
#include "game/location/targets.h"
#include "game/location/train.h"

namespace rpg::game {

using location::BehaviorType;
using location::ILocationObject;
using location::ITarget;

namespace {

// A multiple of the health: as damage it surely kills, even through a protection.
constexpr float kKillDamageFactor = 100000;
constexpr float kGraveTurn = 0.5f;  // radians, either way
constexpr std::string_view kGraveID = "hp_grave1";

bool IsFromGuest(const IEvent& e, const Game::InitData& game) {
  return e.senderID() != 0 && e.senderID() != game.masterActor;
}

// The living target of a hit, a freeze or a death; null if a guest has sent it who can't have attacked this target.
// Heroes can't hurt pets and what they guard: all that can is simulated by the master. And nobody can have met what the
// story has yet to show.
ITarget* FindLivingTarget(const IEvent& e, std::string_view loid, const location::ILocation* location,
                          const Game::InitData& game) {
  auto* target = location ? location->GetBehavior<ITarget>(loid) : nullptr;
  if (!target || !target->alive()) return nullptr;
  if (!IsFromGuest(e, game)) return target;
  const bool isOutOfReach =
      dynamic_cast<location::Pet*>(target) || target->guarded() || !location->GetObject(loid)->active();
  return isOutOfReach ? nullptr : target;
}

// Whether another guest has hit or killed a target, so that it only dies here when the master says so: nobody can kill
// anything for one player alone.
bool IsDecidedByMaster(const IEvent& e, const Game::InitData& game) {
  return !game.master && IsFromGuest(e, game);
}

// Whether the target had long been immune when the guest hit it. The hit may have been sent before that, and arrived
// late.
bool WasImmuneTo(const IEvent& e, const ITarget& target, const Game::InitData& game) {
  constexpr double kMaxNetworkDelay = 2;  // seconds
  const auto* creature = dynamic_cast<const location::Creature*>(&target);
  return IsFromGuest(e, game) && creature && creature->immuneSeconds() > kMaxNetworkDelay;
}

int ExperienceFor(const gameitem::GameItem* gi) {
  if (gi && gi->asEnemy()) return gi->asEnemy()->experience();
  return gi && gi->asHP() ? gi->asHP()->experience() : 0;
}

// Whether the attacker is a hero, or a hero who has left and whose bomb explodes now: then nothing here has his id any
// more. A powder keg has no attacker, but it is heroes who carry kegs and set them off.
bool IsByHero(const ev::A2A_Hit& e, const Game& game) {
  const std::string& attacker = e.receiver();
  return game.GetHero(attacker) || (e->damageType == DamageType::Explosion && !game.location()->Exist(attacker));
}

// Limits damage so that 1 health is left, for a target whose death another peer decides.
float ClampNonLethal(float damage, float health) {
  return damage < health ? damage : std::max(health - 1, 0.0f);
}

// Scales the damage that things of the location, such as kegs, do to a boss. A boss's health depends on the difficulty
// and the size of the party, but a keg always takes the same share of it.
float HazardDamageScale(const ITarget& target, std::string_view attacker, const Game& game) {
  const auto* enemy = dynamic_cast<const location::Enemy*>(&target);
  if (!enemy || !enemy->enemy().isBoss() || game.GetHero(attacker) ||
      game.location()->GetBehavior<location::Pet>(attacker))
    return 1;
  return enemy->enemy().healthFactor();
}

// Peers learn at different times that a creature exists, or can be hurt. So online only the sender has checked that
// (GameHelpers::SendHit). A creature can always kill itself.
float ReceivedDamage(const ev::A2A_Hit& e, ITarget& target, const Game& game, float& blocked) {
  const std::string& attacker = e.receiver();
  const float damage = e->damage * HazardDamageScale(target, attacker, game);
  auto* creature = dynamic_cast<location::Creature*>(&target);
  if (!creature || !(game.multiplayer() || attacker == e->target))
    return target.CalculateReceivedDamage(damage, e->damageType, game.GetHeroTransform(attacker), blocked);
  const float received = creature->DamageUnlessImmune(damage, e->damageType);
  creature->damageTaken += std::max(received, 0.0f);
  return received;
}

// Whether a hit leaves a hero alive here, whatever its damage. Each hero dies on his own peer. Online, another player's
// bomb or a keg never kills him: the killer could pick up what the hero loses.
bool CannotKillHero(const ev::A2A_Hit& e, const ITarget& target, const Game& game) {
  if (!dynamic_cast<const location::Hero*>(&target)) return false;
  return !game.IsLocalHero(e->target) || (game.multiplayer() && e.receiver() != e->target && IsByHero(e, game));
}

}  // namespace

// --- Blows

void Game::OnA2A_Hit(const ev::A2A_Hit& e) {
  const std::string& attacker = e.receiver();
  ITarget* target = FindLivingTarget(e, e->target, location(), m_initData);
  if (!target || WasImmuneTo(e, *target, m_initData) || (target->guarded() && GetHero(attacker))) return;

  float blocked = 0, received = ReceivedDamage(e, *target, *this, blocked);
  if (blocked <= 0 && received <= 0) return;
  TQEvents::SendS2S_Damaged(e->target, {.attacker = attacker,
                                        .receivedDamage = received,
                                        .blockedDamage = blocked,
                                        .damageType = e->damageType,
                                        .pushBackImpulse = e->pushBackImpulse,
                                        .targetPointID = e->targetPointID});

  if (CannotKillHero(e, *target, *this) || IsDecidedByMaster(e, m_initData))
    received = ClampNonLethal(received, target->health());
  if (received <= 0) return;
  target->OnDamage(received, e->damageType);

  int experience = master() ? ExperienceFor(location()->GetObject(e->target)->gameItem().get()) : 0;
  if (HeroData* data = experience > 0 ? GetHeroData(attacker) : nullptr) data->AddDamage(e->target, received);
  if (target->alive()) return;

  TQEvents::SendA2A_Die(e->target, e->damageType);
  Die(e->target, e->damageType);
  GrantExperienceFor(e->target);
}

// Gives its full experience to each hero who has hurt it.
void Game::GrantExperienceFor(Text victim) {
  const int experience = master() ? ExperienceFor(location()->GetObject(victim)->gameItem().get()) : 0;
  if (experience < 1) return;
  auto award = int(std::ceil(difficultyParams().enemyXPMultiplier * float(experience)));
  for (auto& data : m_heroesData)
    if (data->GetDamage(victim) > 0) TQEvents::SendM2A_AddExperience(data->heroID, award);
}

void Game::OnA2AFreeze(const ev::A2A_Freeze& e) {
  ITarget* target = FindLivingTarget(e, e->target, location(), m_initData);
  if (!target || e->duration <= 0) return;
  TQEvents::S2S_SendFrozen(e->target, e->duration);
  target->OnFreeze(e->duration);
}

void Game::M2A_EnemySetImmune(const ev::M2A_EnemySetImmune& e) {
  if (auto* enemy = onLocation() ? m_currentLocation->GetBehavior<location::Enemy>(e.receiver()) : nullptr)
    enemy->SetImmune(e.data());
}

// Removes what has exploded, but no creature: that dies of the damage.
void Game::OnM2A_Exploded(const ev::M2A_Exploded& e) {
  if (!hasLocationAuthority()) return;
  ILocationObject* object = m_currentLocation->GetObject(e.receiver());
  if (object && object->behaviorType() != BehaviorType::Enemy) RemoveFromLocation(e.receiver());
}

// --- Healing and power-ups

void Game::OnA2A_Heal(const ev::A2A_Heal& e) {
  if (auto* train = onLocation() ? m_currentLocation->GetBehavior<location::Interactable_Train>(e.receiver()) : nullptr)
    return train->Heal(e->value);

  HeroData* data = GetHeroData(e.receiver());
  if (!data || !data->hero->alive()) return;
  gameitem::Hero& hero = *data->hero;
  hero.Heal(data->local ? e->value : -ClampNonLethal(-e->value, hero.health()), e->healer);
  if (hero.alive()) return;
  Die(data->heroID, DamageType::Poison);
  TQEvents::SendA2A_Die(data->heroID, DamageType::Poison);
}

void Game::OnA2APowerUpArea(const ev::A2A_PowerUpArea& e) {
  // power-ups that one player's areas can grant at a time: some areas with the whole party in them
  constexpr std::ptrdiff_t kMaxGrantsPerPlayer = 50;
  SharedHero hero = onLocation() ? GetHero(e.receiver()) : nullptr;
  if (!hero) return;
  // The id contains the sender's number, so that a guest can only end power-ups that it has given.
  std::string id = IsFromGuest(e, m_initData) ? fmt::format("{}/{}", e.senderID(), e->id) : e->id;
  if (e->enter) {
    if (e.senderID() != 0 &&
        std::ranges::count(m_areaGrants, e.senderID(), &AreaGrant::senderID) >= kMaxGrantsPerPlayer)
      return LogRefusedEvent(e, "too many areas");
    hero->AddPowerUp(e->type, id, e->value);
    if (e.senderID() != 0) m_areaGrants.push_back({e.senderID(), e.receiver(), id, e->type});
  } else {
    hero->RemovePowerUp(e->type, id);
    std::erase_if(m_areaGrants, [&](auto& grant) { return grant.heroID == e.receiver() && grant.areaID == id; });
  }
}

// Ends the power-ups of a leaving player's areas: his peer can no longer report that a hero has left an area.
void Game::EndPowerUpAreasOf(Text heroID) {
  if (!master()) return;
  std::optional<int> actor = m_initData.actorOfHero ? m_initData.actorOfHero(heroID) : std::nullopt;
  for (const AreaGrant& grant : m_areaGrants)
    if (grant.senderID == actor) TQEvents::SendA2A_PowerUpArea(grant.heroID, {.type = grant.type, .id = grant.areaID});
}

// --- Death

// The target is dead already on the peer that has sent this: applies its death here.
void Game::OnA2A_Die(const ev::A2A_Die& e) {
  ITarget* target = FindLivingTarget(e, e.receiver(), location(), m_initData);
  if (!target || WasImmuneTo(e, *target, m_initData)) return;
  if (!GetHero(e.receiver())) {
    if (IsDecidedByMaster(e, m_initData)) return;
    if (IsFromGuest(e, m_initData)) TQEvents::SendA2A_Die(e.receiver(), e.data());  // for the other guests
  }
  target->OnDamage(target->health() * kKillDamageFactor, e.data());
  Die(e.receiver(), e.data());
  // Otherwise a guest who only reports deaths would cost the others the experience of their fights.
  if (IsFromGuest(e, m_initData)) GrantExperienceFor(e.receiver());
}

void Game::Die(Text loid, DamageType deathCause) {
  if (!onLocation()) return;
  TQEvents::SendS2S_Dead(loid, deathCause);
  if (deathCause == DamageType::Fall && GetHero(loid))
    return TQEvents::SendS2S_DeathShown(loid, deathCause);  // there is no animation to wait for
  if (!IsLocalHero(loid)) return;
  RemoveHeroAtTorches(loid);
  ApplyDeathPenalty(*GetHeroData(loid));
}

void Game::ApplyDeathPenalty(const HeroData& data) {
  LootWhenDie rule = difficultyParams().lootWhenDie;
  ITransformation* place = GetHeroTransform(data.heroID);
  if (rule == LootWhenDie::Keep || !place) return;

  IBackpack& backpack = data.hero->backpack();
  std::uint8_t index = 0;
  for (int slot = 0; slot < backpack.slotCount(); ++slot) {
    SharedItem item = backpack.GetSlot(slot)->item();
    if (!item || IsQuestItem(item)) continue;
    const int* oldAmount = data.loot.Get(item->instanceID());
    // Counts all stacks, so that the item's other slots lose nothing more.
    int lost = backpack.GetAmount(item) - (oldAmount ? *oldAmount : 0);
    if (lost < 1) continue;

    if (!data.hero->TakeFromBackpack(gameitem::Hero::BackpackType::Backpack, item->instanceID(), lost)) continue;
    if (rule == LootWhenDie::Lose) {
      TQEvents::SendA2A_ItemLoosed(
          data.heroID, {.itemID = item->itemID(), .amount = lost, .sequenceIndex = index++, .playSound = true});
    } else if (auto* drop = DropGameItem(item, lost, place->position, DropType::Other, true, index++)) {
      drop->meantFor = data.heroID;
    }
  }
}

void Game::OnS2S_DeathShown(const ev::S2S_DeathShown& e) {
  ILocationObject* object = onLocation() ? m_currentLocation->GetObject(e.receiver()) : nullptr;
  if (!object) return;
  if (object->behaviorType() != BehaviorType::Hero) return m_currentLocation->DeleteObject(e.receiver());

  HeroData* data = master() ? GetHeroData(e.receiver()) : nullptr;
  bool fell = e.data() == DamageType::Fall;
  if (!data || (data->hero->alive() && !fell)) return;
  data->deathShown = true;
  if (!fell) CreateHeroGrave(object->transform());
  if (multiplayer()) ResurrectHero(data->heroID);
}

// Limits the graves: they are saved with the location, and a guest can die as often as it likes.
void Game::CreateHeroGrave(ITransformation& t) {
  constexpr std::ptrdiff_t kMaxGraves = 100;
  auto isGrave = [](const location::LocationObject* object) { return object->gameItem()->itemID() == kGraveID; };
  if (std::ranges::count_if(m_currentLocation->GetAllLocationObjects(), isGrave) >= kMaxGraves) return;
  float turn = vald::math::Random::Default.NextSym(kGraveTurn);
  AddToLocation(gameitem::GameItemManager::CreateGameItem(kGraveID), t.position, Rotation::FromEuler(0, turn, 0));
}

void Game::OnM2A_Resurrected(const ev::M2A_Resurrected& e) {
  HeroData* data = GetHeroData(e.receiver());
  if (!data) return;
  data->onFallDeath = false;
  data->hero->ClearSkillCooldowns();
  data->hero->ClearPowerUps();
  if (!master()) data->hero->SetHealth(e.data());
}

}  // namespace rpg::game
