#pragma once

#include "game/events/all_events.h"
#include "game/game.h"
#include "game/location/location.h"
#include "kit/play_test.h"
#include "levels/gameplay/gameplay.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"
#include "stage/game_item_object.h"

namespace level_test {

using namespace rpg;
namespace TQEvents = game::TQEvents;
using game::TQEventType;
using gameobject::GameItemObject;
using kit::Hands;
using kit::Player;
using rt::Vec3;
using Lines = std::vector<std::string>;

class LevelTest : public kit::PlayTest {
 protected:
  // Grass within banks. Beside the signs of the theme and those of `legend`, each of these is its own loid:
  //   c  a chest    x  a crate    a  an apple on the ground    s  a skeleton
  std::string Meadow(const Lines& rows, std::string_view legend = {}, std::string_view id = kPlace);
  Player& PlayArmed(std::string_view locationID, Hands hands = Hands::Keyboard);

  static Gameplay& gameplay();
  static LevelBase& level();
  static location::Location& location() { return *App::game()->location(); }
  static rt::World& world() { return rt::World::current(); }
  static rt::SceneObject& ObjectOf(std::string_view loid) { return rt::Ref(GameItemObject::GetByLOID(loid))->object(); }
  static rt::Vec2 PixelOf(Vec3 point);
  static bool IsGround(Vec3 point);  // of the navigation mesh

  rt::SceneObject& Make(std::string_view json, Vec3 at = {});  // from the text of a template
  std::unique_ptr<rt::Texture> Look(std::string_view name);    // makes the screen small, and gives what it shows
  static rt::Color ColorAt(const rt::Texture& picture, Vec3 point);
  // Of the pixels round a point of the scene, the share that differ plainly.
  static float Changed(const rt::Texture& before, const rt::Texture& after, Vec3 point, int pixels);

 private:
  int m_made = 0;
};

}  // namespace level_test
