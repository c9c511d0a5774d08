#pragma once

#include "data/geometry.h"
#include "foundation/store/interfaces.h"
#include "runtime/scene/scene_object.h"

namespace rt {
class Sprite;
class Texture;
}  // namespace rt

namespace rpg::gameitem {

class Enemy;
class GameItem;
class Hat;
class Hero;
class HP;
class Interactable;
class Item;
class Pet;
class Shield;
class UpgradableGameItem;
class Weapon;

// The component on the root of a definition's template, which ties the scene object to a location object.
class IGameItemObject {
 public:
  virtual void InitGameItemObject(std::shared_ptr<GameItem> gameItem, std::string_view loid) = 0;
  virtual void SetLOID(std::string_view loid) = 0;

 protected:
  ~IGameItemObject() = default;
};

// The definition of anything that can be owned, placed or spawned. Its item id tells its kind and leads to its table
// row, texts, icon and template. GameItemManager makes them; they are held in std::shared_ptr.
//
// A saved definition that the tables don't know is read as null and logged as an error; whatever contains it is still
// read.
class GameItem : public rt::Record, public virtual vald::store::IGood, public std::enable_shared_from_this<GameItem> {
  RT_CLASS(GameItem, rt::Record)
 public:
  enum class Type { None, Weapon, Hat, Shield, Item, Hero, Enemy, Interactable, HP, LocObject, Pet };
  RT_NESTED_ENUM(Type, None, Weapon, Hat, Shield, Item, Hero, Enemy, Interactable, HP, LocObject, Pet)
  static constexpr int kNoUpgrade = -1;

  static Type GetGameItemType(std::string_view itemID);  // by its prefix
  static bool IsGameItemID(std::string_view itemID) { return GetGameItemType(itemID) != Type::None; }

  // --- what it is
  virtual Type gameItemType() const = 0;
  const std::string& itemID() const { return m_itemID; }
  const std::string& id() const final { return m_itemID; }
  virtual bool instance() const { return false; }
  virtual const std::string& instanceID() const { return m_itemID; }
  std::string title() const final;
  std::string description() const;
  virtual int minHeroLevel() const { return 0; }
  bool isChest() const { return m_itemID.find("chest") != std::string::npos; }
  bool isDefense() const { return m_itemID.find("defense") != std::string::npos; }  // built by heroes: a wall, a tower
  virtual bool known() const { return true; }  // whether the tables have this item's numbers; otherwise they all read 0

  // Definitions are the same when their instance ids are. To compare pointers, which may be null, use Same.
  bool operator==(const GameItem& other) const { return instanceID() == other.instanceID(); }
  static bool Same(const auto& a, const auto& b) { return a && b ? a->instanceID() == b->instanceID() : !a && !b; }
  std::size_t GetHashCode() const { return rt::TextHash()(instanceID()); }

  // This item as that class, or null. To keep it, std::dynamic_pointer_cast the shared pointer.
  UpgradableGameItem* asUpgradable() const;
  virtual Hero* asHero() const { return nullptr; }
  Weapon* asWeapon() const;
  Hat* asHat() const;
  Shield* asShield() const;
  Item* asItem() const;
  Enemy* asEnemy() const;
  Pet* asPet() const;
  HP* asHP() const;
  Interactable* asInteractable() const;

  // --- trade
  bool lifetime() const override { return false; }
  std::shared_ptr<const vald::store::IPrice> price() const override { return nullptr; }
  // The shop decides the price.
  std::shared_ptr<const vald::store::IStorePrice> sellPrice() const override { return nullptr; }

  // --- saves
  virtual bool needSave() const { return changed(); }  // whether the item id alone isn't enough to restore this item
  virtual bool changed() const { return false; }

  // --- content; what is missing is logged, and gives null
  virtual const std::string& prefabPath() const { return m_itemID; }
  std::string GetPrefabPath(int upgradeIndex = kNoUpgrade) const;  // "Weapons/weapon_shovel", at index 2 "..._2"
  std::string GetIconPath(int upgradeIndex = kNoUpgrade) const { return "Icons/" + GetPrefabPath(upgradeIndex); }
  rt::Sprite* LoadIcon(int upgradeIndex = kNoUpgrade) const;
  rt::Texture* LoadIconTexture(int upgradeIndex = kNoUpgrade) const;
  template <class T = rt::SceneObject>
  T* LoadGameObjectPrefab(int upgradeIndex, bool silent = false) const {
    return static_cast<T*>(LoadPrefab(rt::TypeOf<T>(), upgradeIndex, silent));
  }

  // Creates a copy of the item's template in the scene: at `place`, or where the template stands when that is null. The
  // copy gets the loid, and with `initialize` the definition, too. A level without a template of its own uses the plain
  // one.
  template <class T>
  T* InstantiateGIObject(std::string_view loid, int upgradeIndex, game::ITransformation* place, bool initialize) {
    return static_cast<T*>(Instantiate(rt::TypeOf<T>(), loid, upgradeIndex, place, initialize));
  }
  template <class T>
  // The same with the item's own upgrade level.
  T* InstantiateGIObject(std::string_view loid, game::ITransformation* place, bool initialize) {
    return InstantiateGIObject<T>(loid, ownUpgradeIndex(), place, initialize);
  }
  rt::SceneObject* InstantiateGIObject(std::string_view loid, game::ITransformation* place, bool initialize) {
    return InstantiateGIObject<rt::SceneObject>(loid, kNoUpgrade, place, initialize);
  }

 protected:
  GameItem() = default;
  explicit GameItem(std::string_view itemID) : m_itemID(itemID) {}
  virtual void OnDeserialized() {}  // looks up what isn't saved

 private:
  void AfterRead();
  int ownUpgradeIndex() const;
  rt::Object* LoadPrefab(const rt::Type& as, int upgradeIndex, bool silent) const;
  rt::Object* Instantiate(const rt::Type& as, std::string_view loid, int upgradeIndex, game::ITransformation* place,
                          bool initialize);

  std::string m_itemID;
};

// An item with an identity of its own: two swords with the same item id have different instance ids.
class GameItemInstance : public GameItem, public virtual vald::store::IGoodInstance {
  RT_CLASS(GameItemInstance, GameItem)
 public:
  bool instance() const final { return true; }
  const std::string& instanceID() const final { return m_instanceID; }
  void ReplaseInstanceID(std::string instanceID) { m_instanceID = std::move(instanceID); }
  bool needSave() const override { return true; }

 protected:
  GameItemInstance() = default;
  GameItemInstance(std::string_view itemID, std::string instanceID)
      : GameItem(itemID), m_instanceID(std::move(instanceID)) {}

 private:
  std::string m_instanceID;
};

}  // namespace rpg::gameitem
