#include "data/equipment.h"
#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "foundation/record_json.h"
#include "kit/game_data.h"
#include "kit/kit.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"

namespace item_test {

using namespace rpg::gameitem;

// As little of a hero as the factory needs.
class PlainHero : public UpgradableGameItem {
  RT_CLASS(PlainHero, UpgradableGameItem)
 public:
  PlainHero(std::string_view itemID, std::string instanceID) : UpgradableGameItem(itemID, std::move(instanceID)) {
    SetParameters({rpg::GameParamManager::GetHero(itemID)});
  }
  Type gameItemType() const override { return Type::Hero; }
  std::string_view upgradeParameterName() const override { return "heroLevel"; }
};

class Bound : public rt::Component, public IGameItemObject {
  RT_CLASS(Bound, rt::Component)
 public:
  std::shared_ptr<GameItem> item;
  std::string loid;

  void InitGameItemObject(std::shared_ptr<GameItem> gameItem, std::string_view id) override {
    if (id == "cursed") throw std::runtime_error("no such place");
    item = gameItem;
    loid = id;
  }
  void SetLOID(std::string_view id) override { loid = id; }
};

}  // namespace item_test

RT_DESCRIBE(item_test::PlainHero) {}
RT_DESCRIBE(item_test::Bound) {}

namespace item_test {
namespace {

using Items = std::vector<std::shared_ptr<GameItem>>;
using Lines = std::vector<std::string>;
using Type = GameItem::Type;

class GameItemTest : public kit::PeerTest {
 protected:
  GameItemTest() {
    kit::SetTable("weapons", R"(id, upgrade, hero_level, damage, push_back, sc
                                weapon_stick, 1, 1, 5, 0.5, 10
                                weapon_stick, 2, 3, 8, 0.75, 20
                                weapon_stick, 3, 6, 13, 1, 40
                                weapon_gap, 2, 1, 99)");
    kit::SetTable("hats", "id, upgrade, hero_level, armor\n hat_pot, 1, 2, 3\n hat_pot, 2, 4, 7");
    kit::SetTable("shields", "id, upgrade, hero_level, block\n shield_lid, 1, 5, 9");
    kit::SetTable("heroes", "id, upgrade, health\n hero_ann, 1, 50\n hero_gap, 2, 50");
    kit::SetTable("items", R"(id, type, value, svalue, sc
                              item_sc
                              item_potion_small, heal, 7, , 12
                              item_bread, heal, 10
                              item_shout, Heal, 7
                              item_rage, attack, 30
                              item_mine, explode, , inter_mine)");
    kit::SetTable("enemies",
                  "id, health, protection_health, damage, push_back, radius, melee_attack_distance,"
                  "ranged_attack_distance, attack_interval, speed, fearLight, stationary, experience, drop, company\n"
                  "enemy_rat, 50, 25, 4, 1, 2, 3, 4, 5, 6, 0, 2, 11, drop_rat\n"
                  "enemy_king, 900, 100, , , , , , , , , , , , 0.5\n enemy_prince, 900, 99");
    kit::SetTable("pets", "id, health, protection_health, damage\n pet_cat, 20, 10, 3");
    kit::SetTable("hp", "id, health, radius, drop, experience\n hp_pot, 2.5, 0.5, drop_pot, 4");
    kit::SetTable("interactables",
                  "id, type, duration, cooldown, needed_item, give_item, value, value2, health, radius\n"
                  "inter_mine, bomb, 1, 2, item_sc, item_bread, 4, 5, 3, 6");
    kit::StartGameData();
    log.Clear();
  }

  template <class T = GameItem>
  static std::shared_ptr<T> Make(std::string_view id) {
    return GameItemManager::CreateGameItem<T>(id);
  }
  static void AddTemplate(const std::string& path, std::string_view name) {
    AddFile(path + ".object.json",
            fmt::format(R"({{"name": "{}", "position": [0, 7, 0], "item_test.Bound": {{}}}})", name));
  }

  GameItemManager::HeroMaker heroMaker{[](std::string_view id, std::string instanceID) -> std::shared_ptr<GameItem> {
    return std::make_shared<PlainHero>(id, std::move(instanceID));
  }};
};

TEST_F(GameItemTest, ItemIdPrefixDeterminesTypeAndFolder) {
  enum Identity { kInstance, kShared, kEqual };
  const struct {
    std::string id, folder;
    Type type;
    Identity identity;
  } cases[] = {
      {"weapon_stick", "Weapons/", Type::Weapon, kInstance},
      {"hat_pot", "Hats/", Type::Hat, kInstance},
      {"shield_lid", "Shields/", Type::Shield, kInstance},
      {"hero_ann", "Heroes/", Type::Hero, kInstance},
      {"item_sc", "Items/", Type::Item, kShared},
      {"locobj_drop", "LocObjects/", Type::LocObject, kShared},
      {"enemy_rat", "Enemies/", Type::Enemy, kEqual},
      {"pet_cat", "Pets/", Type::Pet, kEqual},
      {"hp_pot", "HPs/", Type::HP, kEqual},
      {"inter_mine", "Interactables/", Type::Interactable, kEqual},
  };
  for (auto& [id, folder, type, identity] : cases) {
    SCOPED_TRACE(id);
    auto a = Make(id), b = Make(id);
    ASSERT_TRUE(a && b);
    EXPECT_EQ(a->gameItemType(), type);
    EXPECT_EQ(a.get() == b.get(), identity == kShared);
    EXPECT_EQ(*a == *b, identity != kInstance);
    EXPECT_EQ(a->GetHashCode() == b->GetHashCode(), identity != kInstance);
    EXPECT_EQ(a->needSave(), identity == kInstance);
    EXPECT_EQ(a->GetPrefabPath(), folder + id);
    EXPECT_EQ(a->GetIconPath(0), "Icons/" + folder + id + "_0");

    const std::pair<const void*, Type> views[] = {
        {a->asWeapon(), Type::Weapon}, {a->asHat(), Type::Hat},
        {a->asShield(), Type::Shield}, {a->asItem(), Type::Item},
        {a->asEnemy(), Type::Enemy},   {a->asPet(), Type::Pet},
        {a->asHP(), Type::HP},         {a->asInteractable(), Type::Interactable}};
    for (auto [view, of] : views) EXPECT_EQ(view != nullptr, of == type);
    EXPECT_EQ(a->asUpgradable() != nullptr, identity == kInstance);
  }
  EXPECT_FALSE(Make<Hat>("weapon_stick"));
  std::shared_ptr<GameItem> none;
  EXPECT_TRUE(GameItem::Same(none, none));
  EXPECT_FALSE(GameItem::Same(none, Make("pet_cat")));
  EXPECT_TRUE(GameItem::Same(Make<Pet>("pet_cat"), Make("pet_cat")));
  EXPECT_EQ(log.lines(), Lines());
}

TEST_F(GameItemTest, UnknownIdReturnsNullAndLogsOneLine) {
  const std::pair<const char*, const char*> cases[] = {
      {"Weapon_stick", "GameItemManager.CreateGameItem: invalid itemID 'Weapon_stick'"},
      {"hats", "GameItemManager.CreateGameItem: invalid itemID 'hats'"},
      {"weapon_x", "no params for weapon weapon_x"},
      {"hat_x", "no params for hat hat_x"},
      {"shield_x", "no params for shield shield_x"},
      {"hero_x", "no params for hero hero_x"},
      {"item_x", "no params for item item_x"},
      {"item_x", "no params for item item_x"},
      {"enemy_x", "no params for enemy enemy_x"},
      {"pet_x", "no params for pet pet_x"},
      {"hp_x", "no params for hp hp_x"},
      {"inter_x", "no params for interactables inter_x"},
      {"weapon_gap", "weapon_gap has no level of weaponUpgrade"},
      {"hero_gap", "GameItemManager.CreateGameItem: unable to make hero 'hero_gap'"},
  };
  for (auto [id, line] : cases) {
    log.Clear();
    EXPECT_FALSE(GameItemManager::IsValidItemID(id)) << id;
    EXPECT_EQ(log.errors(), Lines{std::string("<0> ") + line});
  }
  log.Clear();
  EXPECT_FALSE(Make(""));
  EXPECT_EQ(log.lines(), Lines());

  // Made by hand, they are all zeros.
  EXPECT_EQ(Weapon("weapon_x", "1").damage(), 0);
  EXPECT_FALSE(Weapon("weapon_gap", "1").price());
  EXPECT_EQ(Enemy("enemy_x").speed(), 0);
  EXPECT_FALSE(Item("item_x").price());
}

TEST_F(GameItemTest, ListingAllItemsCreatesNoInstanceIds) {
  Lines listed;
  for (auto& item : GameItemManager::GetAllGameItems()) listed.push_back(item->itemID() + ":" + item->instanceID());
  listed.resize(6);
  EXPECT_EQ(listed, (Lines{"weapon_stick:", "hat_pot:", "shield_lid:", "hero_ann:", "item_sc:item_sc",
                           "item_potion_small:item_potion_small"}));
  EXPECT_EQ(GameItemManager::GetAllGameItems().back(), Make("item_mine"));
  EXPECT_EQ(Make("hat_pot")->instanceID(), "iid1");
}

TEST_F(GameItemTest, EquipmentHasStatsOfItsLevel) {
  auto stick = Make<Weapon>("weapon_stick");
  auto numbers = [&] {
    return std::tuple(stick->weaponLevel(), stick->damage(), stick->pushBack(), stick->minHeroLevel(),
                      stick->changed());
  };
  EXPECT_EQ(numbers(), std::tuple(1, 5, 0.5f, 1, false));
  EXPECT_EQ(stick->upgradeCount(), 3);

  ASSERT_TRUE(stick->SetUpgradeIndex("weaponUpgrade", 2));
  for (auto [parameter, index] : {std::pair("hatUpgrade", 0), {"", 0}, {"weaponUpgrade", -1}, {"weaponUpgrade", 3}})
    EXPECT_FALSE(stick->SetUpgradeIndex(parameter, index)) << parameter << index;
  EXPECT_EQ(numbers(), std::tuple(3, 13, 1.0f, 6, true));
  EXPECT_EQ(dynamic_cast<const rpg::Price&>(*stick->price()).GetPrice(0).amount(), 10);  // still the first level's
  EXPECT_EQ(Make<Weapon>("weapon_stick")->damage(), 5);

  ASSERT_TRUE(stick->SetUpgradeIndex("weaponUpgrade", 0));
  EXPECT_FALSE(stick->changed());
  EXPECT_EQ(stick->GetUpgradeIndex(""), -1);
  EXPECT_EQ(stick->GetUpgradeIndex("other"), 0);

  auto pot = Make<Hat>("hat_pot");
  ASSERT_TRUE(pot->SetUpgradeIndex("hatUpgrade", 1));
  EXPECT_EQ(std::pair(pot->armor(), pot->minHeroLevel()), std::pair(7, 4));
  EXPECT_EQ(Make<Shield>("shield_lid")->block(), 9);
  EXPECT_TRUE(Make<Shield>("shield_lid")->GetParameter("shieldUpgrade"));
}

TEST_F(GameItemTest, BackpackUpgradeHasPriceAndIconLikeItem) {
  CustomUpgradableGameItem bag("Bag", "owner", rpg::GameParamManager::GetWeapon("weapon_stick"), Type::Hero);
  EXPECT_TRUE(bag.SetUpgradeIndex("weaponUpgrade", 1));
  EXPECT_EQ(bag.upgradeIndex(), 1);
  EXPECT_EQ(bag.price(), Make("weapon_stick")->price());
  EXPECT_EQ(bag.GetIconPath(), "Icons/Heroes/Bag");

  CustomUpgradableGameItem nothing("Bag", "owner", nullptr, Type::None);
  EXPECT_EQ(nothing.upgradeCount(), 0);
  EXPECT_EQ(nothing.GetPrefabPath(2), "");
}

TEST_F(GameItemTest, OnlyHealingItemsScaleWithDifficulty) {
  using enum Item::ItemType;
  EXPECT_EQ(Make<Item>("item_bread")->itemValue(), 0);  // no difficulty yet
  Item::SetHealMultiplier(1.1f);
  const std::tuple<const char*, Item::ItemType, int, bool> cases[] = {
      {"item_potion_small", Heal, 8, true}, {"item_bread", Heal, 11, false},    {"item_shout", Unknown, 7, false},
      {"item_rage", Attack, 30, false},     {"item_mine", Explosion, 0, false},
  };
  for (auto [id, type, value, potion] : cases) {
    auto item = Make<Item>(id);
    EXPECT_EQ(std::tuple(item->itemType(), item->itemValue(), item->isPotion()), std::tuple(type, value, potion)) << id;
    EXPECT_EQ(item->price() != nullptr, potion) << id;
  }
  EXPECT_EQ(Make<Item>("item_mine")->itemSValue(), "inter_mine");
  for (auto& [name, type] : rt::TypeOf<Item::ItemType>().enumerators)
    EXPECT_EQ(int(Item::KindOf(Item::ItemType(type)).type), type) << name << " has no row in plain_items.cpp";
}

TEST_F(GameItemTest, CreaturesAndObjectsReadTheirTableRows) {
  Enemy::SetHealthMultilier(2);
  Enemy::SetDamageMultilier(1.5f);
  Pet::SetHealthMultiplier(3);
  Pet::SetDamageMultiplier(4);
  using Numbers = std::vector<float>;

  auto rat = Make<Enemy>("enemy_rat");
  EXPECT_EQ((Numbers{rat->enemyHealth(), rat->protectionHealth(), rat->fullHealth(), rat->damage(), rat->pushBack(),
                     rat->radius(), rat->meleeAttackDistance(), rat->rangedAttackDistance(), rat->attackInterval(),
                     rat->speed()}),
            (Numbers{100, 50, 150, 6, 1, 2, 3, 4, 5, 6}));
  EXPECT_EQ(std::tuple(rat->fearsLight(), rat->stationary(), rat->experience(), rat->drop()),
            std::tuple(false, true, 11, "drop_rat"));
  EXPECT_TRUE(Make<Enemy>("enemy_king")->isBoss());
  EXPECT_FALSE(Make<Enemy>("enemy_prince")->isBoss());  // whatever the difficulty makes of him
  Enemy::SetHeroCount(3);
  EXPECT_EQ(Make<Enemy>("enemy_king")->fullHealth(), 4000) << "twice half of it for two friends";

  auto cat = Make<Pet>("pet_cat");
  EXPECT_EQ((Numbers{cat->petHealth(), cat->protectionHealth(), cat->fullHealth(), cat->damage()}),
            (Numbers{60, 30, 90, 12}));
  auto pot = Make<HP>("hp_pot");
  EXPECT_EQ(std::tuple(pot->health(), pot->radius(), pot->drop(), pot->experience()),
            std::tuple(2.5f, 0.5f, "drop_pot", 4));
  auto mine = Make<Interactable>("inter_mine");
  EXPECT_EQ(
      (Numbers{mine->duration(), mine->cooldown(), mine->health(), mine->value(), mine->value2(), mine->radius()}),
      (Numbers{1, 2, 3, 4, 5, 6}));
  EXPECT_EQ((Lines{mine->interactableType(), mine->neededItem(), mine->giveItem()}),
            (Lines{"bomb", "item_sc", "item_bread"}));

  rt::Peer other;
  rt::Peer::Scope there(other);
  EXPECT_EQ(Enemy::healthMultilier(), 0);
}

TEST_F(GameItemTest, OnlyIdsAndLevelsAreSaved) {
  auto stick = Make<Weapon>("weapon_stick");
  stick->SetUpgradeIndex("weaponUpgrade", 2);
  std::string text = vald::ToJSON(Items{stick, Make("item_potion_small"), Make("enemy_king"), Make("locobj_drop")});
  EXPECT_EQ(text, R"([{"$type":"rpg.gameitem.Weapon, thornquill","ii":"weapon_stick","iid":"iid1",)"
                  R"("m_upgradeIndices":{"weaponUpgrade":2}},)"
                  R"({"$type":"rpg.gameitem.Item, thornquill","ii":"item_potion_small"},)"
                  R"({"$type":"rpg.gameitem.Enemy, thornquill","ii":"enemy_king"},)"
                  R"({"$type":"rpg.gameitem.LocObject, thornquill","ii":"locobj_drop"}])");

  Items read = vald::FromJSON<Items>(text).value();
  EXPECT_EQ(vald::ToJSON(read), text);
  EXPECT_TRUE(*read[0] == *stick);
  EXPECT_EQ(read[0]->asWeapon()->damage(), 13);
  EXPECT_TRUE(read[1]->asItem()->isPotion() && read[1]->price());
  EXPECT_TRUE(read[2]->asEnemy()->isBoss());
  EXPECT_EQ(log.lines(), Lines());
}

TEST_F(GameItemTest, InvalidSavedUpgradeLevelBecomesNearestValid) {
  for (auto [stored, damage] : {std::pair(3, 13), {2147483647, 13}, {-4, 5}}) {
    log.Clear();
    auto stick = vald::FromJSON<Weapon>(
        fmt::format(R"({{"ii":"weapon_stick","iid":"a","m_upgradeIndices":{{"weaponUpgrade":{}}}}})", stored));
    ASSERT_TRUE(stick);
    EXPECT_EQ(stick->damage(), damage);
    EXPECT_EQ(log.errors().size(), 1u);
  }
}

TEST_F(GameItemTest, UnknownSavedItemDoesNotAffectOtherItems) {
  const std::pair<const char*, const char*> cases[] = {
      {"Weapon", "weapon_x"}, {"Weapon", "weapon_gap"}, {"Weapon", "hat_pot"}, {"Hat", ""},
      {"Item", "item_x"},     {"Enemy", "enemy_x"},     {"HP", "hp_x"},        {"LocObject", "item_sc"},
  };
  for (auto [type, id] : cases) {
    log.Clear();
    auto read = vald::FromJSON<Items>(fmt::format(
        R"([{{"$type":"rpg.gameitem.{}","ii":"{}"}}, {{"$type":"rpg.gameitem.Item","ii":"item_sc"}}])", type, id));
    ASSERT_TRUE(read) << id;
    EXPECT_FALSE(read->at(0)) << id;
    EXPECT_TRUE(read->at(1)) << id;
    EXPECT_EQ(log.errors().size(), 1u) << id;
  }
}

TEST_F(GameItemTest, IconsComeFromPaintedAssetsOrPngs) {
  AddFile("Icons/Hats/hat_pot.asset.json", R"({"class": "rt.Texture", "width": 3, "height": 3})");
  AddFile("Icons/Hats/hat_pot_1.png", rt::Texture(5, 5).ToPng());
  auto pot = Make("hat_pot");
  ASSERT_TRUE(pot->LoadIcon() && pot->LoadIcon(1));
  EXPECT_EQ(pot->LoadIconTexture()->width(), 3);
  EXPECT_EQ(pot->LoadIconTexture(1)->width(), 5);
  EXPECT_EQ(pot->LoadIcon(1)->texture, pot->LoadIconTexture(1));
  EXPECT_EQ(pot->LoadIcon(), Make("hat_pot")->LoadIcon());

  EXPECT_FALSE(pot->LoadIcon(0));
  EXPECT_FALSE(pot->LoadIconTexture(0));
  EXPECT_EQ(log.errors(), (Lines{"<0> unable to load icon for game item 'hat_pot' path=Icons/Hats/hat_pot_0",
                                 "<0> unable to load icon texture for game item 'hat_pot'"}));
}

TEST_F(GameItemTest, SceneObjectMatchesUpgradeLevelOfItem) {
  AddTemplate("Weapons/weapon_stick", "plain");
  AddTemplate("Weapons/weapon_stick_1", "fine");
  auto stick = Make<Weapon>("weapon_stick");
  rpg::game::Transformation place(rt::Vec3{1, 2, 3}, rt::Quat::Euler(0, 90, 0));

  Bound* bound = stick->InstantiateGIObject<Bound>("a", &place, true);
  ASSERT_TRUE(bound);
  EXPECT_EQ(std::tuple(bound->name(), bound->loid, bound->item), std::tuple("plain", "a", stick));
  EXPECT_EQ(bound->transform().position(), (rt::Vec3{1, 2, 3}));
  EXPECT_EQ(bound->transform().forward(), rt::kRight);

  stick->SetUpgradeIndex("weaponUpgrade", 1);
  bound = stick->InstantiateGIObject<Bound>("b", nullptr, false);
  ASSERT_TRUE(bound);
  EXPECT_EQ(std::tuple(bound->name(), bound->loid, bound->item), std::tuple("fine", "b", nullptr));
  EXPECT_EQ(bound->transform().position().y, 7);
  EXPECT_EQ(stick->InstantiateGIObject("c", nullptr, true)->name(), "plain");
  EXPECT_EQ(log.lines(), Lines());
}

TEST_F(GameItemTest, FailedInstantiationLogsOneLineAndLeavesNothing) {
  AddTemplate("Pets/pet_cat", "cat");
  AddFile("HPs/hp_pot.object.json", R"({"name": "pot"})");
  const std::pair<const char*, const char*> cases[] = {
      {"hat_pot", "unable to load prefab for game item 'hat_pot' path=Hats/hat_pot"},
      {"hp_pot", "HPs/hp_pot has no GameItemObject"},
      {"pet_cat", "GameItem.InstantiateGIObject:"},
  };
  for (auto [id, line] : cases) {
    log.Clear();
    EXPECT_FALSE(Make(id)->InstantiateGIObject<rt::SceneObject>("cursed", nullptr, true)) << id;
    EXPECT_EQ(log.errors().size(), 1u) << id;
    EXPECT_TRUE(log.Has(line)) << id;
    EXPECT_TRUE(rt::World::current().activeScene().roots().empty()) << id;
  }
}

}  // namespace
}  // namespace item_test
