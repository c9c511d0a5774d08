#include "hero_kit.h"
#include "game/events/fights.h"

#include "data/game_item_manager.h"
#include "game/game_utils.h"
#include "game/location/behavior.h"

namespace hero_test {

INSTANTIATE_TEST_SUITE_P(, HeroWithEachDevice, testing::Values(Hands::Keyboard, Hands::Mouse, Hands::Gamepad),
                         kit::NameOfHands);

HeroTest::HeroTest() {
  AddFile("Enemies/enemy_toll_keeper.object.json", R"({"name": "Dummy", "layer": "Enemy",
    "rpg.gameobject.GameItemObject": {},
    "CapsuleCollider": [{"_Radius": 0.9, "_Height": 3}, {"_Radius": 0.9, "_Height": 3, "_IsTrigger": true}],
    "MeshRenderer": {"_Mesh": {"parts": [{"shape": "Capsule", "size": [1.8, 3, 1.8]}]}},
    "children": [{"name": "Reel", "template": "Figures/Creature/reel"},
      {"name": "Touch", "layer": "TouchRaycast", "rpg.gameobject.TouchRaycastTarget": {"_GameObject": "."},
      "CapsuleCollider": {"_IsTrigger": true, "_Radius": 0.9, "_Height": 3, "_Center": [0, 1.5, 0]}}]})");
}

std::string HeroTest::Meadow(std::vector<std::string> rows, std::string_view more, std::string_view script) {
  std::string bank = '"' + std::string(rows[0].size() + 2, '#') + '"', plan = R"("rows": [)" + bank;
  for (const std::string& row : rows) plan += ", \"#" + row + "#\"";
  return Place(plan + ", " + bank + R"(], "legend": {
    "d": {"id": "d", "item": "enemy_toll_keeper"}, "e": {"id": "e", "item": "enemy_toll_keeper"},
    "k": {"id": "k", "item": "inter_powder_keg"}, "b": {"id": "b", "item": "inter_block"},
    "c": {"id": "c", "item": "inter_chest"}, "w": {"id": "w", "item": "inter_well"},
    "x": {"id": "x", "item": "hp_crate"}, "t": {"id": "t", "item": "inter_torch"},
    "s": {"id": "s", "item": "enemy_skeleton"}, "h": {"id": "h", "item": "inter_hearth"},
    "L": {"id": "L", "item": "hp_base_gloamfen"}, "^": {"item": "enemy_trap_manual"},
    "a": {"id": "a", "lies": "item_apple"}})" +
                   std::string(more),
               script);
}

Player& HeroTest::PlayArmed(std::vector<std::string> rows, Hands hands, std::string_view more,
                            std::string_view script) {
  Player& player = Play(Meadow(std::move(rows), more, script), hands);
  player.fightsOnTheWay = player.usesPotions = false;
  Give(player, "weapon_shovel");
  return player;
}

Hero& HeroTest::HeroOf(const Player& player) {
  return *rt::Ref(GameItemObject::GetByLOID<Hero>(player.heroID()));
}

State HeroTest::StateOf(const Player& player) {
  return player.Do([&] { return HeroOf(player).state(); });
}

Vec3 HeroTest::Where(std::string_view loid) {
  return GameItemObject::GetByLOID(loid)->transform().position();
}

float HeroTest::HealthOf(std::string_view loid) {
  return GameItemObject::GetByLOID(loid)->sceneTarget().target()->health();
}

int HeroTest::Shown(std::string_view name) {
  int count = 0;
  for (const auto& scene : rt::World::current().scenes())
    for (rt::SceneObject* root : scene->roots())
      root->Visit(
          [&](rt::SceneObject& object) { return count += object.activeInHierarchy() && object.name() == name, false; });
  return count;
}

void HeroTest::Give(Player& player, std::string_view itemID, int amount) {
  player.Do([&] {
    auto item = gameitem::GameItemManager::CreateGameItem(itemID);
    ASSERT_TRUE(App::game()->PutToBackpack(player.heroID(), item, amount));
    if (game::GameUtils::IsQuickPanelItem(item.get())) player.hero().SetQuickPanelItem(0, itemID);
  });
  Frames(4);
}

void HeroTest::Learn(Player& player, SkillType skill) {
  player.Do([&] {
    while (player.hero().level() < player.hero().GetSkill(skill)->heroLevel())
      player.hero().AddExperience(player.hero().GetNextLevelExperience());
    ASSERT_TRUE(player.hero().UpgradeSkill(skill));
    ASSERT_TRUE(player.hero().SetQuickSkill(skill, 0));
  });
}

void HeroTest::Hit(Player& player, float damage, std::string_view attacker, Vec3 push) {
  TQEvents::SendA2A_Hit(attacker, {player.heroID(), DamageType::Hit, damage, game::Position(push)});
  Frames(3);
}

}  // namespace hero_test
