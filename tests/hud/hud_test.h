#pragma once

#include "data/game_item_manager.h"
#include "game/events/fights.h"
#include "game/game.h"
#include "kit/play_test.h"
#include "kit/window_check.h"
#include "runtime/core/clock.h"
#include "runtime/scene/world.h"
#include "shell/client_events.h"
#include "ui/hud/hud.h"

namespace hud_test {

using namespace rpg;
namespace TQEvents = game::TQEvents;
using game::TQEventType;
using kit::Hands;
using kit::Player;
using kit::UiDriver;
using ui::HUD;
using Lines = std::vector<std::string>;

// The real game in a yard that has one of everything that the HUD cares about.
class HudTest : public kit::PlayTest {
 protected:
  std::string Yard(std::string_view script = {}, std::string_view id = kPlace) {
    return Place(R"(
      "rows": ["####################",
               "#.c..t..........x..#",
               "#.@n.l............E#",
               "#.k.....s..........#",
               "####################"],
      "legend": {"n": {"id": "npc_smith", "item": "inter_odo"}, "l": {"id": "lever", "item": "inter_lever"},
                 "c": {"id": "chest", "item": "inter_chest"},        "k": {"id": "storage", "item": "inter_camp_chest"},
                 "t": {"id": "torch", "item": "inter_torch"},        "s": {"id": "stall", "item": "inter_stall"},
                 "x": {"id": "treasure", "item": "inter_treasure"},
                 "E": {"id": "exit", "item": "inter_exit", "location": "level_elsewhere", "complete": true}})",
                 script, id);
  }

  static game::Game& game() { return *App::game(); }
  static HUD& hud() { return *rt::World::current().All<HUD>().at(0); }
  static bool paused() { return rt::Clock::current().timeScale == 0; }
  static std::string top() { return hud().topWindow() ? hud().topWindow()->name() : ""; }

  static void Give(Player& player, std::string_view itemID, int amount) {
    game().PutToBackpack(player.heroID(), gameitem::GameItemManager::CreateGameItem(itemID), amount);
  }
  void Kill(Player& player) {
    TQEvents::SendA2A_Die(player.heroID(), {});
    Frames(2);
  }

  // All that shows fits every shape of screen. With PICTURES set, there is a picture of each.
  void ExpectToFit(std::string_view name) {
    for (auto [width, height] : {std::pair{1024, 768}, {1680, 720}, {1280, 720}}) {
      machine().SetScreen(width, height);
      Wait(0.2f);
      EXPECT_EQ(kit::LayoutFaults(hud().object()), Lines()) << name << " at " << width << " by " << height;
      machine().Picture(fmt::format("{}_{}", name, width));
    }
  }
};

}  // namespace hud_test
