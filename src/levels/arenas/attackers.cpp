#include "levels/arenas/attackers.h"

#include "characters/creatures/enemy_bt.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "shell/app.h"

namespace rpg {

using gameobject::Enemy_BT;
using gameobject::GameItemObject;

namespace {

constexpr float kWholeArenaRadius = 1000;  // metres

bool IsCreature(std::string_view loid) {
  return App::game()->onLocation() && App::game()->location()->GetBehavior<location::Enemy>(loid);
}

}  // namespace

GameItemObject* Attackers::NearestHero(rt::Vec3 to) {
  GameItemObject* nearest = nullptr;
  auto rank = [&](const GameItemObject& hero) {
    return std::pair(!hero.sceneTarget(), (hero.transform().position() - to).LengthSquared());
  };
  for (const auto& item : App::game()->heroes()) {
    auto* hero = GameItemObject::GetByLOID(item->instanceID());
    if (hero && (!nearest || rank(*hero) < rank(*nearest))) nearest = hero;
  }
  return nearest;
}

bool Attackers::ReviveDeadHeroes() {
  game::Game& game = *App::game();
  if (std::ranges::none_of(game.heroes(), &gameitem::Hero::alive)) return false;
  for (const auto& hero : game.heroes())
    if (!hero->alive()) game.ResurrectHero(hero->instanceID());
  return true;
}

void Attackers::ExpectCreature(const std::string& loid) {
  if (std::ranges::count(m_enemiesToSetup, loid) == 0) m_enemiesToSetup.push_back(loid);
}

void Attackers::ExpectIfCreature(const ev::M2A_GameItemAdded& e) {
  if (IsCreature(e->loid)) ExpectCreature(e->loid);
}

void Attackers::SetUp(const std::function<void(Enemy_BT&)>& order) {
  for (auto i = std::ssize(m_enemiesToSetup) - 1; i >= 0; --i) {
    GameItemObject* object = GameItemObject::GetByLOID(m_enemiesToSetup[i]);
    auto* enemy = dynamic_cast<Enemy_BT*>(object);
    // Doesn't wait for creatures that are gone already, or for traps.
    const bool coming = IsCreature(m_enemiesToSetup[i]) && (!object || (enemy && !enemy->behaviorTree()));
    if (coming) continue;
    m_enemiesToSetup.erase(m_enemiesToSetup.begin() + i);
    if (!enemy || !enemy->behaviorTree()) continue;
    m_enemies.emplace_back(enemy);
    order(*enemy);
  }
}

bool Attackers::SendAtHeroes() {
  if (!NearestHero({})) return false;
  SetUp([](Enemy_BT& enemy) {
    enemy.SetTargetDetectorRadius(kWholeArenaRadius);
    enemy.SetTarget(NearestHero(enemy.transform().position())->sceneTarget());
  });
  return true;
}

const std::vector<rt::Ref<Enemy_BT>>& Attackers::living() {
  std::erase_if(m_enemies, [](const auto& enemy) { return !enemy || !enemy->sceneTarget(); });
  return m_enemies;
}

}  // namespace rpg
