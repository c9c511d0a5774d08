#pragma once

#include "game/game.h"
#include "kit/application.h"
#include "levels/dungeon/level_dungeon.h"
#include "runtime/scene/resources.h"
#include "shell/app_data.h"
#include "shell/game_starts.h"
#include "shell/saves/saves.h"

// Has no rooms, and is generated when the test says so.
class HandMadeDungeon : public rpg::Level_Dungeon {
  RT_CLASS(HandMadeDungeon, rpg::Level_Dungeon)
 public:
  void Finish();

  bool ready() const override { return isObjectsGenerated; }
  rt::Bounds mapRenderBounds() const override { return {{}, rt::kOne}; }
  void OnUpdate() override {}
};

// The whole game, with a few bare locations in place of the shipped ones. Each has a torch, a shovel and a shield.
class SmallWorldTest : public kit::ApplicationTest {
 protected:
  using Lines = std::vector<std::string>;

  void Launch(const std::function<void()>& before = {}) {
    ApplicationTest::Launch([&] {
      AddWorld();
      if (before) before();
    });
  }
  void Play(int slot, std::string location) {
    App::StartSingle(slot, {}, {}, std::move(location));
    RunUntilShown();
  }
  static rpg::game::Game& game() { return *App::game(); }
  static const Lines& notices() { return App::data().notices; }

  static void AddWorld();
};
