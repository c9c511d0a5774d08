#pragma once

#include "data/global_params.h"
#include "game/game.h"
#include "kit/play_test.h"
#include "runtime/scene/world.h"
#include "runtime/ui/scroll_view.h"
#include "shell/saves/saves.h"
#include "ui/worldmap/hud_map.h"
#include "ui/worldmap/level_map.h"
#include "ui/worldmap/map.h"

// The real map. The places that a test enters are bare yards with an exit.
class MapTest : public kit::PlayTest {
 protected:
  static constexpr const char *kDitch = "level_tutorial_v2", *kCamp = "level_camp", *kWoods = "level_woods",
                              *kArchive = "level_random_dungeon", *kGate = "level_c2_big_gate",
                              *kInn = "level_c2_tavern_out", *kGraveyard = "level_c2_north_graveyard",
                              *kWolves = "level_road_encounter_wolves", *kCart = "level_road_treasure_cart";

  MapTest() {
    Yard(kPlace);
    Prepare([] { const_cast<rpg::GlobalParams::WorldMap&>(rpg::GlobalParams::wordlMap()).roadEventProb = 0; });
  }

  void Yard(std::string_view id, std::string_view script = {}) {
    Place(R"("rows": ["#######", "#@...E#", "#######"],
             "legend": {"E": {"id": "exit", "item": "inter_exit", "complete": true}})",
          script, id);
  }

  // From the next visit on, chance always says yes to these kinds of road event.
  static void Chances(float encounter, float treasure) {
    auto& params = const_cast<rpg::GlobalParams::WorldMap&>(rpg::GlobalParams::wordlMap());
    params.roadEventProb = 1, params.encounterProb = encounter, params.treasureProb = treasure;
  }

  static rpg::game::GameVariables& variables() { return *App::game()->gameVariables(); }
  void OpenMap(std::initializer_list<std::string_view> opened = {}) {
    for (std::string_view id : opened) variables().OpenLevel(id);
    App::LoadMap();
    UntilShown();
  }

  template <class T>
  static T& The() {
    return *rt::World::current().All<T>().at(0);
  }
  static rpg::ui::Map& map() { return The<rpg::ui::Map>(); }
  static rpg::Level_Map& level() { return The<rpg::Level_Map>(); }
  static rpg::MapLevel& Marker(std::string_view name) { return *level()._Levels[0]->Find(name)->Get<rpg::MapLevel>(); }
  static rpg::MapRoadPoint& RoadPoint(std::string_view name) {
    auto all = level()._Roads->GetAllInChildren<rpg::MapRoadPoint>();
    return **std::ranges::find(all, name, &rpg::MapRoadPoint::name);
  }

  // Places on the page
  static rt::Vec3 figure() { return map().figure().transform().localPosition(); }
  static rt::Vec3 At(std::string_view marker) { return Marker(marker).transform().localPosition(); }
  static bool StandsAt(rt::Vec3 place) { return !map().isTravelling() && Distance(figure(), place) < 1; }
  static float OffCentre(const rt::SceneObject& element) {
    return Distance(element.transform().position(), level()._MapScrollRect->viewport().position());
  }
  static constexpr rt::Vec3 kThicket{-720, -110, 0}, kRuts{-880, 300, 0}, kBehindTheGate{-420, 310, 0};
};
