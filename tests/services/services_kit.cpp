/*
 * Brings up a whole game for the service tests, with its locations held in memory. The order
 * matters: the shop is filled before its items are handed to the game, and heroes join before the
 * location is entered. Events are connected last, once loading is over.
 */
#include "services_kit.h"

#include "game/events/game_events.h"
#include "game/game.h"
#include "game/spawns_data.h"
#include "game/storage/data_provider.h"
#include "game/storage/data_provider_temp.h"
#include "kit/game_data.h"
#include "services/shop.h"
#include "shell/app_data.h"

namespace services_test {

using namespace rpg::game;

void StartGame() {
  kit::StartGameData();
  rpg::Shop::Init();
  auto locations = std::make_shared<DataProvider_Temp>(nullptr, std::make_shared<DataSerializer_Json>());
  locations->SetData("level_yard", R"({"objects": {"wolf": {"iid": "enemy_wolf"}, "bones": {"iid": "enemy_skeleton"},
      "barrel": {"iid": "hp_barrel"}, "torch": {"iid": "inter_torch"}, "hearth": {"iid": "inter_hearth"}, "chest": {"iid": "inter_chest"}}})");
  auto nothing = std::make_shared<DataProvider_Temp>();

  auto game = App::data().game = std::make_shared<Game>();
  auto rules = std::make_shared<rpg::GlobalParams::Game>();
  // bind_front keeps its own shared pointer to the rules, so they outlive this function for as
  // long as the game holds the callback.
  game->Init({.gameMode = GameMode::Couch,
              .master = true,
              .getDifficulty = std::bind_front(&rpg::GlobalParams::Game::GetDifficulty, rules),
              .skillsData = std::make_shared<rpg::gameitem::Hero::SkillsData>(),
              .storeItems = rpg::Shop::storeItems(),
              .spawnData = std::make_shared<SpawnsData>(),
              .locationProvider = locations,
              .locationStateProvider = nothing,
              .questProvider = nothing,
              .questStateProvider = nothing});
  for (std::string id : {"ann", "bob", "cat"})
    game->AddHero(std::make_shared<rpg::gameitem::Hero>("hero_incognito", id), id != "cat");
  game->EnterLocation("level_yard");
  // A failed assertion leaves only this function; the calling test runs on, with no events bound.
  ASSERT_TRUE(game->LoadCurrentLocation());

  GameEvents::Clear();
  TQEvents::sendEvent.Bind([](std::string_view receiver, TQEventType eventType, rt::Value&& data) {
    // data has a name and so is an lvalue; without the move it would not be passed on as an
    // rvalue.
    GameEvents::SendEvent(receiver, eventType, std::move(data));
  });
}

}  // namespace services_test
