#include "things_kit.h"

#include "data/game_item_manager.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

namespace things_test {

std::string ThingsTest::Yard(std::string_view row, std::string_view legend, std::string_view script,
                             std::string_view id) {
  std::string wall(row.size() + 3, '#'), free(row.size(), '.');
  return Place(fmt::format(R"("rows": ["{0}", "#.{1}#", "#.{2}#", "#@{1}#", "{0}"], "legend": {{{3}}})", wall, free,
                           row, legend),
               script, id);
}

rt::SceneObject& ThingsTest::PartOf(std::string_view loid, std::string_view path) {
  if (rt::SceneObject* part = The<GameItemObject>(loid).object().Find(path)) return *part;
  throw std::runtime_error(fmt::format("{} has no {}", loid, path));
}

int ThingsTest::Count(std::string_view name) {
  std::set<rt::SceneObject*> found;
  for (rt::Component* component : rt::World::current().All<rt::Component>())
    if (component->name().starts_with(name) && component->isRunning()) found.insert(&component->object());
  return int(found.size());
}

rt::Transform& ThingsTest::Puppet(std::string_view itemID, std::string_view loid, Vec3 at) {
  std::shared_ptr<gameitem::GameItem> item =
      itemID.starts_with("hero_") ? std::make_shared<gameitem::Hero>(std::string(itemID), std::string(loid))
                                  : gameitem::GameItemManager::CreateGameItem(itemID);
  App::game()->location()->AddRuntimeObject(item, game::Position(at), game::Rotation::ZERO, nullptr, loid);
  rt::Resources::AddFile("puppet.object.json", R"({"layer": "Hero", "rpg.gameobject.GameItemObject": {},
    "SphereCollider": {"_IsTrigger": true, "_Center": [0, 0.5, 0], "_Radius": 0.3}})");
  auto* puppet = rt::World::current().Copy(*rt::Resources::Load<GameItemObject>("puppet"));
  puppet->InitGameItemObject(item, loid);
  return puppet->transform();
}

void ThingsTest::Carry(std::string_view loid, Vec3 to) {
  auto& item = The<HIO_CarriedItem>(loid);
  item.OnTake();
  Frames();
  item.transform().SetPosition(to + rt::kUp * 0.4f);
  item.OnDrop({});
}

void ThingsTest::Bring(kit::Player& player, std::string_view loid, std::string_view to, float gap) {
  player.Use(loid);
  player.WalkTo(player.PlaceOf(to) - rt::kRight * (gap + 1.2f), 0.2f);
  player.WalkTo(player.PlaceOf(to) - rt::kRight * gap, 0.2f);
  player.Tap(ControlType::Action);
  Wait(1.5f);
}

}  // namespace things_test
