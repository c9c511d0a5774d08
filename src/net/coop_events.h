#pragma once

#include "runtime/core/type.h"

namespace rpg {

// The messages between the co-op games of a room. The numbers cross the network: never change one, and raise
// rt::net::kProtocolVersion when you add one.
enum class CoopEvents : std::uint8_t {
  Connect,
  LoadGame,
  SetGameVariables,
  LoadLevel,
  LoadScene,
  AddHero,
  SetNetViewIDs,
  ReadyToPlay,
  AgreeToExit,
  PlayerParams,
  CreateGameObject,
  DestroyGameObject,
  GameObjectMessage,
  Map_GetHeroPos,
  Map_SetHeroPos,
  Map_SetFocusedLevel,
  Map_OpenTreasure,
  Map_LoadEncounter,
  AnimatorState,
  OnUI,
  PlayerPlatform,
  Restart,
  Tasks,
  Pass,
  ComeBack,
  SeenMap,
  HeroInUse,
  Difficulty,
  Wounds,
  DropReceived,
  DropSettled,
  GameEvent = 250,  // a game event: game/events/tables/
};
RT_ENUM(CoopEvents, Connect, LoadGame, SetGameVariables, LoadLevel, LoadScene, AddHero, SetNetViewIDs, ReadyToPlay,
        AgreeToExit, PlayerParams, CreateGameObject, DestroyGameObject, GameObjectMessage, Map_GetHeroPos,
        Map_SetHeroPos, Map_SetFocusedLevel, Map_OpenTreasure, Map_LoadEncounter, AnimatorState, OnUI, PlayerPlatform,
        Restart, Tasks, Pass, ComeBack, SeenMap, HeroInUse, Difficulty, Wounds, DropReceived, DropSettled, GameEvent)

}  // namespace rpg
