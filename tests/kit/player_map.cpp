// What the scripted player does on the world map.

#include "app/scene_flow.h"
#include "kit/play_test.h"
#include "runtime/scene/world.h"
#include "runtime/ui/scroll_view.h"
#include "ui/worldmap/level_map.h"
#include "ui/worldmap/map.h"

namespace kit {

using rpg::ui::Map;

static Map* ShownMap() {
  auto maps = rt::World::current().All<Map>();
  return App::state() == App::State::Map && !App::isLoadingShown() && !maps.empty() ? maps[0] : nullptr;
}

bool Player::onMap() const {
  return m_machine.isRunning() && Do(&ShownMap);
}

void Player::ChooseOnMap(std::string_view locationID) {
  rt::Peer::Scope scope(m_machine.peer());
  Until("the world map", &ShownMap);
  if (!ShownMap()->isTravelling()) RestHands();
  if (clicks() && !ShownMap()->isTravelling()) {  // nobody aims at a page that is gliding
    rt::Ref<rt::ScrollView> view = rt::World::current().All<rpg::Level_Map>().at(0)->_MapScrollRect;
    for (rt::Vec2 before{-1, -1}; view && std::exchange(before, view->offset()) != view->offset();) m_test.Frames(2);
  }
  for (rpg::MapLevel* marker : rt::World::current().All<rpg::MapLevel>())
    if (marker->levelID() == locationID) return Press(marker->name() + "/_Button");
  GiveUp(fmt::format("a marker of {}", locationID));
}

bool Player::TravelUntilStopped(std::string_view locationID) {
  rt::Peer::Scope scope(m_machine.peer());
  Until("the world map", &ShownMap);
  rt::Ref<Map> map = ShownMap();
  auto there = [&] { return map && !map->isTravelling() && map->currentCrossroad()->levelID() == locationID; };
  if (!there()) ChooseOnMap(locationID);
  Until(
      fmt::format("the end of the way to {}", locationID), [&] { return !map || !map->isTravelling(); }, 90);
  return there();
}

void Player::Travel(std::string_view locationID) {
  rt::Peer::Scope scope(m_machine.peer());
  for (int stops = 0; !TravelUntilStopped(locationID); ++stops) {
    if (stops == 8) GiveUp(fmt::format("to travel to {}", locationID));
    if (Map* map = ShownMap(); map && !map->_EncounterUI->activeSelf()) continue;  // a treasure is passed by
    Until("the encounter", [] { return !ShownMap(); });
    m_test.UntilShown();
    Listen();
    WalkTo("exit", 5);
    Fight();
    GoThrough("exit");
  }
  ChooseOnMap(locationID);
  Until(
      "the map to close", [] { return !ShownMap(); }, 3);
  m_test.UntilShown();
}

}  // namespace kit
