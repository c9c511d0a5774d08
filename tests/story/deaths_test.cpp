// The whole story with two on a couch. In every fight one of them falls, player 1 as often as player 2, and the other
// sees it through. The fallen gets up as the game has it: at a brazier, or else in the next place.

#include "characters/creatures/enemy_bt.h"
#include "characters/hero/hero.h"
#include "data/game_item_manager.h"
#include "game/events/fights.h"
#include "game/location/interactable.h"
#include "game/location/location.h"
#include "shell/on_ui_type.h"
#include "whole_story.h"

namespace story {
namespace {

using rpg::location::ILocationObject;

class Deaths : public WholeStory {
 protected:
  void Begin() {
    BeginOnACouch();
    App::game()->SetDifficulty(rpg::game::GameDifficulty::Easy);  // one alone meets what is meant for two
    for (Player* player : players) player->alert = true;
    afterFrame = [this] { Watch(); };
    leader().afterFight = [this] { WakeTheFallen(); };
  }

  int falls = 0, woken = 0;

 private:
  Player& friendOf() { return *players[1]; }

  // Whoever stands leads, by the hands of the same player.
  void Watch() {
    if (m_swapped && leader().onMap()) return SwapDevices();  // where player 1 picks the way
    if (!leader().isPlaying() || !friendOf().isPlaying() || App::onUI() != rpg::OnUIType::None) return;
    if (m_place != leader().locationID()) {
      m_place = leader().locationID();
      m_rested = true;
      for (Player* player : players) EXPECT_TRUE(player->hero().alive()) << m_place;
      HandOverFinds(friendOf(), leader());
      if (const int undrunk = leader().Has("item_potion_heal") - 5; undrunk > 0)
        leader().hero().TakeFromBackpack(rpg::gameitem::Hero::BackpackType::Backpack, "item_potion_heal", undrunk);
    }
    const bool all = leader().hero().alive() && friendOf().hero().alive();
    if (all ? m_swapped : !leader().hero().alive() && friendOf().hero().alive()) SwapDevices();
    if (leader().hero().alive()) StayAlive(leader().hero());
    if (!all) return;
    LearnFrom(leader().hero(), friendOf().hero());
    LearnFrom(friendOf().hero(), leader().hero());

    const float gap = DistanceToFoes();
    if (gap > 10) m_rested = true;
    if (walks() && m_rested && gap < 5 && HandsAreFree()) Fell();
  }

  void Fell() {
    m_rested = false;
    Player& victim = *players[std::size_t(falls++ % 2)];
    Player& other = *players[std::size_t(falls % 2)];
    fmt::print("  {}: player {} falls\n", m_place, falls % 2 ? 1 : 2);
    if (&victim == &leader()) Equip(other.hero(), *victim.hero().weapon());
    rpg::game::TQEvents::SendA2A_Die(victim.heroID(), rpg::game::DamageType::Hit);
  }

  // Only player 1 goes shopping and spends points, so what the other has comes from it, and its finds go there.
  static void Equip(rpg::gameitem::Hero& hero, const rpg::gameitem::Weapon& like) {
    if (hero.weapon()->itemID() != like.itemID()) {
      auto weapon = rpg::gameitem::GameItemManager::CreateGameItem(like.itemID());
      App::game()->PutToBackpack(hero.instanceID(), weapon, 1);
      hero.EquipWeapon(hero.backpack().GetSlotIndex(weapon->instanceID()));
    }
    hero.weapon()->SetUpgradeIndex(like.upgradeParameterName(), like.upgradeIndex());
    using enum rpg::gameitem::Hero::PointType;
    while (hero.UsePoint(hero.unusedPoints() % 2 ? Health : Damage)) {
    }
  }

  static void HandOverFinds(Player& from, Player& to) {
    const auto& finds = from.hero().backpack();
    for (const char* money : {"item_sc", "item_hc"})
      if (const int amount = finds.GetAmount(money); amount > 0)
        App::game()->PutToBackpack(to.heroID(), rpg::gameitem::GameItemManager::CreateGameItem(money), amount);
    for (int slot = 0; slot < finds.slotCount(); ++slot)
      if (const auto item = finds.GetSlot(slot)->item();
          item && item->itemID().starts_with("item_") && item->itemID() != "item_torch")
        from.hero().TakeFromBackpack(rpg::gameitem::Hero::BackpackType::Backpack, item->instanceID(),
                                     finds.GetAmount(item));
  }

  // Who lay on the ground has learned nothing of the fight.
  static void LearnFrom(rpg::gameitem::Hero& hero, const rpg::gameitem::Hero& other) {
    while (hero.level() < other.level()) hero.AddExperience(hero.GetNextLevelExperience() - hero.levelExperience());
    if (hero.level() == other.level() && hero.levelExperience() < other.levelExperience())
      hero.AddExperience(other.levelExperience() - hero.levelExperience());
  }

  void SwapDevices() {
    m_swapped = !m_swapped;
    leader().SwapDevices(friendOf());
    Regroup();
  }

  // It is the game that is watched here, not how well they fight.
  static void StayAlive(rpg::gameitem::Hero& hero) {
    if (hero.health() < 0.3f * float(hero.maxHealth())) hero.SetHealth(float(hero.maxHealth()));
  }

  bool HandsAreFree() const {
    return std::ranges::none_of(players, [](Player* player) {
      auto* figure = rpg::gameobject::GameItemObject::GetByLOID<rpg::gameobject::Hero>(player->heroID());
      return !figure || figure->isCarrying();
    });
  }

  float DistanceToFoes() {
    float nearest = INFINITY;
    for (auto* creature : rt::World::current().All<rpg::gameobject::Enemy_BT>())
      if (leader().Alive(creature->loid()))
        nearest = std::min(nearest, Distance(creature->transform().position(), leader().position()));
    return nearest;
  }

  void WakeTheFallen() {
    if (friendOf().hero().alive() || !HandsAreFree() || DistanceToFoes() < 8) return;
    const std::string brazier = Brazier();
    if (brazier.empty()) return;
    leader().WalkTo(brazier, 2);
    if (!IsLit(brazier)) leader().Use(brazier);
    friendOf().Until(
        "the dead friend to be revived", [&] { return friendOf().hero().alive(); }, 10);
    ++woken;
    fmt::print("    {}: up again\n", m_place);
  }

  static bool IsLit(std::string_view brazier) {
    return App::game()->location()->GetBehavior<rpg::location::Interactable>(brazier)->interacted();
  }

  // The nearest that burns or can be lit.
  std::string Brazier() {
    std::string nearest;
    float radius = 60;
    for (ILocationObject* object : App::game()->location()->GetAllLocationObjects()) {
      if (object->behaviorType() != rpg::location::BehaviorType::iTorch) continue;
      const rt::Vec3 place = leader().PlaceOf(object->loid());
      const float gap = Distance(place, leader().position());
      const bool burns = IsLit(object->loid()) || object->gameItem()->itemID() == "inter_hearth";
      if (gap < radius && burns && leader().CanReach(place, 1.5f)) radius = gap, nearest = object->loid();
    }
    return nearest;
  }

  std::string m_place;
  bool m_rested = true, m_swapped = false;
};

TEST_F(Deaths, LongNeverPreventEndingsWhileFriendSurvives) {
  Begin();
  PlayToTheEnding();
  PlayGloamfen();
  fmt::print("{} falls, {} woken\n", falls, woken);
  EXPECT_GT(woken, 10);
}

}  // namespace
}  // namespace story
