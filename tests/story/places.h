#pragma once

#include "game/location/location.h"
#include "input/game_input.h"
#include "runtime/ui/controls/control.h"
#include "stage/game_item_object.h"
#include "ui/framework/ui.h"
#include "visit.h"
#include "world/interaction/hio_state_machine.h"

// What the places with a gate or a boss ask and do alike.
namespace story {

inline bool IsGateOpen(std::string_view loid) {
  return rpg::gameobject::GameItemObject::GetByLOID<rpg::gameobject::HIO_StateMachine>(loid)->currentState() == "open";
}

inline float HealthOf(std::string_view loid) {
  return App::game()->location()->GetBehavior<rpg::location::ITarget>(loid)->health();
}

// From 1 to 0, which is also the share of one who has gone.
inline float HealthShareOf(std::string_view loid) {
  const auto* target = App::game()->location()->GetBehavior<rpg::location::ITarget>(loid);
  return target ? target->health() / target->maxHealth() : 0;
}

// A boss who has come to grief: while the stars turn, each blow tells.
inline bool IsStunned(std::string_view loid) {
  const auto* figure = rpg::gameobject::GameItemObject::GetByLOID(loid);
  const rt::SceneObject* stars = figure ? figure->object().Find("Reel") : nullptr;
  return stars && stars->activeSelf();
}

// As long as that lasts. Somebody who runs from its blows at other times comes back for it.
inline void AttackWhileStunned(Player& player, std::string_view loid) {
  const auto spared = std::exchange(player.spared, {});
  const std::string avoided = std::exchange(player.avoided, "");
  auto over = [&] { return !player.Alive(loid) || !IsStunned(loid); };
  if (!over())
    player.Guard("to get there", [&] {
      if (over()) return true;
      const rt::Vec3 way = player.PlaceOf(loid) - player.position();
      if (way.Length() < 3) return true;
      player.Steer({way.x, way.z});
      return false;
    });
  player.Guard("the end of its luck", over);
  player.spared = spared;
  player.avoided = avoided;
}

// Never drinks and never steps aside, until one of the two has fallen.
inline void OnlyStrike(Player& player, std::string_view loid, float reach) {
  auto strike = [&] {
    if (!player.hero().alive() || !player.Alive(loid)) return true;
    const rt::Vec3 way = player.PlaceOf(loid) - player.position();
    player.Steer(way.Length() > reach ? rt::Vec2{way.x, way.z} : rt::Vec2{});
    player.Hold(ControlType::Action);
    player.Release(ControlType::Action);
    return false;
  };
  player.Until("the boss or the hero to die", strike, 120);
  player.Rest();
}

inline bool IsUsable(std::string_view button) {
  const rt::SceneObject* object = kit::UiDriver::Find(button);
  return object && object->activeInHierarchy() && object->Get<rt::Control>()->canBeUsed();
}

// Goes home by the pause menu and comes back. The death window doesn't open while an idle friend's hero is alive.
inline void ReturnFromHome(Party& party) {
  Player& player = party.leader();
  const std::string place = player.locationID();
  party.Wait(5);
  player.Tap(ControlType::Pause);
  party.Wait(1);
  for (const char* home : {"_GoVillage", "_GoSwamp", "_GoTavern", "_GoCamp"}) {
    if (!IsUsable(home)) continue;
    player.Press(home);
    break;
  }
  player.Until("the way home", [&] { return player.locationID() != place; });
  party.UntilShown();
  App::LoadLevel(place);
  party.UntilShown();
}

// Waits for the leader's death, and begins again from the last save, or else at the inn or what is there in its place.
inline void TryAgain(Party& party, float seconds = 30, bool atHome = false) {
  Player& player = party.leader();
  if (App::isCouch() && std::ranges::any_of(App::game()->heroes(), &rpg::gameitem::Hero::alive))
    return ReturnFromHome(party);
  player.Until(
      "the death window", [&] { return player.Sees("_RestartButton"); }, seconds);
  party.Wait(1);  // to read it
  std::string choice = "_RestartButton";
  if (atHome || !IsUsable(choice))  // a road is only travelled again
    for (const char* home : {"_GoCampButton", "_GoTavernButton", "_GoSwampButton", "_GoVillageButton"})
      if (IsUsable(home)) choice = home;
  auto isAsked = [](Player* each) {  // on a couch, one of them
    const int hero = App::game()->GetLocalHeroIndex(each->heroID());
    return !App::isCouch() || rpg::GameInput::GetPlayerInput(hero) == rpg::ui::UI::input();
  };
  (*std::ranges::find_if(party.players, isAsked))->Press(choice);
  player.Until("the game to restart", [&] { return !player.isPlaying(); });
  party.UntilShown();
}

}  // namespace story
