#pragma once

#include "game/events/all_events.h"
#include "game/game.h"
#include "game/location/location.h"
#include "kit/play_test.h"
#include "world/interaction/hio_carried_item.h"

namespace things_test {

using namespace rpg;
using namespace rpg::gameobject;
namespace TQEvents = game::TQEvents;
using rt::Vec3;
using Lines = std::vector<std::string>;

// The real game in a yard of a few cells, with the templates that it ships.
class ThingsTest : public kit::PlayTest {
 protected:
  // One row of signs between two empty ones; the hero starts south of its western end.
  std::string Yard(std::string_view row, std::string_view legend, std::string_view script = {},
                   std::string_view id = kPlace);

  template <class T = HeroInteractionObject>
  static T& The(std::string_view loid) {
    if (T* found = GameItemObject::GetByLOID<T>(loid)) return *found;
    throw std::runtime_error(fmt::format("there is no {}", loid));
  }
  template <class T>
  static T& Model(std::string_view loid) {
    return *App::game()->location()->GetBehavior<T>(loid);
  }
  static bool Exists(std::string_view loid) { return App::game()->location()->Exist(loid); }
  static Vec3 At(std::string_view loid) { return The<GameItemObject>(loid).transform().position(); }
  static rt::SceneObject& PartOf(std::string_view loid, std::string_view path);
  static int Count(std::string_view name);  // of the active objects that are copies of this template
  static std::string heroID() { return App::game()->firstHeroID(); }

  // A hero or a creature that only stands where it is put.
  static rt::Transform& Puppet(std::string_view itemID, std::string_view loid, Vec3 at);
  void Carry(std::string_view loid, Vec3 to);  // takes it, and lets it fall there
  // The player carries it eastwards, and puts it down so far before the other.
  void Bring(kit::Player& player, std::string_view loid, std::string_view to, float gap);
};

}  // namespace things_test
