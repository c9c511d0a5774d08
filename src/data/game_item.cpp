/*
 * Ties an item id to its kind, its content paths and its copies in the scene. The prefix of an id
 * picks the kind, and the kind picks the folder that leads to the template and the icon. Reading a
 * save first checks the id against the class it was stored as, then lets the subclass look up its
 * numbers. Instantiate finds a template, copies it into the current world and hands the copy's
 * component either the definition with the loid or the loid alone.
 */
#include "data/game_item.h"

#include <unordered_map>

#include "data/equipment.h"
#include "data/localization.h"
#include "data/plain_items.h"
#include "foundation/log.h"
#include "runtime/core/json.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::gameitem::GameItem) {
  type.stored("ii", &GameItem::m_itemID).afterRead(&GameItem::AfterRead);
}

RT_DESCRIBE(rpg::gameitem::GameItemInstance) {
  type.stored("iid", &GameItemInstance::m_instanceID);
}

namespace rpg::gameitem {

using vald::LOG;

namespace {

struct Kind {
  GameItem::Type type;
  std::string_view prefix, folder;
};
// Read both ways: GetGameItemType goes from prefix to type, GetPrefabPath from type to folder. A
// type without a row here would have its ids count as None and its path come out empty.
constexpr Kind kKinds[] = {
    {GameItem::Type::Weapon, "weapon_", "Weapons/"},
    {GameItem::Type::Hat, "hat_", "Hats/"},
    {GameItem::Type::Shield, "shield_", "Shields/"},
    {GameItem::Type::Hero, "hero_", "Heroes/"},
    {GameItem::Type::Item, "item_", "Items/"},
    {GameItem::Type::LocObject, "locobj_", "LocObjects/"},
    {GameItem::Type::Enemy, "enemy_", "Enemies/"},
    {GameItem::Type::Pet, "pet_", "Pets/"},
    {GameItem::Type::HP, "hp_", "HPs/"},
    {GameItem::Type::Interactable, "inter_", "Interactables/"},
};

// LoadIcon hands out pointers to these sprites. An unordered_map leaves its elements in place when
// it grows, so the pointers stay valid as more icons are added.
rt::PerPeer<std::unordered_map<std::string, rt::Sprite>> s_icons;  // by path; content holds their textures

template <class T>
T* As(const GameItem* item) {
  // static_cast checks nothing at run time, so the type test has to come first.
  return item->type().Is(T::StaticType()) ? static_cast<T*>(const_cast<GameItem*>(item)) : nullptr;
}

}  // namespace

GameItem::Type GameItem::GetGameItemType(std::string_view itemID) {
  for (const Kind& kind : kKinds)
    if (itemID.starts_with(kind.prefix)) return kind.type;
  return Type::None;
}

std::string GameItem::title() const {
  return Localization::GetSubstitution(m_itemID);
}

std::string GameItem::description() const {
  return Localization::GetSubstitution(m_itemID + "_desc");
}

// clang-format off
UpgradableGameItem* GameItem::asUpgradable() const { return As<UpgradableGameItem>(this); }
Weapon* GameItem::asWeapon() const { return As<Weapon>(this); }
Hat* GameItem::asHat() const { return As<Hat>(this); }
Shield* GameItem::asShield() const { return As<Shield>(this); }
Item* GameItem::asItem() const { return As<Item>(this); }
Enemy* GameItem::asEnemy() const { return As<Enemy>(this); }
Pet* GameItem::asPet() const { return As<Pet>(this); }
HP* GameItem::asHP() const { return As<HP>(this); }
Interactable* GameItem::asInteractable() const { return As<Interactable>(this); }
// clang-format on

void GameItem::AfterRead() {
  // An id like "hat_x" stored as a weapon is refused here, before OnDeserialized would look it up
  // as a weapon. The test of known() has to wait until after that lookup.
  if (GetGameItemType(m_itemID) != gameItemType()) {
    LOG::ErrorF("stored {0} has the invalid itemID '{1}'", gameItemType(), m_itemID);
    throw rt::UnknownRecordError(m_itemID);
  }
  OnDeserialized();
  if (!known()) throw rt::UnknownRecordError(m_itemID);  // the lookup has logged the unknown id
}

std::string GameItem::GetPrefabPath(int upgradeIndex) const {
  const Kind* kind = std::ranges::find(kKinds, gameItemType(), &Kind::type);
  if (kind == std::end(kKinds)) return {};
  std::string path = std::string(kind->folder) + prefabPath();
  return upgradeIndex == kNoUpgrade ? path : fmt::format("{}_{}", path, upgradeIndex);
}

rt::Sprite* GameItem::LoadIcon(int upgradeIndex) const {
  std::string path = GetIconPath(upgradeIndex);
  auto* texture = rt::Resources::Load<rt::Texture>(path);
  if (!texture) {
    LOG::ErrorF("unable to load icon for game item '{0}' path={1}", m_itemID, path);
    return nullptr;
  }
  // Loading the same path again assigns to the sprite already in the map, so the address handed
  // out earlier stays the same.
  return &((*s_icons)[path] = rt::Sprite(texture));
}

rt::Texture* GameItem::LoadIconTexture(int upgradeIndex) const {
  auto* texture = rt::Resources::Load<rt::Texture>(GetIconPath(upgradeIndex));
  if (!texture) LOG::ErrorF("unable to load icon texture for game item '{0}'", m_itemID);
  return texture;
}

int GameItem::ownUpgradeIndex() const {
  return asUpgradable() ? asUpgradable()->upgradeIndex() : kNoUpgrade;
}

rt::Object* GameItem::LoadPrefab(const rt::Type& as, int upgradeIndex, bool silent) const {
  std::string path = GetPrefabPath(upgradeIndex);
  rt::Object* prefab = rt::Resources::Load(path, as);
  if (!prefab && !silent) LOG::ErrorF("unable to load prefab for game item '{0}' path={1}", m_itemID, path);
  return prefab;
}

rt::Object* GameItem::Instantiate(const rt::Type& as, std::string_view loid, int upgradeIndex,
                                  game::ITransformation* place, bool initialize) {
  // Probes silently, since a level may lack a template of its own. The load of the plain template
  // below isn't silent, so a miss there is logged.
  if (upgradeIndex != kNoUpgrade && !LoadPrefab(as, upgradeIndex, true)) upgradeIndex = kNoUpgrade;
  rt::Object* prefab = LoadPrefab(as, upgradeIndex, false);
  if (!prefab) return nullptr;
  // Depending on `as`, the template comes back as a component or as a scene object. What gets
  // copied is the whole scene object either way.
  auto* component = dynamic_cast<rt::Component*>(prefab);
  auto& original = component ? component->object() : static_cast<rt::SceneObject&>(*prefab);

  rt::World& world = rt::World::current();
  rt::Ref<rt::SceneObject> object =
      place ? world.Copy(original, place->position.asVector(), place->rotation.asQuaternion()) : world.Copy(original);
  try {
    auto* bound = object ? object->Get<IGameItemObject>() : nullptr;
    if (!bound) throw std::runtime_error(GetPrefabPath(upgradeIndex) + " has no GameItemObject");
    // shared_from_this throws when no shared_ptr holds this item; the handler below then removes
    // the copy and returns null.
    if (initialize) bound->InitGameItemObject(shared_from_this(), loid);
    else bound->SetLOID(loid);
    return object ? object->As(as) : nullptr;
  } catch (...) {
    LOG::Exception("GameItem.InstantiateGIObject:");
    world.DestroyImmediate(object.get());  // otherwise nobody would destroy the object
    return nullptr;
  }
}

}  // namespace rpg::gameitem
